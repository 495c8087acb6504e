/**
 * This device's own key pairs, stored as one record in the key-value table. They are generated
 * once, on first use, because a second identity would show every peer a changed key.
 */
import { createSerial } from '#/base/serial';
import { fromHex, toB64, toHex } from './bytes';
import type { KeyPair } from './primitives';
import type { KeyValues, PublishedKeys } from './types';
import {
  type DeviceIdentity,
  newIdentity,
  newOneTimePrekeys,
  newSignedPrekey,
  type OneTimePrekey,
  type SignedPrekey,
} from './x3dh';

const KEPT_SIGNED_PREKEYS = 2;
const OTP_BATCH = 50;
const MAX_PRIVATE_OTPS = 300;

const DEVICE = 'e2ee:device';

interface StoredPair {
  id: number;
  priv: string;
  pub: string;
}

/** Keys in hex. */
export interface DeviceKeys {
  identity: { dhPriv: string; dhPub: string; sigPriv: string; sigPub: string };
  /** Oldest first; the last one is current. */
  spks: (StoredPair & { sig: string; at: number })[];
  otps: StoredPair[];
  nextOtpId: number;
}

const pairOf = (stored: { priv: string; pub: string }): KeyPair => ({
  priv: fromHex(stored.priv),
  pub: fromHex(stored.pub),
});

const storedPair = (key: OneTimePrekey): StoredPair => ({
  id: key.id,
  priv: toHex(key.priv),
  pub: toHex(key.pub),
});

export const identityOf = ({ identity }: DeviceKeys): DeviceIdentity => ({
  dh: pairOf({ priv: identity.dhPriv, pub: identity.dhPub }),
  sig: pairOf({ priv: identity.sigPriv, pub: identity.sigPub }),
});

export const spkOf = (stored: DeviceKeys['spks'][number]): SignedPrekey => ({
  id: stored.id,
  ...pairOf(stored),
  sig: fromHex(stored.sig),
});

export const otpOf = (stored: StoredPair): OneTimePrekey => ({ id: stored.id, ...pairOf(stored) });

const storedSpk = (identity: DeviceIdentity, id: number, at: number) => {
  const key = newSignedPrekey(identity, id);
  return { ...storedPair(key), sig: toHex(key.sig), at };
};

function newDeviceKeys(at: number): DeviceKeys {
  const identity = newIdentity();
  return {
    identity: {
      dhPriv: toHex(identity.dh.priv),
      dhPub: toHex(identity.dh.pub),
      sigPriv: toHex(identity.sig.priv),
      sigPub: toHex(identity.sig.pub),
    },
    spks: [storedSpk(identity, 1, at)],
    otps: [],
    nextOtpId: 1,
  };
}

export const currentSpk = (keys: DeviceKeys) => keys.spks.at(-1)!;

export function withNewSpk(keys: DeviceKeys, at: number): DeviceKeys {
  const next = storedSpk(identityOf(keys), currentSpk(keys).id + 1, at);
  return { ...keys, spks: [...keys.spks, next].slice(-KEPT_SIGNED_PREKEYS) };
}

/** Adds a batch of one-time prekeys, dropping the oldest private keys when there are too many. */
export function withNewOtps(keys: DeviceKeys): DeviceKeys {
  const made = newOneTimePrekeys(keys.nextOtpId, OTP_BATCH).map(storedPair);
  return {
    ...keys,
    otps: [...keys.otps, ...made].slice(-MAX_PRIVATE_OTPS),
    nextOtpId: keys.nextOtpId + OTP_BATCH,
  };
}

/** The public keys, including the one-time prekeys from `firstOtpId` on. */
export function publishedKeys(keys: DeviceKeys, firstOtpId: number): PublishedKeys {
  const { id, pub, sig } = currentSpk(keys);
  const b64 = (hex: string) => toB64(fromHex(hex));
  return {
    identityDH: b64(keys.identity.dhPub),
    identitySig: b64(keys.identity.sigPub),
    signedPrekey: { id, pub: b64(pub), sig: b64(sig) },
    oneTimePrekeys: keys.otps
      .filter((key) => key.id >= firstOtpId)
      .map((key) => ({ id: key.id, pub: b64(key.pub) })),
  };
}

/** Shared by all key managers, so that two of them on one store can't generate two identities. */
const making = createSerial();

export type DeviceKeysReader = (through?: KeyValues) => Promise<DeviceKeys>;

/** Reads the record, generating it if it doesn't exist yet. */
export function createDeviceKeys(kv: KeyValues, now: () => number): DeviceKeysReader {
  const read = async (from: KeyValues): Promise<DeviceKeys | null> =>
    JSON.parse((await from.get(DEVICE)) ?? 'null');

  return async (through = kv) =>
    (await read(through)) ??
    making(async () => {
      const present = await read(kv);
      if (present) return present;
      const made = newDeviceKeys(now());
      await saveDeviceKeys(kv, made);
      return made;
    });
}

export const saveDeviceKeys = (kv: KeyValues, keys: DeviceKeys): Promise<void> =>
  kv.set(DEVICE, JSON.stringify(keys));

export const forgetDeviceKeys = (kv: KeyValues): Promise<void> => kv.del(DEVICE);
