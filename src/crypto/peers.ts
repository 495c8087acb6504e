/**
 * What this device remembers of every other device: the session in use, up to four earlier ones,
 * the identity key it trusts, and failures in a row. A key is trusted on first sight; only the
 * user's acceptance replaces it.
 */
import type { DeviceId, UserId } from '#/base/ids';
import { isSameList } from '#/base/lists';
import { toHex } from './bytes';
import { E2EEError } from './E2EEError';
import { Session, type SessionRecord } from './Session';
import type { Check, DeviceRef, KeyValues } from './types';

const MAX_PREVIOUS_SESSIONS = 4;

interface TrustRecord {
  userId: UserId;
  /** Hex. */
  ik: string;
}

const nameOf = ({ userId, deviceId }: DeviceRef) => `${userId}:${deviceId}`;
const sessionKey = (device: DeviceRef) => `e2ee:session:${nameOf(device)}`;
const previousKey = (device: DeviceRef) => `e2ee:previous:${nameOf(device)}`;
const trustKey = (device: DeviceRef) => `e2ee:trust:${nameOf(device)}`;
const failKey = (device: DeviceRef) => `e2ee:fails:${nameOf(device)}`;
const peersKey = (userId: UserId) => `e2ee:peers:${userId}`;
const ACCEPTED = 'e2ee:accepted';

export const sameDevice = (a: DeviceRef, b: DeviceRef) =>
  a.userId === b.userId && a.deviceId === b.deviceId;

const unchecked: Check = () => {};

/** Migrates records from older versions, whose storage keys contained only the device id. */
export async function adoptLegacy(keys: KeyValues, device: DeviceRef, check = unchecked) {
  const oldTrust = `e2ee:trust:${device.deviceId}`;
  const oldSession = `e2ee:session:${device.deviceId}`;
  const checked = async <T>(step: Promise<T>) => {
    const result = await step;
    check();
    return result;
  };
  const trusted = await checked(keys.get(oldTrust));
  if (!trusted || (JSON.parse(trusted) as TrustRecord).userId !== device.userId) return;
  const changes = new Map<string, string | null>();
  if (!(await checked(keys.get(trustKey(device))))) changes.set(trustKey(device), trusted);
  const session = await checked(keys.get(oldSession));
  if (session && !(await checked(keys.get(sessionKey(device))))) {
    changes.set(sessionKey(device), session);
  }
  await checked(keys.write(changes.set(oldSession, null).set(oldTrust, null)));
}

async function readAdopted(keys: KeyValues, name: string, device: DeviceRef, check?: Check) {
  const text = await keys.get(name);
  check?.();
  if (text) return text;
  await adoptLegacy(keys, device, check);
  const adopted = await keys.get(name);
  check?.();
  return adopted;
}

export async function loadSession(keys: KeyValues, device: DeviceRef): Promise<Session | null> {
  const text = await readAdopted(keys, sessionKey(device), device);
  return text ? Session.fromJSON(JSON.parse(text)) : null;
}

export const saveSession = (keys: KeyValues, device: DeviceRef, session: Session) =>
  keys.set(sessionKey(device), JSON.stringify(session));

/** Most recently retired first. */
export async function loadPrevious(keys: KeyValues, device: DeviceRef): Promise<Session[]> {
  const text = await keys.get(previousKey(device));
  return text ? (JSON.parse(text) as SessionRecord[]).map(Session.fromJSON) : [];
}

export const savePrevious = (keys: KeyValues, device: DeviceRef, sessions: Session[]) =>
  keys.set(previousKey(device), JSON.stringify(sessions.slice(0, MAX_PREVIOUS_SESSIONS)));

/** Keeps a replaced session, so that messages encrypted with it can still be decrypted. */
export const retire = async (keys: KeyValues, device: DeviceRef, session: Session) =>
  savePrevious(keys, device, [session, ...(await loadPrevious(keys, device))]);

export const dropSession = (keys: KeyValues, device: DeviceRef) => keys.del(sessionKey(device));

export const failures = async (keys: KeyValues, device: DeviceRef) =>
  Number((await keys.get(failKey(device))) ?? 0);

export const saveFailures = (keys: KeyValues, device: DeviceRef, count: number) =>
  keys.set(failKey(device), String(count));

export async function clearFailures(keys: KeyValues, device: DeviceRef) {
  if (await keys.get(failKey(device))) await keys.del(failKey(device));
}

export async function trustRecord(
  keys: KeyValues,
  device: DeviceRef,
  check?: Check,
): Promise<TrustRecord | null> {
  const text = await readAdopted(keys, trustKey(device), device, check);
  return text ? JSON.parse(text) : null;
}

const saveTrust = (keys: KeyValues, device: DeviceRef, identityDH: Uint8Array) => {
  const record: TrustRecord = { userId: device.userId, ik: toHex(identityDH) };
  return keys.set(trustKey(device), JSON.stringify(record));
};

/** Trust on first use: any key other than the trusted one is rejected. */
export async function trust(keys: KeyValues, device: DeviceRef, identityDH: Uint8Array) {
  const trusted = await trustRecord(keys, device);
  if (!trusted) return saveTrust(keys, device, identityDH);
  if (trusted.userId !== device.userId || trusted.ik !== toHex(identityDH)) {
    throw new E2EEError('key_changed', 'the identity key of this device changed', device);
  }
}

async function deviceIds(keys: KeyValues, userId: UserId): Promise<DeviceId[]> {
  return JSON.parse((await keys.get(peersKey(userId))) ?? '[]');
}

export async function remember(keys: KeyValues, { userId, deviceId }: DeviceRef) {
  const known = await deviceIds(keys, userId);
  if (known.includes(deviceId)) return;
  await keys.set(peersKey(userId), JSON.stringify([...known, deviceId]));
}

/** These are all devices of these users: the others have signed out. */
export async function rememberOnly(keys: KeyValues, userIds: UserId[], devices: DeviceRef[]) {
  const changes = new Map<string, string>();
  for (const userId of userIds) {
    const ids = devices
      .filter((device) => device.userId === userId)
      .map(({ deviceId }) => deviceId);
    if (!isSameList(ids, await deviceIds(keys, userId))) {
      changes.set(peersKey(userId), JSON.stringify(ids));
    }
  }
  if (changes.size > 0) await keys.write(changes);
}

export async function knownDevices(keys: KeyValues, userIds: UserId[]): Promise<DeviceRef[]> {
  const lists = await Promise.all(
    userIds.map(async (userId) =>
      (await deviceIds(keys, userId)).map((deviceId) => ({ userId, deviceId })),
    ),
  );
  return lists.flat();
}

/** A device whose changed key was accepted. */
export interface AcceptedDevice extends DeviceRef {
  /** That key, in hex. Older versions didn't note it. */
  ik?: string;
}

/** Whether the list has the device with the same key. */
export const hasAccepted = (devices: readonly AcceptedDevice[], device: AcceptedDevice) =>
  devices.some((other) => sameDevice(other, device) && other.ik === device.ik);

/**
 * The devices whose changed keys were accepted, and whose locked messages and their attachments have
 * not all been tried again since.
 */
export const acceptedDevices = async (keys: Pick<KeyValues, 'get'>): Promise<AcceptedDevice[]> =>
  JSON.parse((await keys.get(ACCEPTED)) ?? '[]');

/** A device stays listed if another key of it has been accepted meanwhile. */
export async function forgetAccepted(
  keys: Pick<KeyValues, 'get' | 'set'>,
  done: readonly AcceptedDevice[],
  check: Check,
) {
  const accepted = await acceptedDevices(keys);
  check();
  const left = accepted.filter((device) => !hasAccepted(done, device));
  await keys.set(ACCEPTED, JSON.stringify(left));
}

async function noteAccepted(keys: KeyValues, { userId, deviceId }: DeviceRef, ik: string) {
  const device = { userId, deviceId, ik };
  const others = (await acceptedDevices(keys)).filter((other) => !sameDevice(other, device));
  await keys.set(ACCEPTED, JSON.stringify([...others, device]));
}

/** Trusts this key whatever was trusted before; sessions under another one are dropped. */
export async function replaceTrust(keys: KeyValues, device: DeviceRef, identityDH: Uint8Array) {
  await noteAccepted(keys, device, toHex(identityDH));
  await remember(keys, device);
  const trusted = await trustRecord(keys, device);
  // The sessions of a key that is accepted once more may be needed for messages still locked.
  if (trusted?.ik === toHex(identityDH)) return;
  await saveTrust(keys, device, identityDH);
  for (const name of [sessionKey(device), previousKey(device), failKey(device)]) {
    if (await keys.get(name)) await keys.del(name);
  }
}
