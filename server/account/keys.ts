/**
 * The key directory: the public keys that each device has published. Each one-time prekey is handed
 * out only once. Signatures are checked by the clients, not here.
 */
import { type Body, list, record, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Account, Chat, Device, DeviceKeys, Prekey, State } from '../types';

const mostPrekeys = 1000;

export const keyRoutes = [
  route('PUT /v1/keys/device', publish),
  route('DELETE /v1/keys/device', ({ device }) => {
    if (device) device.keys = undefined;
    return undefined;
  }),
  route('GET /v1/keys/count', ({ device }) => ({
    oneTimePrekeys: device?.keys?.oneTimePrekeys.length ?? 0,
  })),
  route('GET /v1/users/:user/keys', ({ state, ids }) => {
    const account = state.accounts.get(ids.user ?? '');
    return account ? { devices: withKeys(account).map(handOut) } : refuse('not_found');
  }),
];

export type DeviceWithKeys = Device & { keys: DeviceKeys };

/** The devices that sealed messages go to. */
export const withKeys = (account: Account): DeviceWithKeys[] =>
  [...account.devices.values()].filter((device): device is DeviceWithKeys => !!device.keys);

/** Whether these people, members or about to be, can take part in an encrypted chat. */
export function checkKeys(state: State, chat: Chat, people: Account[]): void {
  const userIds = people.filter((one) => withKeys(one).length === 0).map((one) => one.id);
  if (userIds.length > 0) refuse('members_without_keys', { beside: { userIds } });
  const ids = new Set([...chat.members.keys(), ...people.map((one) => one.id)]);
  if (devicesOf(state, ids) > state.limits.encryptedGroupDevices) refuse('group_too_large');
}

function devicesOf(state: State, userIds: Iterable<string>): number {
  let devices = 0;
  for (const id of userIds) {
    const account = state.accounts.get(id);
    if (account) devices += withKeys(account).length;
  }
  return devices;
}

/** Limits the devices in an encrypted group, because each message is encrypted for all of them. */
function checkGroupRoom(state: State, me: Account): void {
  for (const chat of state.chats.values()) {
    if (!chat.e2ee || chat.kind !== 'group' || !chat.members.has(me.id)) continue;
    const devices = devicesOf(state, chat.members.keys());
    if (devices >= state.limits.encryptedGroupDevices) refuse('group_device_limit');
  }
}

/** Adds the new one-time prekeys. A changed identity discards the old ones. */
function publish({ state, me, device, body }: Call) {
  if (!device) return refuse('invalid_request', { message: 'X-Device is missing' });
  if (!device.keys) checkGroupRoom(state, me);
  const identityDH = text(body, 'identityDH', 200);
  const signed = record(body.signedPrekey, 'signedPrekey');
  const old = device.keys?.identityDH === identityDH ? device.keys : undefined;
  const seenPrekeys = old?.seenPrekeys ?? new Set();
  const sent = list(body, 'oneTimePrekeys', mostPrekeys).map((one) => {
    return prekey(record(one, 'oneTimePrekeys'));
  });
  const fresh = sent.filter((one) => !seenPrekeys.has(one.pub));
  device.keys = {
    identityDH,
    identitySig: text(body, 'identitySig', 200),
    signedPrekey: { ...prekey(signed), sig: text(signed, 'sig', 200) },
    oneTimePrekeys: [...(old?.oneTimePrekeys ?? []), ...fresh],
    seenPrekeys: new Set([...seenPrekeys, ...fresh.map((one) => one.pub)]),
  };
  return undefined;
}

function prekey(body: Body): Prekey {
  const { id } = body;
  if (typeof id !== 'number' && typeof id !== 'string') refuse('invalid_request');
  return { id: id as Prekey['id'], pub: text(body, 'pub', 200) };
}

function handOut({ id, keys }: DeviceWithKeys) {
  const { identityDH, identitySig, signedPrekey } = keys;
  const oneTimePrekey = keys.oneTimePrekeys.shift();
  return { deviceId: id, identityDH, identitySig, signedPrekey, oneTimePrekey };
}
