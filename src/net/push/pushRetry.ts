/** When to try again to register for push: five waits, longer each time, then only on request. */
import { ApiError, isAbortError } from '#/base/errors';
import { serverRetryAt } from '#/base/retry';

/** Changed in place: it outlives the registrations of one sign-in. */
export interface PushRetryPolicy {
  fails: number;
  retryAt: number;
  /** No more automatic attempts. */
  stopped: boolean;
  /** Retrying can't succeed. */
  permanent: boolean;
}

const STEPS_MS = [5_000, 30_000, 120_000, 600_000, 1_800_000];
const LAST_STEP_MS = 1_800_000;

export const newPushPolicy = (): PushRetryPolicy => ({
  fails: 0,
  retryAt: 0,
  stopped: false,
  permanent: false,
});

export function countFailure(policy: PushRetryPolicy, error: unknown): void {
  const now = Date.now();
  const notBefore = (time: number) => {
    policy.retryAt = Math.max(policy.retryAt, time);
  };
  notBefore(serverRetryAt(error, now));
  policy.permanent =
    isAbortError(error) ||
    (error instanceof ApiError && error.status < 500 && error.status !== 429);
  const step = STEPS_MS[policy.fails];
  if (policy.permanent || step === undefined) {
    policy.stopped = true;
    if (!policy.permanent) notBefore(now + LAST_STEP_MS);
    return;
  }
  notBefore(now + step);
  policy.fails += 1;
}

export function resetPolicy(policy: PushRetryPolicy): void {
  policy.fails = 0;
  policy.stopped = false;
  policy.permanent = false;
}
