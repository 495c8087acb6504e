/** The step of a pass that reloads the history of the open chat if the chat has changed. */
import { ApiError, abortError, isAbortError } from '#/base/errors';
import { withLast } from '#/engine/device/removedChats';
import { emptyHistory, loadedMessages, reloadHistory } from '#/engine/history/historyPaging';
import { createPageReader } from '#/engine/history/historyReader';
import { markOpenChat } from '#/engine/reads/readMarks';
import { withPendingReads } from '#/engine/reads/readQueue';
import { fileEntries } from '#/engine/sending/fileEntries';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import { linkSignals } from '#/net/http/linkedSignal';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { publishHistory } from './publish';

const DEVICE_PAGE = 100;
const SERVER_PAGE = 60;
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

async function reload({ engine }: Pass, chat: Conversation, signal: AbortSignal) {
  const { api, local: store } = engine.input;
  const { historyPages } = engine.state;
  const isStored = store && isDeviceKept(chat);
  const size = isStored ? DEVICE_PAGE : SERVER_PAGE;
  const read = createPageReader({ api, store, chat, size, signal });
  return reloadHistory(() => historyPages.get(chat.id) ?? emptyHistory, read);
}

/** Removes messages that the history shows as delivered from the outbox. */
async function confirmSent(engine: Engine, messages: KeptMessage[]) {
  // An own sealed message comes back without its text, so the outbox must keep that one.
  const ids = new Set(messages.filter((row) => !row.enc || row.secure).map(({ id }) => id));
  const hasFile = fileEntries(engine).some(({ id }) => ids.has(id));
  await engine.queues.outbox.forget(ids).catch(() => {
    // The next reload tries again, and the server ignores a repeated post.
  });
  if (hasFile) engine.parts.files.releaseSent(ids);
}

/** The history moves from the server to this device, which has less of it than the screen. */
const isMoving = ({ engine }: Pass, chat: Conversation) =>
  chat.refetch === true &&
  engine.input.local !== undefined &&
  isDeviceKept(chat) &&
  engine.storedSeq(chat.id) < chat.lastSeq;

const isDue = (pass: Pass, chat: Conversation) =>
  chat.kind !== 'space' && !isMoving(pass, chat) && pass.engine.state.outdated.isHistoryDue(chat);

/** A chat that could not be read must not keep the one that the user opens next from being read. */
function noteOpenChat(pass: Pass) {
  const { activeId } = pass.engine.input;
  if (pass.openId !== activeId) pass.reloadFailed = false;
  pass.openId = activeId;
}

async function readKnownChat(pass: Pass, chat: Conversation) {
  const { engine, run } = pass;
  const { outdated, historyPages } = engine.state;
  if (!isDue(pass, chat)) return;
  outdated.historyBegun(chat.id);
  const read = linkSignals(run.signal);
  run.endLeftRead = () => {
    if (engine.input.activeId !== chat.id) read.abort(abortError());
  };
  try {
    const cache = await reload(pass, chat, read.signal);
    if (run.signal.aborted) return;
    historyPages.set(chat.id, cache);
    pass.history = { id: chat.id, messages: loadedMessages(cache) };
    outdated.historyRead(chat);
  } catch (error) {
    outdated.historyChanged(chat.id);
    const failsPass = error instanceof ApiError && (error.status === 401 || error.status === 429);
    const isLeft = read.signal.aborted;
    if (failsPass || (isAbortError(error) && !isLeft)) throw error;
    pass.reloadFailed = true;
    // If the user is back already, the chat is read again.
    if (isLeft) pass.openId = undefined;
    return;
  } finally {
    read.close();
  }
  await confirmSent(pass.engine, pass.history.messages);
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
  return open !== undefined && !isDeviceKept(open) && isDue(pass, open);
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
