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
  needsSync,
  pullKeptChat,
  type SyncOutcome,
  storeKeptChats,
} from '#/engine/device/deviceSync';
import { applyClear, isPruneDue, needsClear, pruneIfDue } from '#/engine/device/expiry';
import { awaitsOpening, isBacklogLong } from '#/engine/device/sealedBacklog';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { createPullProgress, type PullProgress } from './pullProgress';
import { showOpenChat } from './readOpenChat';

const CHATS_AT_ONCE = 4;
/** Long enough to get further with each pass, however much news there is. */
const UNINTERRUPTED_MS = 3000;

/** A chat that this pass works on, and its next step. */
interface Task extends ChatSync {
  step: 'pull' | 'store' | 'acknowledge';
  /** The step is under way. */
  isRunning: boolean;
}

interface Work {
  /** A task leaves when its last step has ended, or one has failed. */
  readonly tasks: Set<Task>;
  /** More encrypted messages are missing than may be opened in any order. */
  readonly isLong: boolean;
  /** The server gave no answer in time, or asked for a pause. */
  isHalted: boolean;
  /** Begins with the first chat that is pulled: reading the open chat may have taken longer. */
  uninterrupted?: Wait;
}

/** A loop, because the phone runs it for each of perhaps a thousand chats. */
function waitingTo(step: Task['step'], { tasks }: Work): Task[] {
  const waiting: Task[] = [];
  for (const task of tasks) if (task.step === step && !task.isRunning) waiting.push(task);
  return waiting;
}

function findWork(pass: Pass, store: LocalStore, progress: PullProgress): Work {
  const { engine, run, list, known } = pass;
  // The user has left these chats, or keeps them on the server now.
  for (const id of run.pulled.keys()) if (!isDeviceKept(known.get(id))) run.pulled.delete(id);
  const isDue = (chat: Conversation) =>
    needsClear(engine, chat) || needsSync(engine, run, chat) || isPruneDue(run, chat);
  // Chats that the last pass has left over come first. Otherwise lively chats, which lead the list,
  // would keep them waiting.
  const left = run.leftChats.flatMap((id) => known.get(id) ?? []);
  const chats = [...new Set([...left, ...list])].filter(isDue);
  const tasks = chats.map((chat): Task => {
    const onStored = () => progress.add(chat);
    return { engine, run, store, chat, onStored, step: 'pull', isRunning: false };
  });
  return { tasks: new Set(tasks), isLong: isBacklogLong(engine, chats), isHalted: false };
}

/** Does what is due for a chat, except that its new messages are only pulled, not stored. */
async function pull(sync: ChatSync): Promise<SyncOutcome> {
  const { engine, run, store, chat } = sync;
  if (needsClear(engine, chat)) {
    await applyClear(engine, store, chat).catch(() => {
      // The clear is not recorded as applied, so the next pass tries again.
    });
  }
  if (!needsSync(engine, run, chat)) return 'done';
  if (isWaiting(run.deviceFailures.get(chat.id)?.wait)) return 'failed';
  return pullKeptChat(sync);
}

/** Runs the step of one task, which then goes on with the next step or ends. */
async function runStep(work: Work, task: Task) {
  task.isRunning = true;
  const outcome = await (task.step === 'pull' ? pull(task) : acknowledgeKeptChat(task));
  task.isRunning = false;
  if (outcome === 'pulled') {
    task.step = 'store';
    return;
  }
  work.tasks.delete(task);
  // Every other chat could take as long to fail. The next pass shows whether the server is gone.
  if (outcome === 'unanswered') work.isHalted = true;
  if (outcome === 'done') await pruneIfDue(task.engine, task.run, task.store, task.chat);
}

/** Stores these chats together, because encrypted ones share their keys. */
async function storeTogether({ engine, run }: Pass, work: Work, tasks: readonly Task[]) {
  for (const task of tasks) task.isRunning = true;
  const stored = new Set<ChatSync>(await storeKeptChats(engine, run, tasks));
  for (const task of tasks) {
    task.isRunning = false;
    if (stored.has(task)) task.step = 'acknowledge';
    else work.tasks.delete(task);
  }
}

/** The pulled chats that can be stored now. Encrypted ones may have to wait for one another. */
function nextToStore({ engine }: Pass, work: Work): Task[] {
  const pulled = waitingTo('store', work);
  if (pulled.length === 0) return pulled;
  const plain = pulled.filter(({ chat }) => !chat.e2ee);
  const mustWait = [...work.tasks].some(({ step, isRunning, chat }) => {
    const isAwaited = work.isLong && step === 'pull' && awaitsOpening(engine, chat);
    const isOpening = isRunning && step === 'store' && chat.e2ee;
    return isAwaited || isOpening;
  });
  return plain.length > 0 || mustWait ? plain : pulled;
}

function nextToPull({ engine }: Pass, work: Work): Task | undefined {
  const waiting = waitingTo('pull', work);
  const task = waiting.find(({ chat }) => chat.id === engine.input.activeId) ?? waiting[0];
  if (task) work.uninterrupted ??= waitFor(UNINTERRUPTED_MS);
  return task;
}

/** The next pass may have news to read. Without a stream, only the list tells. */
function isInterrupted({ engine, run }: Pass, work: Work): boolean {
  if (!work.uninterrupted || isWaiting(work.uninterrupted)) return false;
  // Once all of a long backlog has been pulled it must be opened, however much news keeps coming.
  const left = waitingTo('pull', work);
  const isMissing = ({ chat }: Task) => awaitsOpening(engine, chat) && !run.pulled.has(chat.id);
  if (work.isLong && left.length > 0 && !left.some(isMissing)) return false;
  const isPolling = !run.streaming && engine.input.isVisible();
  return isPolling || run.changedIds.size > 0 || engine.state.outdated.isListDue();
}

async function nextJob(pass: Pass, work: Work): Promise<(() => Promise<void>) | undefined> {
  const { run } = pass;
  if (!work.isHalted) await showOpenChat(pass);
  if (run.signal.aborted) return undefined;
  const pulled = nextToStore(pass, work);
  if (pulled.length > 0) return () => storeTogether(pass, work, pulled);
  if (isWaiting(run.retryHold.wait)) work.isHalted = true;
  if (work.isHalted || isInterrupted(pass, work)) return undefined;
  const [stored] = isWaiting(run.ackWait) ? [] : waitingTo('acknowledge', work);
  const task = stored ?? nextToPull(pass, work);
  return task && (() => runStep(work, task));
}

export async function syncStores(pass: Pass): Promise<void> {
  const { engine, run } = pass;
  const store = engine.input.local;
  if (!store) return;
  const progress = createPullProgress(engine, run);
  try {
    const work = findWork(pass, store, progress);
    await runJobs(CHATS_AT_ONCE, () => nextJob(pass, work));
    run.leftChats = waitingTo('pull', work).map(({ chat }) => chat.id);
    if (work.isHalted) engine.kickPass();
    else if (run.leftChats.length > 0) run.loop.wake();
  } finally {
    progress.stop();
  }
}
