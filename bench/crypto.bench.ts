/*
 * Compares three parts of the encryption code with the bare primitives beneath them. Each function
 * prepares its keys and data first, outside the timed work, and hands `ratioOf` the real call and
 * a baseline that calls the primitives by hand. What the ratio shows above 1 is the cost of the
 * code around them.
 */
import { concatBytes } from '#/crypto/bytes';
import { FILE_LABEL, MESSAGE_LABEL } from '#/crypto/labels';
import { dhGenerate, randomBytes } from '#/crypto/primitives';
import { decrypt, encrypt, initInitiator, initResponder } from '#/crypto/ratchet';
import { accountSafetyNumber, type SafetyAccount } from '#/crypto/safetyNumber';
import { E2EE_MAX_FILE, sealFile } from '#/crypto/sealedFile';
import { crypto } from '#/platform/crypto';
import { type Bench, ratioOf } from './measure';

const MESSAGES = 200;
const SAFETY_HASHES = 2 * 5200;

const key = randomBytes(32);
const nonce = randomBytes(12);
const text = randomBytes(200);

async function ratchetRatio() {
  const [ad, prekey] = [randomBytes(64), dhGenerate()];
  // Both sides start from the same key and `ad`, and their states carry on from round to round:
  // with 21 rounds and 2 warm-ups, 4,600 messages pass through this one pair.
  const [from, to] = [initInitiator(key, prekey.pub, ad), initResponder(key, prekey, ad)];
  const associated = randomBytes(104);
  const salt = new Uint8Array(32);
  /** What one side needs for one message: two steps of its chain, and the message's own key. */
  const keysOfSide = () => {
    crypto.hmacSha256(key, nonce);
    crypto.hmacSha256(key, nonce);
    return crypto.hkdfSha256(key, salt, MESSAGE_LABEL, 44);
  };
  return ratioOf(
    async () => {
      for (let i = 0; i < MESSAGES; i += 1) {
        const { header, ciphertext } = encrypt(from, text);
        decrypt(to, header, ciphertext);
      }
    },
    async () => {
      for (let i = 0; i < MESSAGES; i += 1) {
        // Once for the sender and once, below, for the receiver: a message costs four HMACs and
        // two HKDFs besides the cipher.
        keysOfSide();
        const sealed = crypto.aesGcmSeal(key, nonce, associated, text);
        keysOfSide();
        crypto.aesGcmOpen(key, nonce, associated, sealed);
      }
    },
  );
}

async function fileRatio() {
  const file = randomBytes(E2EE_MAX_FILE);
  return ratioOf(
    async () => sealFile(file),
    async () => concatBytes(nonce, crypto.aesGcmSeal(key, nonce, FILE_LABEL, file)),
    31,
  );
}

async function safetyRatio() {
  const account = (userId: string): SafetyAccount => ({
    userId,
    devices: [{ identityDH: randomBytes(32), identitySig: randomBytes(32) }],
  });
  const [ani, budi] = [account('ani'), account('budi')];
  const round = concatBytes(randomBytes(32), randomBytes(64));
  return ratioOf(
    async () => accountSafetyNumber(ani, budi),
    async () => {
      // Each of the 10,400 hashes takes 96 bytes.
      for (let i = 0; i < SAFETY_HASHES; i += 1) crypto.sha256(round);
    },
  );
}

export const benches: Bench[] = [
  { name: 'a message through the ratchet against its primitives', limit: 2, ratio: ratchetRatio },
  { name: 'a sealed file of 10 MiB against AES-GCM and one copy', limit: 1.15, ratio: fileRatio },
  { name: 'a safety number against its hashing alone', limit: 1.3, ratio: safetyRatio },
];
