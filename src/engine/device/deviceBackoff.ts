/**
 * A chat whose messages or attachments could not be pulled waits before its next try, without holding
 * up the other chats.
 */
import { isUnanswered } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { rateLimitMs } from '#/base/retry';
import { msLeft, waitFor } from '#/base/wait';
import type { DeviceFailure, SyncRun } from '#/engine/sync/runState';
import { NotKeptError } from './mediaKeeper';

const STORAGE_FULL_MS = 30 * 60_000;
const BACKOFF_MAX_MS = 60_000;

export function recordFailure(
  failures: Map<ChatId, DeviceFailure>,
  chatId: ChatId,
  error: unknown,
): void {
  const count = (failures.get(chatId)?.count ?? 0) + 1;
  // After a 429 no chat is pulled for a while, so the first one adds no wait of its own.
  const isLimited = count === 1 && rateLimitMs(error) > 0;
  const backoffMs = isLimited ? 0 : Math.min(BACKOFF_MAX_MS, 3000 * 2 ** (count - 1));
  const wait = waitFor(error instanceof NotKeptError ? STORAGE_FULL_MS : backoffMs);
  failures.set(chatId, { count, wait, isUnanswered: isUnanswered(error) });
}

/** The server is reachable again, so what got no answer is pulled without waiting any longer. */
export function endUnansweredWaits({ deviceFailures, mediaFailures }: SyncRun): void {
  for (const failures of [deviceFailures, mediaFailures]) {
    for (const [id, failure] of failures) if (failure.isUnanswered) failures.delete(id);
  }
}

/** When the first of the failed chats may be tried again; Infinity if none waits. */
export function nextTryMs({ deviceFailures, mediaFailures }: SyncRun): number {
  const failures = [...deviceFailures.values(), ...mediaFailures.values()];
  return Math.min(...failures.map(({ wait }) => msLeft(wait)).filter((ms) => ms > 0));
}
