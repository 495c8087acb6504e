/**
 * The step of a pass that updates the store, one chat at a time. After a long absence it takes
 * minutes, so the chat that the user has opened goes first, and encrypted chats are only opened when
 * all of them have been pulled.
 */
import { isBackingOff } from '#/engine/device/deviceBackoff';
import {
  acknowledgeKeptChat,
  type ChatSync,
  isUpToDate,
  pullKeptChat,
  type SyncOutcome,
  storeKeptChats,
} from '#/engine/device/deviceSync';
import { applyClear, isPruneDue, needsClear, pruneIfDue } from '#/engine/device/expiry';
import { isBacklogLong } from '#/engine/device/sealedBacklog';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { createPullProgress, type PullProgress } from './pullProgress';
import { showOpenChat } from './readOpenChat';

const needsPull = ({ engine, run }: Pass, chat: Conversation) =>
  isDeviceKept(chat) && !isUpToDate(engine, run, chat);

async function finishChat(pass: Pass, { store, chat }: ChatSync, outcome?: SyncOutcome) {
  if (outcome === 'failed') return;
  if (outcome === 'changed') pass.forced = true;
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
  if (isPullDue && isBackingOff(run, chat)) return undefined;
  const outcome = isPullDue ? await pullKeptChat(sync) : undefined;
  if (outcome !== 'pulled' && outcome !== 'unanswered') await finishChat(pass, sync, outcome);
  return outcome;
}

/** Returns false if the server did not answer in time. */
async function storePulled(pass: Pass, syncs: readonly ChatSync[]): Promise<boolean> {
  if (syncs.length === 0) return true;
  for (const sync of await storeKeptChats(pass.engine, pass.run, syncs)) {
    const outcome = await acknowledgeKeptChat(sync);
    if (outcome === 'unanswered') return false;
    await finishChat(pass, sync, outcome);
  }
  return true;
}

function dueChats(pass: Pass): Set<Conversation> {
  const { engine, run, list } = pass;
  const due = list.filter(
    (chat) => needsClear(engine, chat) || needsPull(pass, chat) || isPruneDue(run, chat),
  );
  // What was pulled of a chat that has been left or cleared since is not wanted any more.
  const ids = new Set(due.map(({ id }) => id));
  for (const id of run.pulled.keys()) if (!ids.has(id)) run.pulled.delete(id);
  return new Set(due);
}

/** Returns false if the server did not answer in time. */
async function syncChats(pass: Pass, store: LocalStore, progress: PullProgress): Promise<boolean> {
  const { engine, run, known } = pass;
  const due = dueChats(pass);
  const isSealed = (chat: Conversation) => chat.e2ee === true && needsPull(pass, chat);
  const isLong = await isBacklogLong(engine, store, [...due].filter(isSealed));
  let pulled: ChatSync[] = [];
  while (due.size > 0 && !run.signal.aborted) {
    await showOpenChat(pass);
    const open = known.get(engine.input.activeId ?? '');
    const [first] = due;
    const chat = open && due.has(open) ? open : first!;
    due.delete(chat);
    const sync = { engine, run, store, chat, onStored: () => progress.add(chat) };
    const outcome = await syncChat(pass, sync);
    if (outcome === 'unanswered') return false;
    if (outcome === 'pulled') pulled.push(sync);
    // Encrypted chats may have to wait for one another, because they share their keys.
    const mustWait = isLong && [...due].some(isSealed);
    const ready = pulled.filter((one) => !mustWait || !one.chat.e2ee);
    pulled = pulled.filter((one) => !ready.includes(one));
    if (!(await storePulled(pass, ready))) return false;
  }
  return true;
}

export async function syncStores(pass: Pass): Promise<void> {
  const { engine, run } = pass;
  const store = engine.input.local;
  if (!store) return;
  const progress = createPullProgress(engine, run);
  try {
    const isAnswered = await syncChats(pass, store, progress);
    // Every other chat could take as long to fail. The next pass shows whether the server is gone.
    if (!isAnswered) engine.kickPass();
  } finally {
    progress.stop();
  }
}
