/**
 * The number that two people compare to rule out a man in the middle. It has 30 digits per account,
 * derived from the user id and the identity keys of all devices, and is the same on both sides.
 */
import type { UserId } from '#/base/ids';
import { concatBytes, toHex, utf8 } from './bytes';
import { sha256 } from './primitives';

export interface SafetyAccount {
  userId: UserId;
  devices: { identityDH: Uint8Array; identitySig: Uint8Array }[];
}

const ROUNDS = 5200;
const CHUNKS = 6;
const CHUNK_BYTES = 5;

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

function accountDigits({ userId, devices }: SafetyAccount): string {
  const sorted = devices
    .map((device) => ({ ...device, order: toHex(device.identityDH) }))
    .sort((a, b) => byText(a.order, b.order));
  const keys = concatBytes(
    ...sorted.map((device) => device.identityDH),
    ...sorted.map((device) => device.identitySig),
  );
  const version = Uint8Array.of(0, devices.length === 1 ? 1 : 2);

  let digest = sha256(concatBytes(version, keys, utf8(userId), keys));
  const round = concatBytes(digest, keys);
  for (let i = 1; i < ROUNDS; i++) {
    round.set(digest);
    digest = sha256(round);
  }
  return Array.from({ length: CHUNKS }, (_, chunk) => {
    const bytes = digest.subarray(chunk * CHUNK_BYTES, (chunk + 1) * CHUNK_BYTES);
    // Multiply instead of shifting: the value has 40 bits, and JavaScript shifts only 32.
    const value = bytes.reduce((sum, byte) => sum * 256 + byte, 0);
    return String(value % 100_000).padStart(5, '0');
  }).join('');
}

export function accountSafetyNumber(one: SafetyAccount, other: SafetyAccount): string {
  const digits = [accountDigits(one), accountDigits(other)].sort(byText).join('');
  return digits.match(/.{5}/g)!.join(' ');
}
