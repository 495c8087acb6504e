/** Gets the token for a call's media room, with retries, within one minute. */
import { ApiError, hasNoMedia, isTransient } from '#/base/errors';
import { backoff, rateLimitWait, serverWait, sleep } from '#/base/retry';
import { longerWait, msLeft } from '#/base/wait';
import { createRetryHolds } from '#/net/http/readPolicy';
import type { CallRoomAccess } from '#/net/records';
import type { CallTokenSession } from '#/net/types';

const JOIN_BUDGET_MS = 60_000;
const MOST_RETRIES = 3;
const MOST_RATE_LIMIT_WAITS = 4;
/** The server needs a while to notice that our previous connection is gone. */
const HELD_WAITS_MS = [4000, 8000, 12_000];

/** A rate limit holds back every later join of the same sign-in. */
const holdOf = createRetryHolds();

export const isHeldElsewhere = (error: unknown) =>
  error instanceof ApiError && error.code === 'held_elsewhere';

export async function requestToken(
  session: CallTokenSession,
  signal: AbortSignal,
  resume: boolean,
): Promise<CallRoomAccess> {
  const hold = holdOf(session.signal);
  const budgetEnd = Date.now() + JOIN_BUDGET_MS;
  const counts = { retries: 0, held: 0, rateLimited: 0 };

  /** Undefined when the failure is final. */
  function waitAfter(error: unknown): number | undefined {
    if (error instanceof ApiError && error.status === 429) {
      hold.wait = longerWait(hold.wait, serverWait(error));
      return rateLimitWait(
        error,
        counts.rateLimited++,
        MOST_RATE_LIMIT_WAITS,
        budgetEnd - Date.now(),
      );
    }
    const retries = counts.retries++;
    if (resume && isHeldElsewhere(error)) return HELD_WAITS_MS[counts.held++];
    const mayRetry = isTransient(error) && !hasNoMedia(error) && retries < MOST_RETRIES;
    return mayRetry ? backoff(retries, 6000) : undefined;
  }

  for (;;) {
    const heldMs = msLeft(hold.wait);
    if (heldMs > Math.max(0, budgetEnd - Date.now())) {
      const seconds = Math.ceil(heldMs / 1000);
      throw new ApiError(429, 'rate_limited', 'token retry exceeds join budget', seconds);
    }
    if (heldMs > 0) await sleep(heldMs, signal);
    try {
      return await session.token(signal, { resume });
    } catch (error) {
      const waitMs = signal.aborted ? undefined : waitAfter(error);
      if (waitMs === undefined) throw error;
      await sleep(waitMs, signal);
    }
  }
}
