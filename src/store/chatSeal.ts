/**
 * Encrypts rows and media with their chat's key. The location is authenticated too, so data moved
 * to another chat, message or id fails to decrypt.
 */
import type { ChatId } from '#/base/ids';
import { concatBytes, fromB64, fromUtf8, toB64, utf8 } from '#/crypto/bytes';
import { aeadOpen, aeadSeal, randomBytes } from '#/crypto/primitives';
import { checkedMessage } from '#/model/checks/messages';
import type { KeptMessage } from '#/model/records';
import type { SealedRow } from './types';

const MAGIC = utf8('QMK1');
const NONCE_BYTES = 12;
/**
 * Sealed data is the 4-byte mark, the 12-byte nonce and then the ciphertext, so the ciphertext
 * starts at byte 16.
 */
const HEAD_BYTES = MAGIC.length + NONCE_BYTES;

/**
 * JSON keeps the parts apart: `["c1",12]` and `["c1",1,2]` differ, while plain joining could make
 * them equal.
 */
const placeOf = (...parts: (string | number)[]) => utf8(JSON.stringify(parts));

/**
 * Each call draws a new nonce, since repeating one under the same key would break the encryption.
 * It is stored in the head because opening needs it.
 */
function seal(key: Uint8Array, place: Uint8Array, plain: Uint8Array): Uint8Array {
  const nonce = randomBytes(NONCE_BYTES);
  return concatBytes(MAGIC, nonce, aeadSeal(key, nonce, place, plain));
}

const open = (key: Uint8Array, place: Uint8Array, sealed: Uint8Array): Uint8Array =>
  aeadOpen(key, sealed.subarray(MAGIC.length, HEAD_BYTES), place, sealed.subarray(HEAD_BYTES));

/**
 * The id, sequence number and time stay readable beside the sealed message. The first two are also
 * part of the authenticated place, so changing either makes the row fail to open.
 */
export function sealMsg(key: Uint8Array, chatId: ChatId, msg: KeptMessage): SealedRow {
  const { id, seq, createdAt } = msg;
  const sealed = seal(key, placeOf(chatId, seq, id), utf8(JSON.stringify(msg)));
  return { id, seq, createdAt, qmSealed: toB64(sealed) };
}

/** Null when the row does not open. */
export function openMsg(key: Uint8Array, chatId: ChatId, row: SealedRow): KeptMessage | null {
  // Covers bad base64, failed decryption and invalid JSON alike. A message that decrypts but does
  // not pass the check gives null too.
  try {
    const place = placeOf(chatId, row.seq, row.id);
    const message = JSON.parse(fromUtf8(open(key, place, fromB64(row.qmSealed))));
    return checkedMessage(message, chatId) ?? null;
  } catch {
    return null;
  }
}

/**
 * Looks only at the length and the mark, and needs no key. Exactly 16 bytes are not enough, as
 * nothing would follow the head.
 */
export const isSealedBytes = (bytes: Uint8Array): boolean =>
  bytes.length > HEAD_BYTES && MAGIC.every((byte, at) => bytes[at] === byte);

/**
 * The place has two parts here and three for a message, so one can't be opened as the other.
 */
export const sealMedia = (key: Uint8Array, chatId: ChatId, mediaId: string, bytes: Uint8Array) =>
  seal(key, placeOf(chatId, mediaId), bytes);

export function openMedia(
  key: Uint8Array,
  chatId: ChatId,
  mediaId: string,
  bytes: Uint8Array,
): Uint8Array | null {
  try {
    return open(key, placeOf(chatId, mediaId), bytes);
  } catch {
    return null;
  }
}
