/** Errors raised by the engine itself that callers need to distinguish. */
import { ApiError, abortError, isAbortError, isTransient, NetworkError } from '#/base/errors';
import { E2EEError } from '#/crypto/E2EEError';

/**
 * The engine's record of the chat or its members is missing or outdated. It counts as a network
 * error, so it is retried, and by then a pass has usually updated the record.
 */
export class NotSynced extends NetworkError {
  override readonly isLocal = true;

  constructor() {
    super('conversation not synced yet');
  }
}

/** The local store failed. It counts as a network error, so it is retried. */
class StoreFailedError extends NetworkError {
  override readonly isLocal = true;
}

export const isStoreFailure = (error: unknown) => error instanceof StoreFailedError;

/**
 * Rethrows server, encryption and abort errors unchanged, and wraps all others as store failures.
 */
export function storeFailed(error: unknown): never {
  const isKnown =
    error instanceof ApiError ||
    error instanceof E2EEError ||
    isTransient(error) ||
    isAbortError(error);
  if (isKnown) throw error;
  throw Object.assign(new StoreFailedError('the store failed'), { cause: error });
}

export const noEncryption = () =>
  new E2EEError('no_session', 'end-to-end encryption is not available on this device');

export const pagingCancelled = () => abortError('paging cancelled');
