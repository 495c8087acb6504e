/** Failures of the engine itself that callers tell apart. */
import { ApiError, abortError, isAbortError, isTransient, NetworkError } from '#/base/errors';
import { E2EEError } from '#/crypto/E2EEError';

/**
 * The engine does not know the chat, or its members, as they are now. Like a lost connection, it
 * passes by itself: a later try finds what the next pass has read.
 */
export class NotSynced extends NetworkError {
  constructor() {
    super('conversation not synced yet');
  }
}

/** The device's own store failed. It may work again in a moment, as a lost connection may. */
export class StoreFailedError extends NetworkError {}

/** For work that reaches both server and store: what neither the server nor the keys said. */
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
