/** A chat whose device sync failed waits before its next try, without holding up the other chats. */
import { isUnanswered } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { rateLimitMs } from '#/base/retry';
import { isWaiting, msLeft, waitFor } from '#/base/wait';
import type { SyncRun } from '#/engine/sync/runState';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation } from '#/model/records';
import { NotKeptError } from './mediaKeeper';

const STORAGE_FULL_MS = 30 * 60_000;
const BACKOFF_MAX_MS = 60_000;

/** An attachment of this chat could not be stored recently. */
export function isStorageFull(run: SyncRun, chatId: ChatId): boolean {
  const failure = run.deviceFailures.get(chatId);
  return failure?.isStorageFull === true && isWaiting(failure.wait);
}

/** The messages are all stored; only an attachment is missing. */
export function lacksOnlyMedia(run: SyncRun, { id, lastSeq }: Conversation): boolean {
  const failure = run.deviceFailures.get(id);
  return failure?.isStorageFull === true && lastSeq <= failure.lastSeq;
}

export function recordFailure(engine: Engine, run: SyncRun, chat: Conversation, error: unknown) {
  const { id, lastSeq } = chat;
  const before = run.deviceFailures.get(id);
  const count = (before?.count ?? 0) + 1;
  const isFull = error instanceof NotKeptError;
  if (isFull && !run.notKeptShown) {
    run.notKeptShown = true;
    engine.notice(t('shared.file.notKept'));
  }
  // After a 429 no chat is pulled for a while, so the first one adds no wait of its own.
  const isLimited = count === 1 && rateLimitMs(error) > 0;
  const backoffMs = isLimited ? 0 : Math.min(BACKOFF_MAX_MS, 3000 * 2 ** (count - 1));
  const ms = isFull ? STORAGE_FULL_MS : backoffMs;
  const wait = isFull && isStorageFull(run, id) ? before!.wait : waitFor(ms);
  run.deviceFailures.set(id, {
    count,
    wait,
    isUnanswered: isUnanswered(error),
    isStorageFull: isFull,
    lastSeq,
  });
}

/** The server is reachable again, so what got no answer is pulled without waiting any longer. */
export function endUnansweredWaits({ deviceFailures }: SyncRun): void {
  for (const [id, failure] of deviceFailures) if (failure.isUnanswered) deviceFailures.delete(id);
}

/** If only an attachment could not be stored, new messages are still pulled during the back-off. */
export function isBackingOff(run: SyncRun, { id, lastSeq }: Conversation): boolean {
  const failure = run.deviceFailures.get(id);
  if (!failure || !isWaiting(failure.wait)) return false;
  return !failure.isStorageFull || lastSeq <= failure.lastSeq;
}

/** When the first of the failed chats may be tried again; Infinity if none waits. */
export function nextTryMs({ deviceFailures }: SyncRun): number {
  const waits = [...deviceFailures.values()].map(({ wait }) => msLeft(wait));
  return Math.min(...waits.filter((ms) => ms > 0));
}
