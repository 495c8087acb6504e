/**
 * The framing of a backup: a header ("QMBK", version, 16 bytes of salt), then records of a 4-byte
 * length and an AES-GCM ciphertext of a type byte and a body. The header and a record's index are
 * authenticated with it, so a record that was moved, repeated or taken from another file won't open.
 */
import { BackupError } from '#/backup/BackupError';
import { concatBytes, equal, fromUtf8, readU32, u32be, utf8 } from '#/crypto/bytes';
import { aeadOpen, aeadSeal, randomBytes } from '#/crypto/primitives';
import { keyOf } from './backupCode';

export const RECORD = { account: 1, batch: 2, attachment: 3, end: 4 } as const;

const MAGIC = utf8('QMBK');
const VERSION = 1;
const SALT_BYTES = 16;
const HEADER_BYTES = MAGIC.length + 1 + SALT_BYTES;
/** The type byte and the authentication tag. */
const MIN_SEALED_BYTES = 17;
const MAX_SEALED_BYTES = 40 * 1024 * 1024;
export const MAX_BODY_BYTES = MAX_SEALED_BYTES - MIN_SEALED_BYTES;

export type ByteSink = (bytes: Uint8Array) => Promise<void> | void;
/** Returns exactly `length` bytes, or fewer at the end of the data. */
export type ByteSource = (length: number) => Promise<Uint8Array> | Uint8Array;

interface BackupRecord {
  type: number;
  body: Uint8Array;
}

export const toJson = (value: unknown) => utf8(JSON.stringify(value));
export const fromJson = <Value>(bytes: Uint8Array): Value => JSON.parse(fromUtf8(bytes));

const nonceOf = (index: number) => concatBytes(new Uint8Array(8), u32be(index));
const associatedOf = (header: Uint8Array, index: number) => concatBytes(header, u32be(index));

/** Writes the header, and returns the function that writes the next record. */
export async function startWriting(code: string, write: ByteSink) {
  const salt = randomBytes(SALT_BYTES);
  const key = keyOf(code, salt);
  const header = concatBytes(MAGIC, Uint8Array.of(VERSION), salt);
  await write(header);
  let index = 0;
  return async (type: number, ...body: Uint8Array[]): Promise<void> => {
    const plain = concatBytes(Uint8Array.of(type), ...body);
    const sealed = aeadSeal(key, nonceOf(index), associatedOf(header, index), plain);
    index++;
    await write(concatBytes(u32be(sealed.length), sealed));
  };
}

/**
 * Checks the header, and returns the function that reads the next record. That function gives
 * undefined for a record that is cut off or damaged; a failure of the source is thrown.
 */
export async function startReading(code: string, read: ByteSource) {
  // A copy, so that the header doesn't keep a large buffer of the source alive.
  const header = concatBytes(await read(HEADER_BYTES));
  if (header.length < HEADER_BYTES || !equal(header.subarray(0, MAGIC.length), MAGIC)) {
    throw new BackupError('not_backup');
  }
  if (header[MAGIC.length] !== VERSION) throw new BackupError('new_version');
  const key = keyOf(code, header.subarray(-SALT_BYTES));
  let index = 0;
  return async (): Promise<BackupRecord | undefined> => {
    const prefix = await read(4);
    const length = prefix.length === 4 ? readU32(prefix, 0) : 0;
    if (length < MIN_SEALED_BYTES || length > MAX_SEALED_BYTES) return undefined;
    const sealed = await read(length);
    if (sealed.length < length) return undefined;
    try {
      const plain = aeadOpen(key, nonceOf(index), associatedOf(header, index), sealed);
      index++;
      return { type: plain[0]!, body: plain.subarray(1) };
    } catch {
      // The tag doesn't match: a wrong code or damage.
      return undefined;
    }
  };
}
