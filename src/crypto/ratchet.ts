/**
 * The double ratchet: a fresh key for every message between two devices, in whatever order the
 * messages arrive. A message that does not open leaves the state exactly as it was, and costs no
 * more than the derivation of its own key.
 */
import { concatBytes, equal, fromHex, readU32, toHex, u32be } from './bytes';
import { MESSAGE_LABEL, ROOT_LABEL } from './labels';
import { aeadOpen, aeadSeal, dh, dhGenerate, type KeyPair, kdf, mac } from './primitives';

/** The most messages that may be skipped in one step. */
export const MAX_SKIP = 1000;
export const MAX_STORED_SKIPPED = 2000;

const HEADER_BYTES = 40;
const MESSAGE_SALT = new Uint8Array(32);
const SEED_STEP = Uint8Array.of(1);
const CHAIN_STEP = Uint8Array.of(2);

export interface RatchetState {
  dhs: KeyPair;
  /** The peer's ratchet key; none before its first message. */
  dhr: Uint8Array | null;
  rk: Uint8Array;
  /** Chain keys for sending and receiving. */
  cks: Uint8Array | null;
  ckr: Uint8Array | null;
  /** Numbers of the next message, and the length of the previous sending chain. */
  ns: number;
  nr: number;
  pn: number;
  /**
   * Key seeds of messages that have not arrived yet, as hex: there may be thousands, and few are
   * used. The oldest come first and are evicted first.
   */
  skipped: Map<string, string>;
  ad: Uint8Array;
}

export interface SerializedRatchet {
  dhsPriv: string;
  dhsPub: string;
  dhr: string | null;
  rk: string;
  cks: string | null;
  ckr: string | null;
  ns: number;
  nr: number;
  pn: number;
  skipped: [string, string][];
  ad: string;
}

function kdfRK(rootKey: Uint8Array, secret: Uint8Array): [root: Uint8Array, chain: Uint8Array] {
  const keys = kdf(secret, rootKey, ROOT_LABEL, 64);
  return [keys.slice(0, 32), keys.slice(32)];
}

function messageKey(seed: Uint8Array): [key: Uint8Array, nonce: Uint8Array] {
  const keys = kdf(seed, MESSAGE_SALT, MESSAGE_LABEL, 44);
  return [keys.subarray(0, 32), keys.subarray(32)];
}

const skippedKey = (ratchetKey: Uint8Array, number: number) => `${toHex(ratchetKey)}:${number}`;

export function initInitiator(
  sk: Uint8Array,
  peerPrekey: Uint8Array,
  ad: Uint8Array,
): RatchetState {
  const dhs = dhGenerate();
  const [rk, cks] = kdfRK(sk, dh(dhs.priv, peerPrekey));
  return { dhs, dhr: peerPrekey, rk, cks, ckr: null, ns: 0, nr: 0, pn: 0, skipped: new Map(), ad };
}

/** The responder can send only after it has decrypted the first message. */
export function initResponder(sk: Uint8Array, prekey: KeyPair, ad: Uint8Array): RatchetState {
  const dhs = { priv: prekey.priv, pub: prekey.pub };
  return {
    dhs,
    dhr: null,
    rk: sk,
    cks: null,
    ckr: null,
    ns: 0,
    nr: 0,
    pn: 0,
    skipped: new Map(),
    ad,
  };
}

export function encrypt(
  state: RatchetState,
  plain: Uint8Array,
): { header: Uint8Array; ciphertext: Uint8Array } {
  if (!state.cks) {
    throw new Error('e2ee: cannot send before the first message from the other side arrived');
  }
  const header = concatBytes(state.dhs.pub, u32be(state.pn), u32be(state.ns));
  const [key, nonce] = messageKey(mac(state.cks, SEED_STEP));
  const ciphertext = aeadSeal(key, nonce, concatBytes(state.ad, header), plain);
  state.cks = mac(state.cks, CHAIN_STEP);
  state.ns += 1;
  return { header, ciphertext };
}

/** The chain key of every message from number `from` up to and including `to`. */
function chainKeys(first: Uint8Array, from: number, to: number): Uint8Array[] {
  if (to - from > MAX_SKIP) throw new Error('e2ee: too many skipped messages');
  const keys = [first];
  for (let number = from; number < to; number++) keys.push(mac(keys.at(-1)!, CHAIN_STEP));
  return keys;
}

/** Moves on to the last of these chain keys, and keeps the key seeds of the messages before it. */
function skip(state: RatchetState, keys: Uint8Array[]) {
  for (const key of keys.slice(0, -1)) {
    state.skipped.set(skippedKey(state.dhr!, state.nr), toHex(mac(key, SEED_STEP)));
    state.nr += 1;
  }
  state.ckr = keys.at(-1)!;
  for (const oldest of state.skipped.keys()) {
    if (state.skipped.size <= MAX_STORED_SKIPPED) break;
    state.skipped.delete(oldest);
  }
}

/** Follows the peer to its new ratchet key, which gives these root and receiving chain keys. */
function ratchetStep(
  state: RatchetState,
  peerKey: Uint8Array,
  [rootKey, chainKey]: ReturnType<typeof kdfRK>,
) {
  state.pn = state.ns;
  state.ns = 0;
  state.nr = 0;
  state.dhr = peerKey;
  state.ckr = chainKey;
  state.dhs = dhGenerate();
  [state.rk, state.cks] = kdfRK(rootKey, dh(state.dhs.priv, peerKey));
}

export function decrypt(
  state: RatchetState,
  header: Uint8Array,
  ciphertext: Uint8Array,
): Uint8Array {
  if (header.length !== HEADER_BYTES) throw new Error('e2ee: bad header');
  const ratchetKey = header.slice(0, 32);
  const previousCount = readU32(header, 32);
  const number = readU32(header, 36);
  const associated = concatBytes(state.ad, header);
  const open = (seed: Uint8Array) => aeadOpen(...messageKey(seed), associated, ciphertext);

  const late = skippedKey(ratchetKey, number);
  const seed = state.skipped.get(late);
  if (seed) {
    const plain = open(fromHex(seed));
    state.skipped.delete(late);
    return plain;
  }

  const { dhr, ckr, nr } = state;
  const isNewChain = !dhr || !equal(ratchetKey, dhr);
  if (isNewChain && ckr && previousCount - nr > MAX_SKIP) {
    throw new Error('e2ee: too many skipped messages');
  }
  const step = isNewChain ? kdfRK(state.rk, dh(state.dhs.priv, ratchetKey)) : undefined;
  const chainKey = step ? step[1] : ckr;
  if (!chainKey) throw new Error('e2ee: no receiving chain');
  const keys = chainKeys(chainKey, step ? 0 : nr, number);
  const plain = open(mac(keys.at(-1)!, SEED_STEP));

  // Only a message that has opened may cost the keys of all those it skips.
  const next = { ...state, skipped: new Map(state.skipped) };
  if (step) {
    if (ckr) skip(next, chainKeys(ckr, nr, previousCount));
    ratchetStep(next, ratchetKey, step);
  }
  skip(next, keys);
  next.ckr = mac(keys.at(-1)!, CHAIN_STEP);
  next.nr += 1;
  Object.assign(state, next);
  return plain;
}

export const isCurrentChain = ({ dhr }: RatchetState, header: Uint8Array): boolean =>
  dhr !== null && equal(header.subarray(0, 32), dhr);

/** The header names a message of the current receiving chain whose key was used up. */
export function alreadyReceived(state: RatchetState, header: Uint8Array): boolean {
  if (header.length !== HEADER_BYTES || !isCurrentChain(state, header)) return false;
  const number = readU32(header, 36);
  return number < state.nr && !state.skipped.has(skippedKey(state.dhr!, number));
}

const hexOrNull = (bytes: Uint8Array | null) => bytes && toHex(bytes);
const bytesOrNull = (text: string | null) => (text ? fromHex(text) : null);

export const serializeRatchet = (state: RatchetState): SerializedRatchet => ({
  dhsPriv: toHex(state.dhs.priv),
  dhsPub: toHex(state.dhs.pub),
  dhr: hexOrNull(state.dhr),
  rk: toHex(state.rk),
  cks: hexOrNull(state.cks),
  ckr: hexOrNull(state.ckr),
  ns: state.ns,
  nr: state.nr,
  pn: state.pn,
  skipped: [...state.skipped],
  ad: toHex(state.ad),
});

export const deserializeRatchet = (stored: SerializedRatchet): RatchetState => ({
  dhs: { priv: fromHex(stored.dhsPriv), pub: fromHex(stored.dhsPub) },
  dhr: bytesOrNull(stored.dhr),
  rk: fromHex(stored.rk),
  cks: bytesOrNull(stored.cks),
  ckr: bytesOrNull(stored.ckr),
  ns: stored.ns,
  nr: stored.nr,
  pn: stored.pn,
  skipped: new Map(stored.skipped),
  ad: fromHex(stored.ad),
});
