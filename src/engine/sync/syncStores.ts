/**
 * The step of a pass that updates the store, one chat at a time. After a long absence it takes
 * minutes, so the chat that the user has opened goes first.
 */
import { isBackingOff } from '#/engine/device/deviceBackoff';
import { isUpToDate, syncKeptChat } from '#/engine/device/deviceSync';
import { applyClear, isPruneDue, needsClear, pruneIfDue } from '#/engine/device/expiry';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { isDeviceKept } from './keptView';
import type { Pass } from './passState';
import { createPullProgress, type PullProgress } from './pullProgress';
import { showOpenChat } from './readOpenChat';

const needsPull = ({ engine, run }: Pass, chat: Conversation) =>
  isDeviceKept(chat) && !isUpToDate(engine, run, chat);

/** Returns false if the server did not answer in time. */
async function syncStore(
  pass: Pass,
  store: LocalStore,
  chat: Conversation,
  progress: PullProgress,
): Promise<boolean> {
  const { engine, run } = pass;
  if (needsClear(engine, chat)) {
    await applyClear(engine, store, chat).catch(() => {
      // The clear is not recorded as applied, so the next pass tries again.
    });
  }
  if (needsPull(pass, chat)) {
    if (isBackingOff(run, chat)) return true;
    const onStored = () => progress.add(chat);
    const result = await syncKeptChat({ engine, run, store, chat, onStored });
    if (result === 'unanswered') return false;
    if (result === 'failed') return true;
    if (result === 'changed') pass.forced = true;
  }
  await pruneIfDue(engine, run, store, chat);
  return true;
}

export async function syncStores(pass: Pass): Promise<void> {
  const { engine, run, list, known } = pass;
  const store = engine.input.local;
  if (!store) return;
  const due = new Set(
    list.filter(
      (chat) => needsClear(engine, chat) || needsPull(pass, chat) || isPruneDue(run, chat),
    ),
  );
  const progress = createPullProgress(engine, run);
  try {
    while (due.size > 0 && !run.signal.aborted) {
      await showOpenChat(pass);
      const open = known.get(engine.input.activeId ?? '');
      const [first] = due;
      const next = open && due.has(open) ? open : first!;
      due.delete(next);
      const isAnswered = await syncStore(pass, store, next, progress);
      if (isAnswered) continue;
      // Every other chat could take as long to fail. The next pass shows whether the server is gone.
      engine.kickPass();
      return;
    }
  } finally {
    progress.stop();
  }
}
