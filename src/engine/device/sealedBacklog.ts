/**
 * How many encrypted messages this device still has to open. A device that writes to several chats
 * uses one sequence of keys for all of them, and only a limited number of keys may be skipped. So
 * after a long absence no chat is opened before the others have been pulled as well.
 */
import { isDeviceKept } from '#/engine/sync/keptView';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { readFetched } from './checkpoints';
import { storedUpTo } from './pulledChat';

/** Far below the limit for skipped keys. */
const MANY = 300;
/** After this many failures in a row, the other chats no longer wait for a chat. */
const FAILURES_MAX = 5;

function missing({ pulled }: SyncRun, { id, lastSeq, refetch }: Conversation, fetched: number) {
  const before = pulled.get(id);
  const stored = before ? storedUpTo(before) : refetch ? 0 : fetched;
  return Math.max(0, lastSeq - stored);
}

/** The chat's newest messages are encrypted, and this device has yet to pull and open them. */
export const awaitsOpening = ({ input, state }: Engine, run: SyncRun, chat: Conversation) =>
  chat.e2ee === true &&
  isDeviceKept(chat) &&
  input.local !== undefined &&
  input.e2ee !== undefined &&
  missing(run, chat, state.fetchedSeq.get(chat.id) ?? 0) > 0;

export async function isBacklogLong(
  { state }: Engine,
  run: SyncRun,
  store: LocalStore,
  chats: readonly Conversation[],
): Promise<boolean> {
  const counts = await Promise.all(
    chats.map(async (chat) => {
      // If the store can't be read, the chat's own sync reports it.
      const read = () => readFetched(store, chat.id).catch(() => 0);
      return missing(run, chat, state.fetchedSeq.get(chat.id) ?? (await read()));
    }),
  );
  return counts.reduce((sum, count) => sum + count, 0) > MANY;
}

/** Chats that failed a moment ago have so many messages that opening others would drop their keys. */
export function isHeldUp({ state }: Engine, run: SyncRun): boolean {
  let sum = 0;
  for (const [id, { count }] of run.deviceFailures) {
    const chat = state.knownChats.get(id);
    const isAwaited = chat?.e2ee && count < FAILURES_MAX && !run.pulled.get(id)?.rows.length;
    if (isAwaited) sum += missing(run, chat, state.fetchedSeq.get(id) ?? 0);
  }
  return sum > MANY;
}
