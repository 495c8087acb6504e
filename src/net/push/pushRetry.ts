/** When to try again to register for push: five waits, longer each time, then only on request. */
import { ApiError, isAbortError } from '#/base/errors';
import { serverWait } from '#/base/retry';
import { longerWait, NO_WAIT, type Wait, waitFor } from '#/base/wait';

/** Changed in place: it outlives the registrations of one sign-in. */
export interface PushRetryPolicy {
  fails: number;
  wait: Wait;
  /** No more automatic attempts. */
  stopped: boolean;
  /** Retrying can't succeed. */
  permanent: boolean;
}

const STEPS_MS = [5_000, 30_000, 120_000, 600_000, 1_800_000];
const LAST_STEP_MS = 1_800_000;

export const newPushPolicy = (): PushRetryPolicy => ({
  fails: 0,
  wait: NO_WAIT,
  stopped: false,
  permanent: false,
});

export function countFailure(policy: PushRetryPolicy, error: unknown): void {
  const extend = (wait: Wait) => {
    policy.wait = longerWait(policy.wait, wait);
  };
  extend(serverWait(error));
  policy.permanent =
    isAbortError(error) ||
    (error instanceof ApiError && error.status < 500 && error.status !== 429);
  const step = STEPS_MS[policy.fails];
  if (policy.permanent || step === undefined) {
    policy.stopped = true;
    if (!policy.permanent) extend(waitFor(LAST_STEP_MS));
    return;
  }
  extend(waitFor(step));
  policy.fails += 1;
}

export function resetPolicy(policy: PushRetryPolicy): void {
  policy.fails = 0;
  policy.stopped = false;
  policy.permanent = false;
}
