/**
 * A time before which something must not happen, such as the next request after a failure. A wait
 * ends when its time has come, or when the clock shows less than when it began: then the clock was
 * set back, and what is left could be hours.
 *
 * Use this for every such wait, not `performance.now()`, which can't be set back but stands still
 * while the phone sleeps and starts anew with the app. A wait is a plain record, so one that must
 * outlive a restart can be stored. The lock is the exception: setting the clock back must not help
 * to guess a PIN.
 */
export interface Wait {
  /** Milliseconds since the epoch, like `until`. */
  readonly since: number;
  readonly until: number;
}

export const NO_WAIT: Wait = { since: 0, until: 0 };

/** A wait without an end would never be tried again, so it counts as none. */
export const waitFor = (ms: number, since = Date.now()): Wait =>
  Number.isFinite(ms) ? { since, until: since + ms } : NO_WAIT;

/** Waits that ended early. Without this they would begin again when the clock gets there again. */
const ended = new WeakSet<Wait>();

/** 0 once the wait is over. */
export function msLeft(wait: Wait = NO_WAIT, now = Date.now()): number {
  if (now < wait.since) ended.add(wait);
  return ended.has(wait) ? 0 : Math.max(0, wait.until - now);
}

export const isWaiting = (wait?: Wait, now?: number): boolean => msLeft(wait, now) > 0;

/** The one that ends later. */
export const longerWait = (a: Wait, b: Wait): Wait => (msLeft(b) > msLeft(a) ? b : a);
