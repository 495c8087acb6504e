/**
 * Files of encrypted chats: the server stores the sealed bytes, the key travels in the message.
 * Every file gets a key of its own, used once.
 */
import { concatBytes, fromB64, toB64 } from './bytes';
import { FILE_LABEL } from './labels';
import { aeadOpen, aeadSeal, randomBytes } from './primitives';
import type { SealedFile } from './types';

/** The largest plain file, in bytes. */
export const E2EE_MAX_FILE = 10 * 1024 * 1024;
const NONCE_BYTES = 12;
/** What sealing adds: the nonce and the tag. */
export const E2EE_FILE_OVERHEAD = NONCE_BYTES + 16;

export function sealFile(bytes: Uint8Array): SealedFile {
  const key = randomBytes(32);
  const nonce = randomBytes(NONCE_BYTES);
  return { data: concatBytes(nonce, aeadSeal(key, nonce, FILE_LABEL, bytes)), key: toB64(key) };
}

export function openFile(data: Uint8Array, key: string): Uint8Array {
  if (data.length < E2EE_FILE_OVERHEAD) throw new Error('encrypted file too short');
  const nonce = data.subarray(0, NONCE_BYTES);
  return aeadOpen(fromB64(key), nonce, FILE_LABEL, data.subarray(NONCE_BYTES));
}
