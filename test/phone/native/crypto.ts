/** The native objects below react-native-quick-crypto's JavaScript, implemented with node:crypto. */
import * as node from 'node:crypto';
import { standIn } from '../harness/standIn';

type Data = ArrayBuffer | string;

/**
 * Strings are read as UTF-8. An ArrayBuffer is wrapped without a copy, so the bytes still belong
 * to the caller.
 */
const bytesOf = (data: Data) => (typeof data === 'string' ? Buffer.from(data) : Buffer.from(data));
/**
 * The copy gives an ArrayBuffer of exactly these bytes. A Buffer may be a window on a larger one,
 * as the `subarray` in `exportKey` is.
 */
const bufferOf = (bytes: Uint8Array) => new Uint8Array(bytes).buffer;

/** Values of the library's enums `KeyType` and `KeyEncoding`. */
const PRIVATE_KEY_TYPE = 2;
const SPKI_ENCODING = 2;
const RAW_KEY_BYTES = 32;
/**
 * `importX25519` puts these bytes in front of a raw key, because `importKey` takes only DER.
 */
const X25519_DER_PREFIX = {
  private: '302e020100300506032b656e04220420',
  public: '302a300506032b656e032100',
};

const importKey = (kind: 'private' | 'public', key: Buffer) =>
  kind === 'private'
    ? node.createPrivateKey({ key, format: 'der', type: 'pkcs8' })
    : node.createPublicKey({ key, format: 'der', type: 'spki' });

const importX25519 = (kind: 'private' | 'public', raw: Data) =>
  importKey(kind, Buffer.concat([Buffer.from(X25519_DER_PREFIX[kind], 'hex'), bytesOf(raw)]));

const derOf = (key: node.KeyObject) =>
  key.export({ format: 'der', type: key.type === 'private' ? 'pkcs8' : 'spki' });

class KeyHandle {
  key!: node.KeyObject;

  init(type: number, der: Data) {
    this.key = importKey(type === PRIVATE_KEY_TYPE ? 'private' : 'public', bytesOf(der));
    return true;
  }
  getAsymmetricKeyType() {
    return this.key.asymmetricKeyType;
  }
  /** Without a format it gives the raw key, and with SPKI the public half. */
  exportKey(format?: number, encoding?: number) {
    // The raw key is the end of the DER form. This holds for key types with 32-byte keys, such as
    // Ed25519 and X25519.
    if (format === undefined) return bufferOf(derOf(this.key).subarray(-RAW_KEY_BYTES));
    // SPKI describes public keys only, and `derOf` picks the format by the type of the key. A
    // private key is therefore turned into its public half first.
    const wantsPublicHalf = encoding === SPKI_ENCODING && this.key.type === 'private';
    return bufferOf(derOf(wantsPublicHalf ? node.createPublicKey(this.key) : this.key));
  }
}

/**
 * `createHash` or `createHmac` has to come before `update`, since they set `hash`. After `digest`
 * Node accepts no more data.
 */
function createDigest() {
  let hash: node.Hash | ReturnType<typeof node.createHmac>;
  return {
    createHash(name: string) {
      hash = node.createHash(name);
    },
    createHmac(name: string, key: Data) {
      hash = node.createHmac(name, bytesOf(key));
    },
    update: (data: Data) => void hash.update(bytesOf(data)),
    digest: () => bufferOf(hash.digest()),
  };
}

function createSigner() {
  // Node signs and verifies here in one call, so the parts are collected until then. `init`
  // doesn't clear them: each message needs a new object.
  let message = Buffer.alloc(0);
  return {
    init() {},
    update(data: Data) {
      message = Buffer.concat([message, bytesOf(data)]);
    },
    // The algorithm is null because the key type determines the hash, as with Ed25519.
    sign: ({ key }: KeyHandle) => bufferOf(node.sign(null, message, key)),
    verify: ({ key }: KeyHandle, signature: Data) =>
      node.verify(null, message, key, bytesOf(signature)),
  };
}

interface CipherOptions {
  isCipher: boolean;
  cipherType: node.CipherGCMTypes;
  cipherKey: Data;
  iv: Data;
}

/**
 * Additional data has to be set before the first `update`. When decrypting, the tag must be set
 * before `final`, which throws if the tag doesn't match; text from `update` is unverified until
 * then.
 */
function createCipher({ isCipher, cipherType, cipherKey, iv }: CipherOptions) {
  const cipher = isCipher
    ? node.createCipheriv(cipherType, bytesOf(cipherKey), bytesOf(iv))
    : node.createDecipheriv(cipherType, bytesOf(cipherKey), bytesOf(iv));
  return {
    update: (data: Data) => bufferOf(cipher.update(bytesOf(data))),
    final: () => bufferOf(cipher.final()),
    setAAD: (data: Data) => Boolean(cipher.setAAD(bytesOf(data))),
    setAuthTag: (tag: Data) => Boolean((cipher as node.DecipherGCM).setAuthTag(bytesOf(tag))),
    // The tag exists only when encrypting, and only after `final`.
    getAuthTag: () => bufferOf((cipher as node.CipherGCM).getAuthTag()),
  };
}

/**
 * These are factories, so each object that the library creates has its own hash, message or key.
 */
const hybridObjects: Record<string, () => object> = {
  Hash: createDigest,
  Hmac: createDigest,
  SignHandle: createSigner,
  VerifyHandle: createSigner,
  KeyObjectHandle: () => new KeyHandle(),
  CipherFactory: () => ({ createCipher }),
  Cipher: () => ({
    getCipherInfo: (name: string) => node.getCipherInfo(name),
    getSupportedCiphers: node.getCiphers,
  }),
  Random: () => ({ randomFillSync: node.randomFillSync }),
  Hkdf: () => ({
    // `hkdfSync` already returns an ArrayBuffer, so unlike its neighbours it needs no `bufferOf`.
    deriveKeySync: (digest: string, key: Data, salt: Data, info: Data, size: number) =>
      node.hkdfSync(digest, bytesOf(key), bytesOf(salt), bytesOf(info), size),
  }),
  Pbkdf2: () => ({
    pbkdf2Sync: (password: Data, salt: Data, rounds: number, size: number, digest: string) =>
      bufferOf(node.pbkdf2Sync(bytesOf(password), bytesOf(salt), rounds, size, digest)),
  }),
  EdKeyPair: () => ({
    // Does nothing, because `diffieHellman` below always imports its raw keys as X25519.
    setCurve() {},
    diffieHellman: (own: Data, peer: Data) =>
      bufferOf(
        node.diffieHellman({
          privateKey: importX25519('private', own),
          publicKey: importX25519('public', peer),
        }),
      ),
  }),
};

/** The library also creates objects for algorithms that the app never uses. */
const createHybridObject = (name: string) => hybridObjects[name]?.() ?? {};

export const crypto = standIn({
  install: (host) => ({
    reactNative: {
      NitroModules: { install: () => host.setGlobal('NitroModulesProxy', { createHybridObject }) },
    },
  }),
});
