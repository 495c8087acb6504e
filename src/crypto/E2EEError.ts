/**
 * A failure of end-to-end encryption. Callers use `code`, `device` and `repeat`; the message is for
 * developers.
 */
import type { DeviceRef } from './types';

export type E2EEErrorCode = 'no_session' | 'key_changed' | 'undecryptable' | 'bad_message';

export class E2EEError extends Error {
  override name = 'E2EEError';

  constructor(
    readonly code: E2EEErrorCode,
    message: string,
    /** The device that the message came from or was meant for. */
    readonly device?: DeviceRef,
    /** This device has already decrypted the message once. */
    readonly repeat?: true,
  ) {
    super(message);
  }
}
