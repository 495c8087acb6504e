/** The steps of a pass that read the conversation list and react to what changed in it. */

import type { ChatId } from '#/base/ids';
import { reuseUnchanged } from '#/base/sameRecord';
import { NO_WAIT } from '#/base/wait';
import { saveSettings } from '#/engine/actions/chatSettings';
import { loadStoredState } from '#/engine/device/deviceSync';
import { isLastErased, loadGone, markGone } from '#/engine/device/goneHere';
import { dropHistoryState } from '#/engine/engineState';
import type { Conversation } from '#/model/records';
import { applyGone } from './goneCheck';
import { isDeviceKept, isPreviewStored, withoutSealed } from './keptView';
import { type ListMemo, readList } from './listReading';
import type { Pass } from './passState';
import { publish } from './publish';
import type { SyncRun } from './runState';

function needsFullRead({ engine, run }: Pass): boolean {
  const isDue = engine.state.outdated.take('list');
  // Without a stream no event reports changes, so the visible app polls. An unchanged list is a 304.
  const isPolling = !run.streaming && engine.input.isVisible();
  // A text that waits forces a full read, because a cached list doesn't prove that the server is
  // reachable.
  return isDue || isPolling || engine.parts.texts.isDue();
}

async function fetchList(pass: Pass): Promise<ListMemo> {
  const { run } = pass;
  const { api } = pass.engine.input;
  // Taken before the read, so that an event that arrives during it counts for the next pass.
  const ids = [...run.changedIds];
  const needFull = needsFullRead(pass);
  const wasStreaming = run.streaming;
  const dropRead = pass.engine.state.unanswered.beginRead();
  run.changedIds = new Set();
  try {
    const memo = await readList({
      memo: run.listMemo,
      ids,
      needFull,
      now: Date.now(),
      full: () => api.list(run.signal),
      one: (id) => api.conversation(id, run.signal),
    });
    const isWholeRead = memo.at !== run.listMemo?.at;
    // Until the changes of a device-kept chat are pulled, its stored messages lack them.
    const isRead = (chatId: ChatId) =>
      (isWholeRead || ids.includes(chatId)) &&
      !memo.raw.some(({ id, changes }) => id === chatId && changes);
    for (const { chatId, isOverHistory } of dropRead(isRead)) {
      // The row still shows the change, which somebody may have undone since.
      pass.engine.state.outdated.rowsChanged();
      if (isOverHistory) pass.engine.state.outdated.historyChanged(chatId);
    }
    if (isWholeRead && wasStreaming) run.ackWait = NO_WAIT;
    return memo;
  } catch (error) {
    for (const id of ids) run.changedIds.add(id);
    throw error;
  }
}

/** Reuses the previous list object if nothing changed, because later steps compare by identity. */
function stableList(run: SyncRun, previous: Pass['previous'], pinned: Conversation[]) {
  const before = run.listSeen;
  if (before?.pinned === pinned) return before.list;
  const list = reuseUnchanged(previous, pinned);
  const isSame =
    before?.list.length === list.length && list.every((chat, at) => chat === before.list[at]);
  run.listSeen = { pinned, list: isSame ? before.list : list };
  return run.listSeen.list;
}

export async function readConversations(pass: Pass) {
  const { engine, run } = pass;
  const store = engine.input.local ?? null;
  run.readsConfirmed.clear();
  const memo = await fetchList(pass);
  run.listMemo = memo;
  const pinned = await run.pins.apply(store, memo.raw);
  pass.previous = engine.state.knownChats;
  pass.list = stableList(run, pass.previous, pinned);
  const isSame = pass.list.length === pass.previous.size && pass.list === run.lastPublished;
  pass.known = isSame ? pass.previous : new Map(pass.list.map((chat) => [chat.id, chat]));
  if (!run.signal.aborted) engine.state.knownChats = pass.known;
}

export function noteMissingChats({ engine, run, previous, known, list }: Pass) {
  const isMissing = [...previous.keys()].some((id) => !known.has(id));
  if (!run.live || isMissing) engine.state.outdated.chatsMissing();
  const isCleared = list.some(
    (chat) => (chat.clearedSeq ?? 0) > (previous.get(chat.id)?.clearedSeq ?? chat.clearedSeq ?? 0),
  );
  if (run.live && (isMissing || isCleared)) void engine.input.api.sweepMediaCache();
  void applyGone(engine, run);
}

/** A chat that is new in the list, or back in it, must not use what was cached for it before. */
export function resetNewChats({ engine, run, previous, list }: Pass) {
  if (!run.live) return;
  for (const { id } of list) if (!previous.has(id)) dropHistoryState(engine.state, id);
}

/** Encrypted chats keep their history on the devices, whoever turned encryption on. */
export function moveEncryptedToDevice({ engine, list }: Pass) {
  const { deviceSwitchAsked } = engine.state;
  for (const chat of list) {
    // The server resets the setting of a user who rejoins a group, so it may be needed again.
    if (isDeviceKept(chat)) deviceSwitchAsked.delete(chat.id);
    if (!chat.e2ee || isDeviceKept(chat) || deviceSwitchAsked.has(chat.id)) continue;
    deviceSwitchAsked.add(chat.id);
    saveSettings(engine, chat.id, { storage: 'device' }).then(
      () => engine.kickPass(),
      () => deviceSwitchAsked.delete(chat.id),
    );
  }
}

export async function loadGoneLists({ engine, list }: Pass) {
  const { local } = engine.input;
  const { goneLists, outdated } = engine.state;
  const known = goneLists.size;
  if (local) await loadGone(local, list, goneLists);
  // If the store failed before, removed messages may be on screen.
  if (goneLists.size > known) outdated.rowsChanged();
}

/** Reads previews and checkpoints, which the rows need even if the pass ends before it gets to a chat. */
export async function loadStoredStates({ engine, list }: Pass) {
  const { local } = engine.input;
  // A backup may have brought back the last message of a chat that was cleared.
  const isNeeded = (chat: Conversation) =>
    isPreviewStored(chat) || isLastErased(chat, engine.state);
  const isUnknown = (chat: Conversation) => !engine.state.fetchedSeq.has(chat.id) && isNeeded(chat);
  const unknown = local ? list.filter(isUnknown) : [];
  const load = (chat: Conversation) =>
    loadStoredState(engine, local!, chat).catch(() => {
      // The pull of this chat tries again, and handles a store that fails. Without a pull, the next
      // pass tries again.
    });
  await Promise.all(unknown.map(load));
}

/** A new device has no saved list, so it shows this one before the slow pull of every chat. */
export function showFirstList({ engine, run, previous, list }: Pass) {
  if (run.live || run.restoredList || previous.size > 0) return;
  const shown = list.map((chat) => withoutSealed(markGone(chat, engine.state)));
  publish(engine, run, shown);
}
