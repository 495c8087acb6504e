/**
 * The step of a pass that updates the store, a few chats at a time. After a long absence it takes
 * minutes, so the chat that the user has opened goes first, and encrypted chats are only opened when
 * all of them have been pulled. Newer news doesn't wait for that: the pass then ends, and the next one
 * goes on with the chats that are left.
 */
import { runJobs } from '#/base/runJobs';
import { isWaiting, type Wait, waitFor } from '#/base/wait';
import {
  acknowledgeKeptChat,
  type ChatSync,
  isUpToDate,
  loadStoredState,
  pullKeptChat,
  type SyncOutcome,
  storeKeptChats,
} from '#/engine/device/deviceSync';
import { applyClear, isPruneDue, needsClear, pruneIfDue } from '#/engine/device/expiry';
import { awaitsOpening, isBacklogLong } from '#/engine/device/sealedBacklog';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { announceIncoming } from './announceIncoming';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { publish } from './publish';
import { createPullProgress, type PullProgress } from './pullProgress';
import { showOpenChat } from './readOpenChat';
import { shownChat } from './showRows';

const CHATS_AT_ONCE = 4;
/** Long enough to get further with each pass, however much news there is. */
const UNINTERRUPTED_MS = 3000;

const needsPull = ({ engine, run }: Pass, chat: Conversation) =>
  isDeviceKept(chat) && (run.pulled.has(chat.id) || !isUpToDate(engine, run, chat));

const needsOpening = (pass: Pass, chat: Conversation) =>
  chat.e2ee === true && needsPull(pass, chat);

async function finishChat(pass: Pass, { store, chat }: ChatSync, outcome?: SyncOutcome) {
  if (outcome === 'failed') return;
  if (outcome === 'changed') pass.engine.state.outdated.rowsChanged();
  await pruneIfDue(pass.engine, pass.run, store, chat);
}

/** Does what is due for a chat, except that its new messages are only pulled, not stored. */
async function syncChat(pass: Pass, sync: ChatSync): Promise<SyncOutcome | undefined> {
  const { engine, run, store, chat } = sync;
  if (needsClear(engine, chat)) {
    await applyClear(engine, store, chat).catch(() => {
      // The clear is not recorded as applied, so the next pass tries again.
    });
  }
  const isPullDue = needsPull(pass, chat);
  if (isPullDue && isWaiting(run.deviceFailures.get(chat.id)?.wait)) return undefined;
  const outcome = isPullDue ? await pullKeptChat(sync) : undefined;
  if (outcome !== 'pulled' && outcome !== 'unanswered') await finishChat(pass, sync, outcome);
  return outcome;
}

function dueChats(pass: Pass): Set<Conversation> {
  const { engine, run, list, known } = pass;
  // The user has left these chats, or keeps them on the server now.
  for (const id of run.pulled.keys()) if (!isDeviceKept(known.get(id))) run.pulled.delete(id);
  const isDue = (chat: Conversation) =>
    needsClear(engine, chat) || needsPull(pass, chat) || isPruneDue(run, chat);
  // Chats that the last pass has left over come first. Otherwise lively chats, which lead the list,
  // would keep them waiting.
  const left = run.leftChats.flatMap((id) => known.get(id) ?? []);
  return new Set([...left, ...list].filter(isDue));
}

/** Reads previews and checkpoints, which the rows need even if the pass ends before it gets to a chat. */
async function loadStoredStates({ engine, list }: Pass, store: LocalStore) {
  const isKnown = ({ id }: Conversation) => engine.state.fetchedSeq.has(id);
  const unknown = list.filter((chat) => isDeviceKept(chat) && !isKnown(chat));
  const load = (chat: Conversation) =>
    loadStoredState(engine, store, chat).catch(() => {
      // The pull of this chat tries again, and handles a store that fails.
    });
  await Promise.all(unknown.map(load));
}

/** The chats that this pass still has to work on, by their next step. */
interface Work {
  readonly due: Set<Conversation>;
  readonly pulling: Set<Conversation>;
  pulled: ChatSync[];
  readonly stored: ChatSync[];
  /** More encrypted messages are missing than may be opened in any order. */
  readonly isLong: boolean;
  /** Messages of encrypted chats are being opened. */
  isOpening: boolean;
  /** The server gave no answer in time, or asked for a pause. */
  isHalted: boolean;
  /** Begins with the first chat that is pulled: reading the open chat may have taken longer. */
  uninterrupted?: Wait;
}

async function findWork(pass: Pass, store: LocalStore): Promise<Work> {
  await loadStoredStates(pass, store);
  const due = dueChats(pass);
  const sealed = [...due].filter((chat) => needsOpening(pass, chat));
  const isLong = await isBacklogLong(pass.engine, pass.run, store, sealed);
  const begun = { pulling: new Set<Conversation>(), pulled: [], stored: [] };
  return { due, ...begun, isLong, isOpening: false, isHalted: false };
}

async function pullChat(pass: Pass, work: Work, sync: ChatSync) {
  work.uninterrupted ??= waitFor(UNINTERRUPTED_MS);
  work.pulling.add(sync.chat);
  const outcome = await syncChat(pass, sync);
  work.pulling.delete(sync.chat);
  if (outcome === 'pulled') work.pulled.push(sync);
  // Every other chat could take as long to fail. The next pass shows whether the server is gone.
  if (outcome === 'unanswered') work.isHalted = true;
}

async function storeChats({ engine, run }: Pass, work: Work, syncs: readonly ChatSync[]) {
  const isOpening = syncs.some(({ chat }) => chat.e2ee);
  if (isOpening) work.isOpening = true;
  work.stored.push(...(await storeKeptChats(engine, run, syncs)));
  if (isOpening) work.isOpening = false;
}

async function acknowledgeChat(pass: Pass, work: Work, sync: ChatSync) {
  const outcome = await acknowledgeKeptChat(sync);
  if (outcome === 'unanswered') work.isHalted = true;
  else await finishChat(pass, sync, outcome);
}

/**
 * Takes the pulled chats that can be stored now. Encrypted ones may have to wait for one another,
 * because they share their keys.
 */
function takePulled(pass: Pass, work: Work): ChatSync[] {
  const isAwaited = (chat: Conversation) => needsOpening(pass, chat);
  const plain = work.pulled.filter(({ chat }) => !chat.e2ee);
  const mustWait =
    work.isOpening || (work.isLong && [...work.pulling, ...work.due].some(isAwaited));
  const taken = plain.length > 0 || mustWait ? plain : work.pulled;
  work.pulled = work.pulled.filter((sync) => !taken.includes(sync));
  return taken;
}

function takeDue({ engine, known }: Pass, { due }: Work): Conversation | undefined {
  const open = known.get(engine.input.activeId ?? '');
  const [first] = due;
  const chat = open && due.has(open) ? open : first;
  if (chat) due.delete(chat);
  return chat;
}

/** The next pass may have news to read. Without a stream, only the list tells. */
function isInterrupted(pass: Pass, { uninterrupted, isLong, due }: Work): boolean {
  const { engine, run } = pass;
  if (!uninterrupted || isWaiting(uninterrupted)) return false;
  // Once all of a long backlog has been pulled it must be opened, however much news keeps coming.
  const isMissing = (chat: Conversation) => needsOpening(pass, chat) && !run.pulled.has(chat.id);
  if (isLong && due.size > 0 && ![...due].some(isMissing)) return false;
  const isPolling = !run.streaming && engine.input.isVisible();
  return isPolling || run.changedIds.size > 0 || engine.state.outdated.isListDue();
}

/** What the list brings for other chats doesn't wait until those kept on the device have caught up. */
function showNews(pass: Pass) {
  const { engine, run, list, previous } = pass;
  const isSealed = (chat: Conversation) => awaitsOpening(engine, run, chat);
  const hasNews = list.some((chat) => chat !== previous.get(chat.id) && !isSealed(chat));
  if (!hasNews || !list.some((chat) => needsPull(pass, chat))) return;
  const shown = list.map((chat) => shownChat(engine, run, chat));
  // Before the first pass has ended, a chat that is opened is shown together with this list.
  if (run.restoredList) run.restoredList = shown;
  // The open chat shows its new messages together, once they are read or stored.
  publish(engine, run, shown, undefined, engine.input.activeId);
  announceIncoming(pass);
}

async function syncChats(pass: Pass, store: LocalStore, progress: PullProgress): Promise<Work> {
  const { engine, run } = pass;
  const work = await findWork(pass, store);
  showNews(pass);
  await runJobs(CHATS_AT_ONCE, async () => {
    if (!work.isHalted) await showOpenChat(pass);
    if (run.signal.aborted) return undefined;
    const pulled = takePulled(pass, work);
    if (pulled.length > 0) return () => storeChats(pass, work, pulled);
    if (isWaiting(run.retryHold.wait)) work.isHalted = true;
    if (work.isHalted || isInterrupted(pass, work)) return undefined;
    const stored = isWaiting(run.ackWait) ? undefined : work.stored.shift();
    if (stored) return () => acknowledgeChat(pass, work, stored);
    const chat = takeDue(pass, work);
    if (!chat) return undefined;
    const sync = { engine, run, store, chat, onStored: () => progress.add(chat) };
    return () => pullChat(pass, work, sync);
  });
  return work;
}

export async function syncStores(pass: Pass): Promise<void> {
  const { engine, run } = pass;
  const store = engine.input.local;
  if (!store) return;
  const progress = createPullProgress(engine, run);
  try {
    const { isHalted, stored, due } = await syncChats(pass, store, progress);
    run.leftChats = [...due].map(({ id }) => id);
    if (isHalted) engine.kickPass();
    else if (due.size > 0) run.loop.wake();
    // They show now, and a later pass acknowledges them.
    if (stored.length > 0) engine.state.outdated.rowsChanged();
  } finally {
    progress.stop();
  }
}
