/**
 * The lifetime of push registration for one sign-in. At most one is active, and it ends with the
 * account. Push work checks after every await that its lifetime is still active.
 */
import { abortError } from '#/base/errors';
import { createSerial, type Serial } from '#/base/serial';
import { msLeft } from '#/base/wait';
import { createTicker, RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { AccountSession, PushApi, PushSession } from '#/net/types';
import type { PushOutcome } from './pushEnable';
import { newPushPolicy, type PushRetryPolicy } from './pushRetry';

export interface PushLifetime {
  /** Shared by all lifetimes of one sign-in. */
  policy: PushRetryPolicy;
  account: AbortSignal;
  api: PushSession;
  /** Saves of the registration, one after another. */
  inTurn: Serial;
  cleanups: Set<() => void>;
  isListening: boolean;
  enabling?: Promise<PushOutcome>;
  /** Repeats a registration that has failed. Missing unless the registration is kept up. */
  tryLater?(): void;
  isStopped(): boolean;
  check(): void;
  stop(): void;
}

const cancelled = () => abortError('push registration cancelled');

function createLifetime(
  session: () => AccountSession,
  api: PushApi,
  policyOf: (account: AbortSignal) => PushRetryPolicy,
  onStop: (life: PushLifetime) => void,
): PushLifetime {
  const { signal: account } = session();
  const own = new AbortController();
  const life: PushLifetime = {
    policy: policyOf(account),
    account,
    api: api.session(own.signal),
    inTurn: createSerial(),
    cleanups: new Set(),
    isListening: false,
    isStopped: () => own.signal.aborted,
    check() {
      const now = session();
      const isOver = own.signal.aborted || account.aborted;
      if (isOver || now.signal !== account || !now.userId) throw cancelled();
    },
    stop() {
      if (own.signal.aborted) return;
      own.abort(cancelled());
      account.removeEventListener('abort', life.stop);
      for (const cleanup of life.cleanups) cleanup();
      life.cleanups.clear();
      onStop(life);
    },
  };
  account.addEventListener('abort', life.stop, { once: true });
  if (account.aborted) life.stop();
  return life;
}

export function createPushLifetimes(session: () => AccountSession, api: PushApi) {
  const policies = new WeakMap<AbortSignal, PushRetryPolicy>();
  let current: PushLifetime | undefined;

  function policyOf(account: AbortSignal): PushRetryPolicy {
    const policy = policies.get(account) ?? newPushPolicy();
    policies.set(account, policy);
    return policy;
  }

  function begin(): PushLifetime {
    current?.stop();
    const life = createLifetime(session, api, policyOf, (ended) => {
      if (current === ended) current = undefined;
    });
    if (!life.isStopped()) current = life;
    return life;
  }

  return {
    begin,
    current: () => current,
    /** Returns this account's active lifetime, starting one if there is none. */
    get: () => (current?.account === session().signal ? current : begin()),
    stop: () => current?.stop(),
  };
}

/** A timer for the time at which the policy allows another try. */
export function retryTicker(life: PushLifetime, run: () => void) {
  const ticker = createTicker(run);
  life.cleanups.add(ticker.cancel);
  return {
    cancel: ticker.cancel,
    arm() {
      if (life.isStopped() || life.policy.stopped) return;
      ticker.arm(Math.min(RETRY_TIMER_MAX, msLeft(life.policy.wait)));
    },
  };
}
