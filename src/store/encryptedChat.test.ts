/** Accounts with several devices: real stores, and the key calls of the local server. */
import { afterEach, expect, test } from 'vitest';
import { apiDirectory } from '#/crypto/directory';
import { E2EE } from '#/crypto/E2EE';
import type { DeviceRef, KeyCalls } from '#/crypto/types';
import { createService, type Service } from '#server/handler';
import { openLocalStore } from './openLocalStore';

const services: Service[] = [];
// `splice` empties the list as it returns it, so no service is closed again after a later test.
afterEach(() => {
  for (const service of services.splice(0)) service.close();
});

function createServer() {
  const service = createService();
  services.push(service);
  return async (method: string, path: string, headers: Record<string, string>, body?: unknown) => {
    // The request goes straight to the handler, without a network, so the host only completes the
    // URL.
    const request = new Request(`https://local${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', ...headers },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    const response = await service.handle(request);
    const text = await response.text();
    // A failed call rejects with the status and body. An empty answer becomes undefined, since it
    // can't be parsed as JSON.
    if (!response.ok) throw new Error(`${response.status} ${text}`);
    return text ? JSON.parse(text) : undefined;
  };
}

/** A device that has signed in; each has a store of its own, which outlives its key manager. */
async function signIn(call: ReturnType<typeof createServer>, email: string, deviceId: string) {
  await call('POST', '/v1/auth/otp', {}, { email, locale: 'en' });
  const code = { email, code: '123456', device: deviceId };
  // Devices that sign in with the same email get the same user id, and differ only in their device
  // id.
  const { accessToken, user } = await call('POST', '/v1/auth/verify', {}, code);
  const headers = { Authorization: `Bearer ${accessToken}`, 'X-Device': deviceId };
  const calls: KeyCalls = {
    signal: new AbortController().signal,
    publishKeys: (keys) => call('PUT', '/v1/keys/device', headers, keys),
    deleteKeys: () => call('DELETE', '/v1/keys/device', headers),
    keyCount: async () => (await call('GET', '/v1/keys/count', headers)).oneTimePrekeys,
    userKeys: async (userId) => (await call('GET', `/v1/users/${userId}/keys`, headers)).devices,
  };
  const ref: DeviceRef = { userId: user.id, deviceId };
  const store = openLocalStore(`${user.id}-${deviceId}`);
  const directory = apiDirectory({ keySession: () => calls }, user.id);
  // By default, the key manager gets the `kv` object of the store itself. Passing another one
  // decides whether two managers know that they share keys.
  const start = (kv = store.kv) => new E2EE({ ...ref, kv, directory });
  const signOut = () => call('POST', '/v1/auth/logout', headers, {});
  const device = {
    ref,
    store,
    e2ee: start(),
    signOut,
    /** Acts like a new process, which shares no queues with this one. */
    restart: () => start({ ...store.kv }),
    // Opens the store by the same name again while the earlier manager may still be working,
    // unlike `restart`, which hides the connection by copying the object.
    enterAgain: () => start(openLocalStore(`${user.id}-${deviceId}`).kv),
  };
  // The keys are published before the device is returned, so others can seal for it at once.
  await device.e2ee.ensureRegistered();
  return device;
}

type Device = Awaited<ReturnType<typeof signIn>>;

async function send(from: Device, to: Device[], text: string, fresh: DeviceRef[] = []) {
  const devices = to.map(({ ref }) => ref);
  const copies = await from.e2ee.seal(text, [], devices, { fresh });
  // Every device has a copy of its own. Asking for one that is missing or has no body throws,
  // which fails the test.
  return (device: Device) =>
    copies.find((copy) => copy.deviceId === device.ref.deviceId && copy.body)!.body;
}

test('three devices of two people talk, whatever happens on the way', async () => {
  const server = createServer();
  const ani = await signIn(server, 'ani@example.org', 'd-ani');
  const phone = await signIn(server, 'budi@example.org', 'd-phone');
  const tablet = await signIn(server, 'budi@example.org', 'd-tablet');
  const budi = [phone, tablet];

  const sent = [];
  for (let i = 0; i < 5; i += 1) sent.push(await send(ani, budi, `${i}`));
  // The last message is opened first, so the keys of the four skipped ones must be kept for later.
  for (const device of budi) {
    // 3 is lost; 1 is tampered with on its way.
    expect(await device.e2ee.open(ani.ref, sent[4]!(device))).toBe('4');
    const { c, ...rest } = JSON.parse(sent[1]!(device));
    // Swapping the first character for `B` if it is `A`, and for `A` otherwise, guarantees a
    // change.
    const tampered = JSON.stringify({
      ...rest,
      c: `${c.startsWith('A') ? 'B' : 'A'}${c.slice(1)}`,
    });
    // The rejected copy must not use up the key of message 1, because the genuine one is opened
    // below.
    await expect(device.e2ee.open(ani.ref, tampered)).rejects.toMatchObject({
      code: 'undecryptable',
    });
    // The new manager has only what was stored, which shows that the skipped keys were saved too.
    const restarted = device.restart();
    for (const i of [1, 0, 2]) {
      expect(await restarted.open(ani.ref, sent[i]!(device))).toBe(`${i}`);
    }
    // The key of a message is gone once it has been opened, and the error tells a repeat from
    // damage.
    await expect(restarted.open(ani.ref, sent[0]!(device))).rejects.toMatchObject({ repeat: true });
  }

  const fromPhone = await send(phone, [ani, phone, tablet], 'from the phone');
  expect(await ani.e2ee.open(phone.ref, fromPhone(ani))).toBe('from the phone');
  expect(await tablet.e2ee.open(phone.ref, fromPhone(tablet))).toBe('from the phone');
  // Seen from Ani, there is one own device and two of Budi. Both sides must arrive at the same
  // safety number.
  const seen = await ani.e2ee.safety(phone.ref.userId);
  expect(seen).toMatchObject({ state: 'ok', ownDevices: 1, peerDevices: 2 });
  expect(await tablet.e2ee.safety(ani.ref.userId)).toMatchObject({
    number: (seen as { number: string }).number,
  });

  // The phone loses its store: new keys, which count only once they are accepted.
  await phone.store.wipe();
  await phone.e2ee.ensureRegistered();
  const anew = (await send(phone, [ani], 'new keys'))(ani);
  await expect(ani.e2ee.open(phone.ref, anew)).rejects.toMatchObject({ code: 'key_changed' });
  const check = await ani.e2ee.safety(phone.ref.userId);
  // Besides failing the test, the check narrows the type so that `changed` can be read.
  if (check.state !== 'changed') throw new Error(check.state);
  await ani.e2ee.acceptKeys(check.changed);
  // The same body was rejected before the keys were accepted; `again` has it tried once more
  // instead of being taken for a repeat.
  expect(await ani.e2ee.open(phone.ref, anew, { again: true })).toBe('new keys');

  await tablet.signOut();
  // Ani already has sessions with both devices, so sealing still works after the tablet has signed
  // out.
  const after = await send(ani, budi, 'still sealed for both');
  expect(await phone.e2ee.open(ani.ref, after(phone))).toBe('still sealed for both');
  // Asking for a fresh session with the tablet fails, although sealing for it in the existing one
  // has just succeeded.
  const fresh = { fresh: [tablet.ref] };
  await expect(ani.e2ee.seal('x', [], [tablet.ref], fresh)).rejects.toMatchObject({
    code: 'no_session',
    device: tablet.ref,
  });
});

test('keys of a page are written after its messages, and survive a crash in between', async () => {
  const server = createServer();
  const ani = await signIn(server, 'ani@example.org', 'd-ani');
  const budi = await signIn(server, 'budi@example.org', 'd-budi');
  const bodies = [];
  for (const text of ['1', '2', '3']) bodies.push((await send(ani, [budi], text))(budi));

  await budi.e2ee.begin();
  // With `defer`, the changed keys wait for `flush`, which this manager never reaches.
  for (const body of bodies) await budi.e2ee.open(ani.ref, body, { defer: true });
  // The app ends before the flush; the next one starts from the old keys.
  const next = budi.restart();
  await next.begin();
  // The same bodies must open again from the stored keys, also when all are requested at once.
  const texts = await Promise.all(bodies.map((body) => next.open(ani.ref, body, { defer: true })));
  await next.flush();
  expect(texts).toEqual(['1', '2', '3']);
  // The reply shows that the session is still usable after the replay and the flush.
  const reply = await next.seal('reply', [ani.ref.userId]);
  expect(await ani.e2ee.open(budi.ref, reply[0]!.body)).toBe('reply');
});

test('signing in again while old work is running uses no key twice', async () => {
  const server = createServer();
  const ani = await signIn(server, 'ani@example.org', 'd-ani');
  const budi = await signIn(server, 'budi@example.org', 'd-budi');
  // Opening a first message gives both sides a session before two managers use it at the same
  // time.
  await budi.e2ee.open(ani.ref, (await send(ani, [budi], 'hello'))(budi));
  // Both managers seal at once from the same stored keys. If they took the same key, Budi could
  // not open both messages.
  const sealed = await Promise.all(
    [ani.e2ee, ani.enterAgain()].map((e2ee, at) => e2ee.seal(`${at}`, [], [budi.ref])),
  );
  for (const [at, [copy]] of sealed.entries()) {
    expect(await budi.e2ee.open(ani.ref, copy!.body)).toBe(`${at}`);
  }

  // The running task writes the old keys into the wiped store, so no new keys may be generated as
  // well.
  const body = (await send(ani, [budi], 'late', [budi.ref]))(budi);
  await budi.e2ee.begin();
  // The keys changed by this message are still unwritten when the store is wiped.
  await budi.e2ee.open(ani.ref, body, { defer: true });
  await budi.store.wipe();
  const next = budi.enterAgain();
  const registered = next.ensureRegistered();
  // Registration may have to wait for the old work, so awaiting it alone here could hang. The 200
  // ms give it time to go wrong before the old keys are flushed.
  await Promise.race([registered, new Promise((resolve) => setTimeout(resolve, 200))]);
  await budi.e2ee.flush();
  await registered;
  // The new manager must end up with one consistent set of keys, whichever of the two wrote last.
  expect(await next.safety(ani.ref.userId)).toMatchObject({ state: 'ok' });
});
