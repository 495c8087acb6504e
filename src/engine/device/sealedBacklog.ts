/**
 * How many encrypted messages this device still has to open. A device that writes to several chats
 * uses one sequence of keys for all of them, and only a limited number of keys may be skipped. So
 * after a long absence no chat is opened before the others have been pulled as well.
 */
import { isDeviceKept } from '#/engine/sync/keptView';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import type { Conversation } from '#/model/records';

/** Far below the limit for skipped keys. */
const MANY = 300;
/** After this many failures in a row, the other chats no longer wait for a chat. */
const FAILURES_MAX = 5;

const missing = (engine: Engine, { id, lastSeq }: Conversation) =>
  Math.max(0, lastSeq - engine.storedSeq(id));

/** The chat's newest messages are encrypted, and this device has yet to pull and open them. */
export const awaitsOpening = (engine: Engine, chat: Conversation) =>
  chat.e2ee === true &&
  isDeviceKept(chat) &&
  engine.input.local !== undefined &&
  engine.input.e2ee !== undefined &&
  missing(engine, chat) > 0;

export function isBacklogLong(engine: Engine, chats: readonly Conversation[]): boolean {
  const sealed = chats.filter((chat) => awaitsOpening(engine, chat));
  return sealed.reduce((sum, chat) => sum + missing(engine, chat), 0) > MANY;
}

/** Chats that failed a moment ago have so many messages that opening others would drop their keys. */
export function isHeldUp(engine: Engine, run: SyncRun): boolean {
  let sum = 0;
  for (const [id, { count }] of run.deviceFailures) {
    const chat = engine.state.knownChats.get(id);
    const isAwaited = chat?.e2ee && count < FAILURES_MAX && !run.pulled.get(id)?.rows.length;
    if (isAwaited) sum += missing(engine, chat);
  }
  return sum > MANY;
}
