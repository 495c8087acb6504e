/**
 * The last step of a pass: announces new messages and publishes the rows. If the user changed
 * something during the pass, publishing is left to the next pass, which follows at once.
 */
import { unseenControl } from '#/crypto/controls';
import { markGone } from '#/engine/device/goneHere';
import type { Engine } from '#/engine/types';
import { isOwnMessage } from '#/model/messages/messageRow';
import type { Conversation, KeptMessage } from '#/model/records';
import { restoreUnsent } from './firstPaint';
import { devicePreview, isHiddenControl, withLastShown } from './keptView';
import type { Pass } from './passState';
import { publish } from './publish';
import { today } from './runState';

const STREAMING_MS = 25_000;
const PAUSED_MS = 30_000;
const POLLING_MS = 3_000;
const RELOAD_MS = 5_000;
const AFTER_EDIT_MS = 300;

function isIncoming(
  pass: Pass,
  chat: Conversation,
  last: KeptMessage | undefined,
): last is KeptMessage {
  const { input, state } = pass.engine;
  const seen = state.seenLastSeq.get(chat.id);
  if (!pass.run.live || seen === undefined || chat.lastSeq <= seen || !last) return false;
  // If the newest message is a hidden one, `last` is an older message that was already announced.
  if (last.seq <= seen) return false;
  if (isHidden(pass.engine, last) || unseenControl(last) || last.sealedErr === 'unsealed')
    return false;
  const isMessage = last.kind !== 'system' && last.kind !== 'op' && chat.kind !== 'space';
  return isMessage && !isOwnMessage(last, input.meId!, chat);
}

const isHidden = ({ state }: Engine, last: KeptMessage | undefined) =>
  last !== undefined && (isHiddenControl(last) || state.handledControlIds.has(last.id));

/** The chat as its row shows it: with the newest message that this device can show. */
export function shownChat(engine: Engine, chat: Conversation): Conversation {
  const { goneLists, devicePreviews } = engine.state;
  const preview = devicePreviews.get(chat.id);
  const marked = markGone(chat, goneLists);
  return isHidden(engine, chat.last)
    ? withLastShown(marked, preview)
    : devicePreview(marked, preview);
}

function announceIncoming(pass: Pass, shown: Conversation[]) {
  const { input, state, parts } = pass.engine;
  pass.list.forEach((chat, at) => {
    const conversation = shown[at]!;
    const message = chat.last ?? conversation.last;
    const isNew = isIncoming(pass, chat, message);
    const seen = state.seenLastSeq.get(chat.id) ?? 0;
    // The stored message that the chat shows may be newer than the list.
    const announced = isNew ? message.seq : 0;
    state.seenLastSeq.set(chat.id, Math.max(seen, announced, chat.lastSeq));
    if (!isNew) return;
    parts.typing.noteTyping(chat.id, message.senderId, false);
    input.onIncoming?.({ chatId: chat.id, message, conversation });
  });
}

function noteNewDay({ engine, run }: Pass) {
  if (run.dayStamp === today()) return;
  run.dayStamp = today();
  engine.state.loadedRev.clear();
  run.lastPublished = undefined;
}

async function goLive({ engine, run, known }: Pass) {
  run.live = true;
  await engine.queues.outbox
    ?.place((id) => known.get(id)?.lastSeq)
    .catch(() => {
      // Entries without a position are shown at the end of their chat.
    });
  void restoreUnsent(engine, run);
}

/** Publishing data that was read before the user's change would briefly undo that change. */
function leaveForNextPass(pass: Pass) {
  const { engine, run, history } = pass;
  run.publishPending = true;
  if (history) engine.state.loadedRev.delete(history.id);
  if (pass.forced || pass.removedChanged) engine.state.forceMerge = true;
  run.lastPublished = undefined;
  pass.nextInMs = AFTER_EDIT_MS;
}

export async function showRows(pass: Pass): Promise<void> {
  const { engine, run, list, history } = pass;
  const { state, input } = engine;
  // The first pass always replaces the saved list, because whatever it read is newer.
  const isOverSaved = !run.live && run.restoredList !== undefined;
  const isOutdated = !isOverSaved && state.localEdits !== pass.editsAtStart;
  if (isOutdated && !run.publishPending) {
    leaveForNextPass(pass);
    return;
  }
  run.publishPending = false;
  const shown = list.map((chat) => shownChat(engine, chat));
  announceIncoming(pass, shown);
  noteNewDay(pass);
  const isNewList = list !== run.lastPublished || !run.live;
  // If the server refused a local change, the list is unchanged but the row must be restored.
  const isEdited = pass.isWholeRead && state.localEdits !== run.editsShown;
  if (isNewList || isEdited || history || pass.forced || pass.removedChanged) {
    publish(engine, run, shown, history);
    // A pass is never skipped twice, or a busy user would see nothing new. Missed changes are
    // reread.
    run.editsShown = pass.editsAtStart;
    if (isOutdated && history) state.loadedRev.delete(history.id);
  }
  if (isNewList && input.local) run.savedList.save(input.local, list);
  run.lastPublished = list;
  if (!run.live) await goLive(pass);
  else if (run.isOutboxUnread) void restoreUnsent(engine, run);
  const delay = run.streaming ? STREAMING_MS : state.paused ? PAUSED_MS : POLLING_MS;
  pass.nextInMs = pass.reloadFailed ? Math.min(RELOAD_MS, delay) : delay;
}
