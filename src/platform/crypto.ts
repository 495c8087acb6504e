/**
 * The primitives on the phone: native code, 20 to 50 times faster there than JavaScript. It takes
 * curve keys only as DER, so raw keys get the fixed prefixes of RFC 8410.
 */
import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  hkdfSync,
  pbkdf2Sync,
  randomFillSync,
  sign,
  verify,
} from 'react-native-quick-crypto';
import type { Crypto } from './crypto.types';

type Curve = 'x25519' | 'ed25519';
/** What the cipher's types ask for; any bytes will do. */
type CipherBytes = Parameters<ReturnType<typeof createCipheriv>['setAAD']>[0];

const CURVE_ID: Record<Curve, number> = { x25519: 0x6e, ed25519: 0x70 };
const TAG_LENGTH = 16;
/** The generator of the curve: a private key times this is its public key. */
const X25519_BASE = Uint8Array.of(9, ...new Array<number>(31).fill(0));

const privatePrefix = (curve: Curve) => [
  ...[0x30, 0x2e, 0x02, 0x01, 0x00, 0x30, 0x05, 0x06, 0x03, 0x2b, 0x65],
  ...[CURVE_ID[curve], 0x04, 0x22, 0x04, 0x20],
];
const publicPrefix = (curve: Curve) => [
  ...[0x30, 0x2a, 0x30, 0x05, 0x06, 0x03, 0x2b, 0x65],
  ...[CURVE_ID[curve], 0x03, 0x21, 0x00],
];

function der(prefix: number[], raw: Uint8Array): Uint8Array {
  if (raw.length !== 32) throw new Error('curve key: length');
  const bytes = new Uint8Array(prefix.length + 32);
  bytes.set(prefix);
  bytes.set(raw, prefix.length);
  return bytes;
}

const privateKey = (curve: Curve, raw: Uint8Array) =>
  createPrivateKey({ key: der(privatePrefix(curve), raw), format: 'der', type: 'pkcs8' });
const publicKey = (curve: Curve, raw: Uint8Array) =>
  createPublicKey({ key: der(publicPrefix(curve), raw), format: 'der', type: 'spki' });

/**
 * A plain Uint8Array over the same memory, because a Buffer's `slice` and `toString` behave
 * differently.
 */
function plain(bytes: ArrayBuffer | Uint8Array): Uint8Array {
  return bytes instanceof Uint8Array
    ? new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    : new Uint8Array(bytes);
}

type AgreementKeys = Parameters<typeof diffieHellman>[0];

const agreementKeys = (own: Uint8Array, peer: Uint8Array): AgreementKeys => ({
  privateKey: privateKey('x25519', own),
  publicKey: publicKey('x25519', peer),
});
const agree = (keys: AgreementKeys) => plain(diffieHellman(keys) as Uint8Array);

function sharedSecret(own: Uint8Array, peer: Uint8Array): Uint8Array {
  const keys = agreementKeys(own, peer);
  try {
    return agree(keys);
  } catch {
    // With two well-formed keys the native code refuses only the all-zero secret.
    return new Uint8Array(32);
  }
}

function seal(
  key: Uint8Array,
  nonce: Uint8Array,
  associated: Uint8Array,
  data: Uint8Array,
): Uint8Array {
  const cipher = createCipheriv('aes-256-gcm', key, nonce);
  cipher.setAAD(associated as CipherBytes);
  const sealed = new Uint8Array(data.length + TAG_LENGTH);
  sealed.set(plain(cipher.update(data) as Uint8Array));
  cipher.final();
  sealed.set(plain(cipher.getAuthTag()), data.length);
  return sealed;
}

function open(
  key: Uint8Array,
  nonce: Uint8Array,
  associated: Uint8Array,
  sealed: Uint8Array,
): Uint8Array {
  if (sealed.length < TAG_LENGTH) throw new Error('aes-gcm: too short');
  const end = sealed.length - TAG_LENGTH;
  const decipher = createDecipheriv('aes-256-gcm', key, nonce);
  decipher.setAAD(associated as CipherBytes);
  decipher.setAuthTag(sealed.slice(end) as CipherBytes);
  const opened = plain(decipher.update(sealed.subarray(0, end)) as Uint8Array);
  // Throws if the tag is wrong, so it must run before the plaintext is returned.
  decipher.final();
  return opened;
}

export const crypto: Crypto = {
  randomBytes: (count) => randomFillSync(new Uint8Array(count)) as Uint8Array,
  x25519: sharedSecret,
  // Unlike `sharedSecret` this throws on failure, or an all-zero key would be published.
  x25519Public: (own) => agree(agreementKeys(own, X25519_BASE)),
  ed25519Sign: (seed, message) => plain(sign(null, message, privateKey('ed25519', seed))),
  ed25519Verify(key, message, signature) {
    try {
      return verify(null, message, publicKey('ed25519', key), signature);
    } catch {
      return false;
    }
  },
  ed25519Public(seed) {
    const key = createPublicKey(privateKey('ed25519', seed));
    const exported = key.export({ format: 'der', type: 'spki' }) as Uint8Array;
    return plain(exported).slice(-32);
  },
  sha256: (data) => plain(createHash('sha256').update(data).digest()),
  hmacSha256: (key, data) => plain(createHmac('sha256', key).update(data).digest()),
  hkdfSha256: (input, salt, info, length) => plain(hkdfSync('sha256', input, salt, info, length)),
  pbkdf2Sha256: (password, salt, rounds, length) =>
    plain(pbkdf2Sync(password, salt, rounds, length, 'sha256') as Uint8Array),
  aesGcmSeal: seal,
  aesGcmOpen: open,
};
