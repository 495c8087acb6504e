/**
 * Retry limits and back-off for repeated background reads. The state is attached to an owner,
 * usually the account's signal, so that one account never inherits another's.
 */

import { createListeners, type Off } from '#/base/listeners';
import { perOwner } from '#/base/perOwner';
import { deliveryRetryDelay, serverRetryAt } from '#/base/retry';

/** The earliest time at which the owner may call the server again; changed in place. */
export interface RetryHold {
  retryAt: number;
}

export const createRetryHolds = () => perOwner<RetryHold>(() => ({ retryAt: 0 }));

export interface StreamRetryState {
  retryAt: number;
  /** The part of `retryAt` that the server imposed, with a Retry-After or a refusal. */
  notBefore: number;
  /** When the hold was set. A current time before this means that the clock was corrected. */
  heldAt: number;
  attempt: number;
  stopped: boolean;
}

/**
 * Kept outside the stream loop, so that a restarted stream for the same account keeps its back-off.
 */
export const streamRetryPolicy = perOwner<StreamRetryState>(() => ({
  retryAt: 0,
  notBefore: 0,
  heldAt: 0,
  attempt: 0,
  stopped: false,
}));

/** Shared by all reads of one owner. */
export interface ReadTiming {
  notBefore: number;
  /** The part of `notBefore` that the server imposed. */
  heldUntil?: number;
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
    timing: { notBefore: 0, lastRun: Number.NEGATIVE_INFINITY },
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

export function readWait(timing: ReadTiming, gapMs = 1000): number {
  const now = Date.now();
  return Math.max(0, timing.notBefore - now, Math.min(timing.lastRun, now) + gapMs - now);
}

/** Whether the reader may try again, at `notBefore`. */
export function failedRead(timing: ReadTiming, budget: ReadBudget, error: unknown): boolean {
  timing.heldUntil = Math.max(timing.heldUntil ?? 0, serverRetryAt(error));
  timing.notBefore = Math.max(timing.notBefore, timing.heldUntil);
  const delay = deliveryRetryDelay(error, budget.failures, Number.MAX_SAFE_INTEGER);
  const step = STEPS_MS[budget.failures];
  if (delay === undefined || step === undefined) {
    budget.stopped = true;
    budget.permanent = delay === undefined;
    return false;
  }
  timing.notBefore = Math.max(timing.notBefore, Date.now() + Math.max(step, delay));
  budget.failures += 1;
  return true;
}

/** Lets a retry run at once, unless the server has asked for a pause. */
export function skipBackoff(timing: ReadTiming): void {
  timing.notBefore = timing.heldUntil ?? 0;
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
