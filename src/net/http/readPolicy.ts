/**
 * Retry limits and back-off for repeated background reads. The state is attached to an owner,
 * usually the account's signal, so that one account never inherits another's.
 */

import { createListeners, type Off } from '#/base/listeners';
import { perOwner } from '#/base/perOwner';
import { deliveryRetryDelay, serverWait } from '#/base/retry';
import { longerWait, msLeft, NO_WAIT, type Wait, waitFor } from '#/base/wait';

/** Until it ends, the owner may not call the server again; changed in place. */
export interface RetryHold {
  wait: Wait;
}

export const createRetryHolds = () => perOwner<RetryHold>(() => ({ wait: NO_WAIT }));

export interface StreamRetryState {
  wait: Wait;
  /** The part of `wait` that the server imposed, with a Retry-After or a refusal. */
  serverWait: Wait;
  attempt: number;
  stopped: boolean;
}

/**
 * Kept outside the stream loop, so that a restarted stream for the same account keeps its back-off.
 */
export const streamRetryPolicy = perOwner<StreamRetryState>(() => ({
  wait: NO_WAIT,
  serverWait: NO_WAIT,
  attempt: 0,
  stopped: false,
}));

/** Shared by all reads of one owner. */
export interface ReadTiming {
  wait: Wait;
  /** The part of `wait` that the server imposed. */
  serverWait: Wait;
  lastRun: number;
}

export interface ReadBudget {
  /** Consecutive failures. */
  failures: number;
  stopped: boolean;
  /** Retrying can't succeed. */
  permanent: boolean;
}

export interface ReadPolicy {
  timing: ReadTiming;
  budget: ReadBudget;
}

const MAX_KEYS = 128;
const STEPS_MS = [2_000, 10_000, 30_000, 60_000];

export function createReadPolicies(): (owner: object, key: string) => ReadPolicy {
  const ownerOf = perOwner(() => ({
    timing: { wait: NO_WAIT, serverWait: NO_WAIT, lastRun: Number.NEGATIVE_INFINITY },
    budgets: new Map<string, ReadBudget>(),
  }));
  return (owner, key) => {
    const { timing, budgets } = ownerOf(owner);
    let budget = budgets.get(key);
    if (!budget) {
      const [oldest] = budgets.keys();
      if (budgets.size >= MAX_KEYS && oldest !== undefined) budgets.delete(oldest);
      budget = { failures: 0, stopped: false, permanent: false };
      budgets.set(key, budget);
    }
    return { timing, budget };
  };
}

export const readWait = ({ wait, lastRun }: ReadTiming, gapMs = 1000): number =>
  Math.max(msLeft(wait), msLeft(waitFor(gapMs, lastRun)));

/** Whether the reader may try again, when `wait` ends. */
export function failedRead(timing: ReadTiming, budget: ReadBudget, error: unknown): boolean {
  timing.serverWait = longerWait(timing.serverWait, serverWait(error));
  timing.wait = longerWait(timing.wait, timing.serverWait);
  const delay = deliveryRetryDelay(error, budget.failures, Number.MAX_SAFE_INTEGER);
  const step = STEPS_MS[budget.failures];
  if (delay === undefined || step === undefined) {
    budget.stopped = true;
    budget.permanent = delay === undefined;
    return false;
  }
  timing.wait = longerWait(timing.wait, waitFor(Math.max(step, delay)));
  budget.failures += 1;
  return true;
}

/** Lets a retry run at once, unless the server has asked for a pause. */
export function skipBackoff(timing: ReadTiming): void {
  timing.wait = timing.serverWait;
}

export function recoverRead(budget: ReadBudget): void {
  if (!budget.stopped || budget.permanent) return;
  budget.failures = 0;
  budget.stopped = false;
}

const resumes = createListeners();

export const onReaderResume = (resume: () => void): Off => resumes.subscribe(resume);

/** The app is back in the foreground or online again: readers that gave up may start again. */
export const resumeMessengerReaders = (): void => resumes.notify();
