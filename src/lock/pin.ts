/**
 * The app lock's PIN, of which only a salted hash is stored. An attempt is counted before the PIN
 * is checked, so killing the app doesn't restore attempts. From the fifth failure on the user must
 * wait, and the tenth blocks the PIN.
 */
import { parseRecord } from '#/base/json';
import { createSerial } from '#/base/serial';
import { equal, fromHex, toHex, utf8 } from '#/crypto/bytes';
import { crypto } from '#/platform/crypto';

export const PIN_LENGTH = 6;
export const PIN_FREE_TRIES = 5;
export const PIN_BLOCK_AT = 10;
/** The waits after the fifth failure and each later one. */
const WAITS_MS = [30_000, 60_000, 120_000, 300_000, 900_000];
const LONGEST_WAIT_MS = 900_000;
const ROUNDS = 5000;
const HASH_BYTES = 32;
const SALT_BYTES = 16;

export interface PinStorage {
  /** Null when no PIN was chosen. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
}

interface PinRecord {
  v: 1;
  salt: string;
  hash: string;
  /** Since the last success. */
  fails: number;
  /** The earliest time for the next attempt, or 0 when there is no wait. */
  until: number;
}

export type PinHold = { kind: 'wait'; waitMs: number } | { kind: 'blocked' };

export type PinCheckResult =
  | PinHold
  | { kind: 'none' }
  | { kind: 'wrong'; triesLeft: number; waitMs: number }
  | { kind: 'ok' };

const inTurn = createSerial();

export function pinProblem(pin: string): 'format' | 'weak' | null {
  if (!/^[0-9]{6}$/.test(pin)) return 'format';
  const steps = [...pin].slice(1).map((digit, at) => Number(digit) - Number(pin[at]));
  const [first = 0] = steps;
  const isRun = steps.every((step) => step === first) && Math.abs(first) <= 1;
  return isRun ? 'weak' : null;
}

const hashOf = (pin: string, salt: Uint8Array) =>
  crypto.pbkdf2Sha256(utf8(pin), salt, ROUNDS, HASH_BYTES);

/** Anything that is not a whole record blocks the PIN: a damaged one must not open the app. */
function parsePinRecord(text: string): PinRecord | null {
  const record: Partial<PinRecord> | undefined = parseRecord(text);
  const isComplete =
    record?.v === 1 &&
    typeof record.salt === 'string' &&
    typeof record.hash === 'string' &&
    Number.isInteger(record.fails) &&
    Number.isFinite(record.until);
  return isComplete ? (record as PinRecord) : null;
}

function holdOf(record: PinRecord | null, now: number): PinHold | null {
  if (!record || record.fails >= PIN_BLOCK_AT) return { kind: 'blocked' };
  if (record.until <= now) return null;
  return { kind: 'wait', waitMs: Math.min(LONGEST_WAIT_MS, record.until - now) };
}

export const hasPin = async (storage: PinStorage): Promise<boolean> =>
  (await storage.read()) !== null;

export const savePin = (storage: PinStorage, pin: string): Promise<void> =>
  inTurn(async () => {
    if (pinProblem(pin)) throw new Error('this PIN is not accepted');
    const salt = crypto.randomBytes(SALT_BYTES);
    const hash = toHex(hashOf(pin, salt));
    await storage.write(JSON.stringify({ v: 1, salt: toHex(salt), hash, fails: 0, until: 0 }));
  });

/** Resolves to null when the PIN may be tried now. */
export const pinHold = (storage: PinStorage, now: number): Promise<PinHold | null> =>
  inTurn(async () => {
    const text = await storage.read();
    return text === null ? null : holdOf(parsePinRecord(text), now);
  });

export const checkPin = (storage: PinStorage, pin: string, now: number): Promise<PinCheckResult> =>
  inTurn(async () => {
    const text = await storage.read();
    if (text === null) return { kind: 'none' };
    const record = parsePinRecord(text);
    const rewrite = (fails: number, until: number) =>
      storage.write(JSON.stringify({ ...record, fails, until }));

    const hold = holdOf(record, now);
    if (!record || hold) {
      // The clock was set back, or somebody changed the record.
      const isTooFar = record && hold?.kind === 'wait' && record.until - now > LONGEST_WAIT_MS;
      if (isTooFar) await rewrite(record.fails, now + LONGEST_WAIT_MS);
      return hold ?? { kind: 'blocked' };
    }

    const fails = record.fails + 1;
    const waitMs = WAITS_MS[fails - PIN_FREE_TRIES] ?? 0;
    await rewrite(fails, waitMs && now + waitMs);
    if (equal(hashOf(pin, fromHex(record.salt)), fromHex(record.hash))) {
      await rewrite(0, 0);
      return { kind: 'ok' };
    }
    if (fails >= PIN_BLOCK_AT) return { kind: 'blocked' };
    return { kind: 'wrong', triesLeft: Math.max(0, PIN_FREE_TRIES - fails), waitMs };
  });
