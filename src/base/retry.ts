/**
 * Retry timing: the server's Retry-After, exponential back-off with ±25 % jitter, and the limits at
 * which callers give up. Attempts are counted from 0.
 */
import { ApiError, abortError, isTransient } from './errors';
import type { Listeners } from './listeners';
import { NO_WAIT, type Wait, waitFor } from './wait';

const SECONDS_AFTER_429 = 5;

export function retryAfterOf(response: { headers: { get(name: string): string | null } }) {
  const text = response.headers.get('Retry-After')?.trim();
  if (!text) return undefined;
  const seconds = Number(text);
  if (!Number.isNaN(seconds)) return seconds < 0 ? undefined : Math.ceil(seconds);
  const date = Date.parse(text);
  return Number.isNaN(date) ? undefined : Math.max(0, Math.ceil((date - Date.now()) / 1000));
}

/** The wait that the server asked for before the next request. */
export function serverWait(error: unknown): Wait {
  if (!(error instanceof ApiError)) return NO_WAIT;
  const seconds = error.retryAfter ?? (error.status === 429 ? SECONDS_AFTER_429 : 0);
  return seconds > 0 ? waitFor(seconds * 1000) : NO_WAIT;
}

export function backoff(attempt: number, capMs = 15_000): number {
  return Math.min(capMs, 1000 * 2 ** attempt) * (0.75 + 0.5 * Math.random());
}

/** The wait that a 429 asks for; 0 for any other error. */
export const rateLimitMs = (error: unknown) =>
  error instanceof ApiError && error.status === 429
    ? Math.max(0, (error.retryAfter ?? SECONDS_AFTER_429) * 1000)
    : 0;

/** Returns no delay when the failure is final or the wait would exceed the limit. */
export function deliveryRetryDelay(error: unknown, attempt: number, limitMs = 900_000) {
  if (!isTransient(error)) return undefined;
  const delay = Math.max(rateLimitMs(error), backoff(attempt, 8000));
  return Number.isFinite(delay) && delay <= limitMs ? delay : undefined;
}

export function rateLimitWait(error: unknown, attempt: number, attempts = 4, budgetMs = 60_000) {
  if (!(error instanceof ApiError) || error.status !== 429 || attempt >= attempts) return undefined;
  const wait = rateLimitMs(error);
  if (!Number.isFinite(wait) || wait > budgetMs) return undefined;
  return wait + Math.random() * Math.min(500, budgetMs - wait);
}

/** Also ends when `wakes` notifies. */
export function sleep(ms: number, signal?: AbortSignal, wakes?: Listeners): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(abortError());
      return;
    }
    const finish = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
      offWake?.();
      resolve();
    };
    const stop = () => {
      reject(abortError());
      finish();
    };
    const timer = setTimeout(finish, ms);
    const offWake = wakes?.subscribe(finish);
    signal?.addEventListener('abort', stop, { once: true });
  });
}
