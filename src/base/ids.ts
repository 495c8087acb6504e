/**
 * The types of ids, and the ids that the client makes. A message keeps its id through every attempt,
 * resend and retry, which is how the server recognises a repeat.
 */
import { crypto } from '#/platform/crypto';

/**
 * A string that the compiler doesn't accept where an id of another kind is expected. Plain strings
 * are accepted everywhere; `idOf` exists in the type only.
 */
type Id<Kind extends string> = string & { readonly idOf?: Kind };

/** Of any conversation: a direct chat, group, channel or space. */
export type ChatId = Id<'chat'>;
export type MessageId = Id<'message'>;
export type UserId = Id<'user'>;
export type DeviceId = Id<'device'>;

export function randomHex(bytes: number): string {
  return Array.from(crypto.randomBytes(bytes), (b) => b.toString(16).padStart(2, '0')).join('');
}

/** Messages, entries and install keys. */
export const newMessageId = () => `m${randomHex(12)}`;

/** Lets the server recognise a create that arrives twice: 24 hexadecimal digits. */
export const newRequestId = () => randomHex(12);
