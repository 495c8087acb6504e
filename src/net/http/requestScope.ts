/**
 * The life of one signed-in account as its requests see it. Everything opened in the scope is
 * cancelled together when the account changes, so that no answer reaches the next account.
 */
import { abortError } from '#/base/errors';
import type { AccountSession } from '#/net/types';
import { linkSignals } from './linkedSignal';

export interface ScopedOperation {
  readonly signal: AbortSignal;
  /** Fails once the account changed or a signal fired; ask it after every wait. */
  check(): void;
  close(): void;
}

export interface RequestScope {
  /** The signal of the account that is signed in now. */
  capture(): AbortSignal;
  reset(): void;
  /** `scope` is the signal that a view captured when it was made. */
  open(caller?: AbortSignal, scope?: AbortSignal): ScopedOperation;
}

export const accountEnded = () => abortError('account operation cancelled');

export function createRequestScope(account?: () => AccountSession): RequestScope {
  let current = new AbortController();
  let bound: AbortSignal | undefined;

  const reset = () => {
    const previous = current;
    // The fresh one first: whoever is woken by the cancellation may capture again.
    current = new AbortController();
    previous.abort(accountEnded());
  };

  const capture = () => {
    const signal = account?.().signal;
    if (signal !== bound) {
      bound?.removeEventListener('abort', reset);
      bound = signal;
      reset();
      bound?.addEventListener('abort', reset, { once: true });
    }
    if (bound?.aborted) current.abort(accountEnded());
    return current.signal;
  };

  return {
    capture,
    reset,
    open(caller, scope = capture()) {
      const { signal, close } = linkSignals(scope, caller);
      const check = () => {
        if (capture() !== scope || signal.aborted) throw accountEnded();
      };
      return { signal, check, close };
    },
  };
}
