/**
 * The last step of a pass: tells of new messages and puts everything on screen. What was read
 * before the user changed something is never shown: the next pass, right after, reads it again.
 */
import { unseenControl } from '#/crypto/controls';
import { markGone } from '#/engine/device/goneHere';
import { isOwnMessage } from '#/model/messages/messageRow';
import type { Conversation, KeptMessage } from '#/model/records';
import { restoreUnsent } from './firstPaint';
import { devicePreview, isQuiet, withLastShown } from './keptView';
import type { Pass } from './passState';
import { publish } from './publish';
import { today } from './runState';

const STREAMING_MS = 25_000;
const PAUSED_MS = 30_000;
const POLLING_MS = 3_000;
const RELOAD_MS = 5_000;
const AFTER_EDIT_MS = 300;

function isNews(
  pass: Pass,
  chat: Conversation,
  last: KeptMessage | undefined,
): last is KeptMessage {
  const { input, state } = pass.engine;
  const seen = state.seenLastSeq.get(chat.id);
  if (!pass.run.live || seen === undefined || chat.lastSeq <= seen || !last) return false;
  // What the chat shows is older than its newest message when that is a hidden one.
  if (last.seq <= seen) return false;
  if (isHidden(pass, last) || unseenControl(last) || last.sealedErr === 'unsealed') return false;
  const isMessage = last.kind !== 'system' && last.kind !== 'op' && chat.kind !== 'space';
  return isMessage && !isOwnMessage(last, input.meId!, chat);
}

const isHidden = ({ engine }: Pass, last: KeptMessage | undefined) =>
  last !== undefined && (isQuiet(last) || engine.state.handledControlIds.has(last.id));

/** The chat as its row shows it: with the newest message that this device can show. */
function shownChat(pass: Pass, chat: Conversation): Conversation {
  const { goneLists, devicePreviews } = pass.engine.state;
  const preview = devicePreviews.get(chat.id);
  const marked = markGone(chat, goneLists);
  return isHidden(pass, chat.last)
    ? withLastShown(marked, preview)
    : devicePreview(marked, preview);
}

function tellNews(pass: Pass, shown: Conversation[]) {
  const { input, state, parts } = pass.engine;
  pass.list.forEach((chat, at) => {
    const conversation = shown[at]!;
    const message = chat.last ?? conversation.last;
    const isNew = isNews(pass, chat, message);
    const seen = state.seenLastSeq.get(chat.id) ?? 0;
    // The stored message that the chat shows may be newer than the list.
    const told = isNew ? message.seq : 0;
    state.seenLastSeq.set(chat.id, Math.max(seen, told, chat.lastSeq));
    if (!isNew) return;
    parts.typing.note(chat.id, message.senderId, false);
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
  await engine.queues.outbox?.place((id) => known.get(id)?.lastSeq).catch(() => {});
  void restoreUnsent(engine, run);
}

/** Rows made of what was read before the user's change would undo it for a moment. */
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
  // A saved list gives way in any case: whatever was read is newer.
  const isOverSaved = !run.live && run.restoredList !== undefined;
  const isOutdated = !isOverSaved && state.localEdits !== pass.editsAtStart;
  if (isOutdated && !run.publishPending) {
    leaveForNextPass(pass);
    return;
  }
  run.publishPending = false;
  const shown = list.map((chat) => shownChat(pass, chat));
  tellNews(pass, shown);
  noteNewDay(pass);
  const isNewList = list !== run.lastPublished || !run.live;
  // A change that the server did not take leaves the list as it was, but not the row.
  const isEdited = pass.isWholeRead && state.localEdits !== run.editsShown;
  if (isNewList || isEdited || history || pass.forced || pass.removedChanged) {
    publish(engine, run, shown, history);
    // Shown all the same, or a busy user would see nothing new: what it misses is read again.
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
