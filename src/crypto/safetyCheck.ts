/**
 * Compares the keys that the directory lists for two accounts with those this device trusts.
 * It never writes; `acceptKeys` of the key manager is the user's answer to a change.
 */
import type { UserId } from '#/base/ids';
import { equal, publicKeyFromB64 } from './bytes';
import { sameDevice } from './peers';
import { accountSafetyNumber, type SafetyAccount } from './safetyNumber';
import type { ChangedKey, Check, DeviceBundle, DeviceRef, SafetyCheck } from './types';

interface SafetyContext {
  own: DeviceRef;
  identity: { dh: Uint8Array; sig: Uint8Array };
  /** Throws once the check is no longer wanted. */
  active: Check;
  bundles(userId: UserId): Promise<DeviceBundle[]>;
  /**
   * Null means that no key is on record for the device, which counts as nothing to compare, not as
   * a change.
   */
  trustedKey(device: DeviceRef): Promise<{ userId: UserId; identityDH: Uint8Array } | null>;
}

const keysOf = (bundle: DeviceBundle) => ({
  identityDH: publicKeyFromB64(bundle.identityDH),
  identitySig: publicKeyFromB64(bundle.identitySig),
});

const accountOf = (userId: UserId, bundles: DeviceBundle[]): SafetyAccount => ({
  userId,
  devices: bundles.map(keysOf),
});

export async function checkSafety(context: SafetyContext, userId: UserId): Promise<SafetyCheck> {
  // `active` and `trustedKey` are called detached from the context, so an implementation must not
  // rely on `this`.
  const { own, identity, active, trustedKey } = context;
  // Checks after the wait, so a cancelled check throws instead of going on with the bundles.
  const bundlesOf = async (id: string) => {
    const bundles = await context.bundles(id);
    active();
    return bundles;
  };

  const ownBundles = await bundlesOf(own.userId);
  const listed = ownBundles.find(({ deviceId }) => deviceId === own.deviceId);
  const keys = listed && keysOf(listed);
  // The number is computed from listed keys, so it means something only if the directory lists
  // this device with exactly the keys it holds.
  if (!keys || !equal(keys.identityDH, identity.dh) || !equal(keys.identitySig, identity.sig)) {
    return { state: 'unavailable' };
  }
  const peerBundles = await bundlesOf(userId);
  if (peerBundles.length === 0) return { state: 'unavailable' };

  const refs = (id: string, bundles: DeviceBundle[]): ChangedKey[] =>
    bundles.map(({ deviceId, identityDH }) => ({ userId: id, deviceId, identityDH }));
  // This device is left out because its keys were compared above; the user's other devices are
  // checked like the peer's.
  const others = [...refs(own.userId, ownBundles), ...refs(userId, peerBundles)].filter(
    (device) => !sameDevice(device, own),
  );
  const changed: ChangedKey[] = [];
  for (const device of others) {
    const trusted = await trustedKey(device);
    active();
    if (!trusted) continue;
    // The same key recorded under another user id also counts as changed.
    const isSame =
      trusted.userId === device.userId &&
      equal(trusted.identityDH, publicKeyFromB64(device.identityDH));
    if (!isSame) changed.push(device);
  }

  // Covers every listed device, including changed ones and those without a trusted key, so a
  // 'changed' result carries the number of the new keys.
  const result = {
    number: accountSafetyNumber(accountOf(own.userId, ownBundles), accountOf(userId, peerBundles)),
    ownDevices: ownBundles.length,
    peerDevices: peerBundles.length,
  };
  return changed.length > 0 ? { state: 'changed', ...result, changed } : { state: 'ok', ...result };
}
