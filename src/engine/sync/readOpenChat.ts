/** The step of a pass that reloads the history of the open chat if the chat has changed. */
import { ApiError, isAbortError } from '#/base/errors';
import { withLast } from '#/engine/device/removedChats';
import { markOpenChat } from '#/engine/reads/readMarks';
import { withPendingReads } from '#/engine/reads/readQueue';
import type { Conversation } from '#/model/records';
import {
  confirmSent,
  dropFailedReads,
  type HistoryRead,
  isDue,
  keepRead,
  readHistory,
  showWhenRead,
} from './historyReads';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { publishHistory } from './publish';

const REMOVED_MESSAGES = 200;

async function readRemovedChat(pass: Pass, chat: Conversation) {
  const { local: store } = pass.engine.input;
  const { outdated } = pass.engine.state;
  if (!store || !isDeviceKept(chat) || outdated.hasHistory(chat.id)) return;
  outdated.historyBegun(chat.id);
  // If the store fails, the exit notice is still worth showing.
  const stored = await store.list(chat.id, REMOVED_MESSAGES).catch(() => []);
  pass.history = { id: chat.id, messages: withLast(stored, chat.last) };
  outdated.historyRead(chat);
}

/** A chat that could not be read must not keep the one that the user opens next from being read. */
function noteOpenChat(pass: Pass) {
  const { activeId } = pass.engine.input;
  if (pass.openId !== activeId) pass.reloadFailed = false;
  pass.openId = activeId;
}

/**
 * Resolves to undefined as soon as the user leaves the chat, or another read has shown it. The read then
 * goes on without the pass.
 */
async function whileNeeded({ engine, run }: Pass, read: HistoryRead) {
  const { chat } = read;
  const unneeded = new Promise<undefined>((resolve) => {
    run.checkWaiting = () => {
      if (engine.input.activeId !== chat.id || !isDue(engine, chat)) resolve(undefined);
    };
  });
  const cache = await Promise.race([read.cache, unneeded]);
  if (cache && !read.isOvertaken) return cache;
  // What the store holds may have changed before this is shown.
  if (isDeviceKept(chat)) engine.state.outdated.historyChanged(chat.id);
  else void showWhenRead(engine, run, read);
  return undefined;
}

async function readKnownChat(pass: Pass, chat: Conversation): Promise<void> {
  const { engine, run } = pass;
  if (!isDue(engine, chat)) return;
  const read = readHistory(engine, run, chat);
  try {
    const cache = await whileNeeded(pass, read);
    if (run.signal.aborted) return;
    if (!cache) {
      if (engine.input.activeId === chat.id && !isDue(engine, chat)) return;
      pass.reloadFailed = true;
      // If the user is back already, the chat is read again.
      pass.openId = undefined;
      return;
    }
    const history = keepRead(engine, read, cache);
    await confirmSent(engine, history.messages);
    // A read that began before the list was read may lack the chat's newest messages.
    if (read.chat === chat || !isDue(engine, chat)) pass.history = history;
    else await readKnownChat(pass, chat);
  } catch (error) {
    dropFailedReads(run);
    engine.state.outdated.historyChanged(chat.id);
    const failsPass = error instanceof ApiError && (error.status === 401 || error.status === 429);
    if (failsPass || isAbortError(error)) throw error;
    pass.reloadFailed = true;
  }
}

export async function readOpenChat(pass: Pass): Promise<void> {
  const { activeId } = pass.engine.input;
  // Another read may take as long as the one that failed, so the next pass shows other news first.
  if (pass.reloadFailed && pass.run.changedIds.size > 0) return;
  noteOpenChat(pass);
  if (!activeId) return;
  const open = pass.known.get(activeId);
  const removedOpen = pass.engine.state.removedChats.get(activeId);
  if (open) await readKnownChat(pass, open);
  else if (removedOpen) await readRemovedChat(pass, removedOpen);
}

/** Whether this pass reads the open chat from the server, which can take long. */
export function isOpenChatSlow(pass: Pass): boolean {
  const open = pass.known.get(pass.engine.input.activeId ?? '');
  return open !== undefined && !isDeviceKept(open) && isDue(pass.engine, open);
}

/** Shows the open chat without waiting for the end of the pass. Device-kept chats are shown as stored. */
export async function showOpenChat(pass: Pass): Promise<void> {
  const { engine, known, history: before } = pass;
  const chat = known.get(engine.input.activeId ?? '');
  noteOpenChat(pass);
  // After a failure only the end of the pass tries again, because each try may take long.
  if (!chat || isDeviceKept(chat) || pass.reloadFailed) return;
  await readKnownChat(pass, chat);
  const { history } = pass;
  if (!history || history === before || pass.run.signal.aborted) return;
  publishHistory(engine, chat, history);
  if (engine.input.activeId !== chat.id) return;
  await markOpenChat(engine, pass.run, false);
  const [{ unread } = chat] = withPendingReads([chat], engine.queues.reads.pending());
  engine.changeChat(chat.id, (row) => (row.unread === unread ? row : { ...row, unread }));
}
