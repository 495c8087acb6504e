/**
 * The cancellation scope of one signed-in account. All requests opened in it are cancelled when the
 * account changes, so that no response reaches the next account.
 */
import { abortError } from '#/base/errors';
import type { AccountSession } from '#/net/types';
import { linkSignals } from './linkedSignal';

export interface ScopedOperation {
  readonly signal: AbortSignal;
  /** Throws once the account has changed or a signal has aborted. Call it after every await. */
  check(): void;
  close(): void;
}

export interface RequestScope {
  /** The signal of the account that is signed in now. */
  capture(): AbortSignal;
  reset(): void;
  /** `scope` is the account signal that an account-bound session captured when it was created. */
  open(caller?: AbortSignal, scope?: AbortSignal): ScopedOperation;
}

export const accountEnded = () => abortError('account operation cancelled');

export function createRequestScope(account?: () => AccountSession): RequestScope {
  let current = new AbortController();
  let bound: AbortSignal | undefined;

  const reset = () => {
    const previous = current;
    // Replace the controller before aborting, because abort listeners may call `capture` again.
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
