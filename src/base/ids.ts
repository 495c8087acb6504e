/**
 * Ids that the client makes. A message keeps its id through every attempt, resend and retry,
 * which is how the server recognises a repeat.
 */
import { crypto } from '#/platform/crypto';

export function randomHex(bytes: number): string {
  return Array.from(crypto.randomBytes(bytes), (b) => b.toString(16).padStart(2, '0')).join('');
}

/** Messages, entries and install keys. */
export const newMessageId = () => `m${randomHex(12)}`;

/** Lets the server recognise a create that arrives twice: 24 hexadecimal digits. */
export const newRequestId = () => randomHex(12);
