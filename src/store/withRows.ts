/**
 * A lock on the stored rows of one conversation. Every read-modify-write of rows must run inside
 * it. It is not reentrant: taking the same lock again from inside would deadlock.
 */
import { createKeyedSerial } from '#/base/serial';

export const withRows = createKeyedSerial();
