/**
 * The primitives in the browser and in Node. They use JavaScript libraries, because Web Crypto is
 * asynchronous.
 */
import { gcm } from '@noble/ciphers/aes.js';
import { ed25519, x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { hmac } from '@noble/hashes/hmac.js';
import { pbkdf2 } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';
import type { Crypto } from './crypto.types';

/** The page's random source gives at most this many bytes a call. */
const RANDOM_BLOCK = 65536;

function randomBytes(count: number): Uint8Array {
  const bytes = new Uint8Array(count);
  for (let at = 0; at < count; at += RANDOM_BLOCK) {
    globalThis.crypto.getRandomValues(bytes.subarray(at, at + RANDOM_BLOCK));
  }
  return bytes;
}

function sharedSecret(privateKey: Uint8Array, publicKey: Uint8Array): Uint8Array {
  if (privateKey.length !== 32 || publicKey.length !== 32) throw new Error('x25519: key length');
  try {
    return x25519.getSharedSecret(privateKey, publicKey);
  } catch {
    // With keys of the right length the library refuses only the all-zero secret.
    return new Uint8Array(32);
  }
}

export const crypto: Crypto = {
  randomBytes,
  x25519: sharedSecret,
  x25519Public: (privateKey) => x25519.getPublicKey(privateKey),
  ed25519Sign: (seed, message) => ed25519.sign(message, seed),
  ed25519Verify(publicKey, message, signature) {
    try {
      return ed25519.verify(signature, message, publicKey, { zip215: false });
    } catch {
      return false;
    }
  },
  ed25519Public: (seed) => ed25519.getPublicKey(seed),
  sha256: (data) => sha256(data),
  hmacSha256: (key, data) => hmac(sha256, key, data),
  hkdfSha256: (input, salt, info, length) => hkdf(sha256, input, salt, info, length),
  pbkdf2Sha256: (password, salt, rounds, length) =>
    pbkdf2(sha256, password, salt, { c: rounds, dkLen: length }),
  aesGcmSeal: (key, nonce, associated, plain) => gcm(key, nonce, associated).encrypt(plain),
  aesGcmOpen: (key, nonce, associated, sealed) => gcm(key, nonce, associated).decrypt(sealed),
};
