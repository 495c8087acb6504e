/**
 * The cryptographic operations of the protocol and the store, built on the platform's primitives.
 * Decryption and key agreement throw on failure; `verify` returns false.
 */
import { crypto } from '#/platform/crypto';
import { equal, utf8 } from './bytes';

export interface KeyPair {
  priv: Uint8Array;
  pub: Uint8Array;
}

const KEY_BYTES = 32;

export const randomBytes = (count: number): Uint8Array => crypto.randomBytes(count);
export const sha256 = (data: Uint8Array): Uint8Array => crypto.sha256(data);
export const mac = (key: Uint8Array, data: Uint8Array): Uint8Array => crypto.hmacSha256(key, data);

/** X25519. */
export function dhGenerate(): KeyPair {
  const priv = randomBytes(KEY_BYTES);
  return { priv, pub: crypto.x25519Public(priv) };
}

export function dh(priv: Uint8Array, pub: Uint8Array): Uint8Array {
  const secret = crypto.x25519(priv, pub);
  // A low-order public key yields an all-zero secret with any private key, so it must be rejected.
  if (equal(secret, new Uint8Array(KEY_BYTES))) throw new Error('e2ee: invalid public key');
  return secret;
}

/** Ed25519. */
export function sigGenerate(): KeyPair {
  const priv = randomBytes(KEY_BYTES);
  return { priv, pub: crypto.ed25519Public(priv) };
}

export const sign = (priv: Uint8Array, message: Uint8Array): Uint8Array =>
  crypto.ed25519Sign(priv, message);

export function verify(pub: Uint8Array, message: Uint8Array, signature: Uint8Array): boolean {
  try {
    return crypto.ed25519Verify(pub, message, signature);
  } catch {
    return false;
  }
}

/** HKDF. */
export const kdf = (
  input: Uint8Array,
  salt: Uint8Array,
  info: Uint8Array | string,
  length: number,
): Uint8Array =>
  crypto.hkdfSha256(input, salt, typeof info === 'string' ? utf8(info) : info, length);

/** AES-256-GCM. The 16-byte tag follows the ciphertext. */
export const aeadSeal = (
  key: Uint8Array,
  nonce: Uint8Array,
  associated: Uint8Array,
  plain: Uint8Array,
): Uint8Array => crypto.aesGcmSeal(key, nonce, associated, plain);

export const aeadOpen = (
  key: Uint8Array,
  nonce: Uint8Array,
  associated: Uint8Array,
  sealed: Uint8Array,
): Uint8Array => crypto.aesGcmOpen(key, nonce, associated, sealed);
