/*
 * Runs encrypted messaging from end to end, with a service of its own for each test. Clients sign
 * in, publish device keys and then call routes: `get` rejects when the service refuses, while
 * `ask` hands back the status and body, so that a refusal can be examined. The first test is one
 * long story about a single direct chat, and its steps depend on the devices registered or removed
 * before them.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { messageId, signIn, type TestClient } from '../testClient';

const publish = (client: TestClient) =>
  client.get('PUT /v1/keys/device', {
    identityDH: client.device,
    identitySig: 'sig',
    signedPrekey: { id: 1, pub: 'spk', sig: 's' },
    oneTimePrekeys: [],
  });

/**
 * The body names the device, so the assertions on `last` can tell whose copy was delivered.
 */
const copyFor = ({ id, device }: TestClient) => ({ userId: id, device, body: `for ${device}` });

test('a sealed message carries one copy for every device, and each device gets its own', async () => {
  const service = createService();
  const phone = '+628117777777';
  const ani = await signIn(service, { name: 'Ani', device: 'dAni' });
  const budi = await signIn(service, { name: 'Budi', phone, device: 'dBudi' });
  const { id } = await ani.get('POST /v1/conversations', { kind: 'direct', memberIds: [budi.id] });
  const chat = `/v1/conversations/${id}`;
  // A new id for each attempt keeps one send from passing as a repeat of another.
  const send = (ciphers: unknown[], more = {}) =>
    ani.ask(`POST ${chat}/messages`, { id: messageId(), ciphers, ...more });

  await publish(ani);
  const early = await ani.ask(`PUT ${chat}/e2ee`, { on: true });
  expect(early.body).toMatchObject({
    error: { code: 'members_without_keys' },
    userIds: [budi.id],
  });
  await publish(budi);
  await ani.get(`PUT ${chat}/e2ee`, { on: true });
  const plain = await ani.ask(`POST ${chat}/messages`, { id: messageId(), body: 'plain' });
  expect([plain.status, plain.body.error.code]).toEqual([409, 'e2ee_required']);

  const first = await send([]);
  const budisDevice = { userId: budi.id, deviceId: 'dBudi' };
  expect([first.status, first.body.devices]).toEqual([409, [budisDevice]]);
  expect((await send([copyFor(budi)])).status).toBe(200);

  const tablet = await signIn(service, { phone, device: 'dTablet' });
  await publish(tablet);
  const stale = await send([copyFor(budi)]);
  const both = [budisDevice, { userId: budi.id, deviceId: 'dTablet' }];
  expect(stale.body).toMatchObject({ error: { code: 'devices_changed' }, devices: both });
  // Two entries match the count of two devices, but both have the same key, so dTablet is still
  // without a copy.
  expect((await send([copyFor(budi), copyFor(budi)])).status).toBe(409);
  // The sending device takes no copy, so this list has three entries where two are wanted.
  expect((await send([copyFor(budi), copyFor(tablet), copyFor(ani)])).status).toBe(409);
  const sent = await send([copyFor(tablet), copyFor(budi)], { silent: true });
  expect(sent.body).toMatchObject({ body: '', enc: true, fromDevice: 'dAni', silent: true });

  const last = async (who: TestClient) => (await who.get(`GET ${chat}`)).conversation;
  expect((await last(budi)).last.body).toBe('for dBudi');
  expect((await last(tablet)).last.body).toBe('for dTablet');
  // The silent one doesn't count.
  expect((await last(budi)).unread).toBe(1);

  await budi.get('POST /v1/auth/logout', {});
  await tablet.get('DELETE /v1/keys/device');
  // With Ani's device left out, an empty list would be an exact match here. The refusal comes from
  // Budi having no device with keys.
  const nobody = await send([]);
  expect(nobody.body).toMatchObject({
    error: { code: 'members_without_keys' },
    userIds: [budi.id],
  });
});

test('an encrypted group that is full takes no further device of its members', async () => {
  const service = createService({ limits: { encryptedGroupDevices: 1 } });
  const phone = '+628118888888';
  const ani = await signIn(service, { name: 'Ani', phone, device: 'dAni' });
  await publish(ani);
  const group = { kind: 'group', memberIds: [], title: 'Arisan' };
  const { id } = await ani.get('POST /v1/conversations', group);
  await ani.get(`PUT /v1/conversations/${id}/e2ee`, { on: true });
  // Publishing again from dAni passes, although the limit of one is already reached.
  await publish(ani);
  const tablet = await signIn(service, { phone, device: 'dTablet' });
  await expect(publish(tablet)).rejects.toThrow('group_device_limit');
});
