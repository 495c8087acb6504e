/*
 * Runs the key manager against an in-memory table and key directory, so that real sealing and
 * opening take place between simulated devices. A test creates devices on the shared `server`,
 * registers them, passes sealed bodies from one to the other, and then inspects the stored records
 * and the logged requests. The server and the fake clock are renewed before each test, and devices
 * must be created after that. Another manager started on the same table plays the restarted app,
 * while an emptied table plays a device that lost its keys.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { deferred } from '#test/deferred';
import { E2EE } from './E2EE';
import { acceptedDevices, forgetAccepted } from './peers';
import type {
  DeviceBundle,
  DeviceRef,
  KeyChanges,
  KeyDirectory,
  KeyValues,
  PublishedKeys,
} from './types';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** A table whose writes can be made to fail, as when the process ends. */
function createTable() {
  let entries = new Map<string, string>();
  let writesLeft = Number.POSITIVE_INFINITY;
  // All or nothing: the limit is checked before anything changes, and the finished map replaces
  // the old one in one step. A simulated end of the process therefore can't leave half of a batch
  // behind.
  const write = async (changes: KeyChanges) => {
    if (writesLeft <= 0) throw new Error('the process ended');
    // Infinity minus one is still Infinity, so the table accepts writes without limit until
    // `endAfter` sets a number.
    writesLeft -= 1;
    const next = new Map(entries);
    for (const [name, value] of changes) value === null ? next.delete(name) : next.set(name, value);
    entries = next;
  };
  // `set` and `del` go through `write`, so they use up the same allowance and fail in the same
  // way. Reads keep working.
  const kv: KeyValues = {
    get: async (name) => entries.get(name) ?? null,
    set: (name, value) => write(new Map([[name, value]])),
    del: (name) => write(new Map([[name, null]])),
    write,
  };
  return {
    kv,
    // An absent record reads as null, which is what the `toBeNull` checks rely on.
    json: (name: string) => JSON.parse(entries.get(name) ?? 'null'),
    // A copy, because `empty` clears the map in place and would change an earlier snapshot.
    all: () => new Map(entries),
    empty: () => entries.clear(),
    // The number of writes that still succeed: after `endAfter(1)` the next one passes and the one
    // after it throws. Infinity lifts the limit again.
    endAfter(writes: number) {
      writesLeft = writes;
    },
  };
}

function createServer() {
  const published = new Map<string, PublishedKeys>();
  const nameOf = ({ userId, deviceId }: DeviceRef) => `${userId}/${deviceId}`;
  return {
    published,
    requests: [] as string[],
    directoryFor(device: DeviceRef): KeyDirectory {
      const name = nameOf(device);
      // Looks up `requests` at the time of the call, so a test may replace the array to start a
      // new log. `directoryFor` must be called on the server object for `this` to be right.
      const log = (request: string) => this.requests.push(request);
      // `count` is the one operation that isn't logged, so a registration that finds nothing to do
      // leaves no trace in `requests`. The signal is not aborted by anything here.
      return {
        signal: new AbortController().signal,
        async publish(keys) {
          log('publish');
          const old = published.get(name);
          // Under the same identity key, new prekeys join the unclaimed ones: 19 left and 50 sent
          // make 69. Under another identity key the old stock is dropped, since its private halves
          // belong to a device state that is gone.
          const stock = old?.identityDH === keys.identityDH ? old.oneTimePrekeys : [];
          const oneTimePrekeys = [...stock, ...keys.oneTimePrekeys];
          published.set(name, { ...keys, oneTimePrekeys });
        },
        count: async () => published.get(name)?.oneTimePrekeys.length ?? 0,
        async reset() {
          log('reset');
          published.delete(name);
        },
        async bundles(userId) {
          log(`bundles ${userId}`);
          // Each fetch uses up one one-time prekey per device, as `shift` takes it out of the
          // stored array. A device with none left is still returned, with `oneTimePrekey`
          // undefined. The rest pattern keeps the stock itself out of the bundle.
          return [...published].flatMap(([key, { oneTimePrekeys, ...keys }]): DeviceBundle[] => {
            // The slash keeps one user id from matching a longer one that starts with the same
            // letters.
            if (!key.startsWith(`${userId}/`)) return [];
            const deviceId = key.slice(userId.length + 1);
            return [{ deviceId, ...keys, oneTimePrekey: oneTimePrekeys.shift() }];
          });
        },
      };
    },
  };
}

let server: ReturnType<typeof createServer>;

/**
 * `start` builds another manager over the same table and directory, as a restarted app would.
 * `e2ee` is the first of them.
 */
function createDevice(userId: string, deviceId: string) {
  const ref = { userId, deviceId };
  const table = createTable();
  const directory = server.directoryFor(ref);
  const start = () => new E2EE({ ...ref, kv: table.kv, directory });
  return { ref, table, directory, start, e2ee: start() };
}

type Device = ReturnType<typeof createDevice>;

/**
 * Both must be registered before either can seal, because a first copy needs the other's bundle
 * from the directory.
 */
async function createPair() {
  const [ani, budi] = [createDevice('ani', 'a1'), createDevice('budi', 'b1')];
  await Promise.all([ani.e2ee.ensureRegistered(), budi.e2ee.ensureRegistered()]);
  return { ani, budi };
}

/**
 * Seals for a single device and returns the body of that one copy. A device listed in `fresh` gets
 * a new session even if one exists.
 */
const seal = async (from: Device, to: Device, text: string, fresh: DeviceRef[] = []) =>
  (await from.e2ee.seal(text, [], [to.ref], { fresh }))[0]!.body;

beforeEach(() => {
  // A fixed start and a clock that moves on request let the tests check time limits to the
  // millisecond.
  vi.useFakeTimers({ now: Date.parse('2025-03-01T00:00:00Z') });
  server = createServer();
});
afterEach(() => vi.useRealTimers());

test('registration: publishes once, refills below 20, rotates after 7 days', async () => {
  const { e2ee, table, ref } = createDevice('ani', 'a1');
  const inDirectory = () => server.published.get('ani/a1')!;
  await e2ee.ensureRegistered();
  expect(inDirectory().signedPrekey.id).toBe(1);
  expect(inDirectory().oneTimePrekeys.map(({ id }) => id)).toEqual(
    Array.from({ length: 50 }, (_, index) => index + 1),
  );
  // Exactly 7 days is still within the limit: no record changes and nothing is published. The
  // single millisecond added below tips it over.
  const before = table.all();
  await vi.advanceTimersByTimeAsync(7 * DAY);
  await e2ee.ensureRegistered();
  expect(table.all()).toEqual(before);
  expect(server.requests).toEqual(['publish']);

  await vi.advanceTimersByTimeAsync(1);
  await e2ee.ensureRegistered();
  // Rotation alone sends no one-time prekeys: 50 are in stock, so the length stays at 50.
  expect(inDirectory()).toMatchObject({ signedPrekey: { id: 2 }, oneTimePrekeys: { length: 50 } });
  // Leaves 19, one below the threshold, so the next call adds 50 and the directory holds 69.
  inDirectory().oneTimePrekeys.splice(19);
  await e2ee.ensureRegistered();
  expect(inDirectory().oneTimePrekeys).toHaveLength(69);
  // The device keeps 100 records, including those of the 31 prekeys just taken from the directory,
  // because messages that use them may still arrive.
  expect(table.json('e2ee:device').otps).toHaveLength(100);

  // With its table empty the device makes a new identity and numbers from 1 again. The directory
  // drops the 69 old prekeys, which leaves 50.
  table.empty();
  await new E2EE({ ...ref, kv: table.kv, directory: server.directoryFor(ref) }).ensureRegistered();
  expect(inDirectory()).toMatchObject({ signedPrekey: { id: 1 }, oneTimePrekeys: { length: 50 } });
});

test('a failed publish is retried without evicting prekeys in use', async () => {
  const { e2ee, table, directory } = createDevice('ani', 'a1');
  await e2ee.ensureRegistered();
  const publish = vi.spyOn(directory, 'publish');
  // Refuses the next publish only. After that the spy calls the real one again.
  const refuse = () => publish.mockRejectedValueOnce(new ApiError(500, 'error', 'down'));

  await vi.advanceTimersByTimeAsync(8 * DAY);
  refuse();
  await expect(e2ee.ensureRegistered()).rejects.toThrow('down');
  await e2ee.ensureRegistered();
  // The retry sends id 2 and not 3, so the refused attempt didn't cost another rotation.
  expect(publish.mock.lastCall![0]).toMatchObject({ signedPrekey: { id: 2 }, oneTimePrekeys: [] });

  server.published.get('ani/a1')!.oneTimePrekeys.splice(5);
  // Five prekeys are left, so each attempt wants to refill. If every refusal made a new batch, ten
  // of them would push out records still needed; the ids have to stay at 1 to 100.
  for (let i = 0; i < 10; i += 1) {
    refuse();
    await expect(e2ee.ensureRegistered()).rejects.toThrow('down');
  }
  await e2ee.ensureRegistered();
  expect(table.json('e2ee:device').otps.map(({ id }: { id: number }) => id)).toEqual(
    Array.from({ length: 100 }, (_, index) => index + 1),
  );
  expect(server.published.get('ani/a1')!.oneTimePrekeys).toHaveLength(55);
  await e2ee.ensureRegistered();
  // The spy came after the first registration, so it counts one refusal and its retry, ten
  // refusals, and the publish that succeeded: 2 + 10 + 1. The last call finds 55 in stock and
  // publishes nothing.
  expect(publish).toHaveBeenCalledTimes(13);
});

test('prekeys are not sent twice when the response to their publish was lost', async () => {
  const { e2ee, directory } = createDevice('ani', 'a1');
  await e2ee.ensureRegistered();
  const stock = server.published.get('ani/a1')!.oneTimePrekeys;
  stock.splice(0, 45);
  // Taken before the spy is set, or the mock below would call itself.
  const { publish } = directory;
  vi.spyOn(directory, 'publish').mockImplementationOnce(async (keys) => {
    await publish(keys);
    throw new NetworkError();
  });
  await expect(e2ee.ensureRegistered()).rejects.toThrow(NetworkError);
  await e2ee.ensureRegistered();
  // Stock is 46 to 50 and 51 to 100, so removing 50 leaves 96 to 100 and forces a refill. Had the
  // manager still held 51 to 100 as unsent, those five would now appear twice.
  server.published.get('ani/a1')!.oneTimePrekeys.splice(0, 50);
  await e2ee.ensureRegistered();
  const ids = server.published.get('ani/a1')!.oneTimePrekeys.map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

test('the directory is not contacted until its Retry-After has passed', async () => {
  const { e2ee, directory } = createDevice('ani', 'a1');
  // Only the first count fails, so the refusal at 29 seconds comes from the manager itself. It has
  // its own code and gives the one second that remains of the 30.
  vi.spyOn(directory, 'count').mockRejectedValueOnce(new ApiError(429, 'slow', 'slow', 30));
  await expect(e2ee.ensureRegistered()).rejects.toMatchObject({ code: 'slow' });
  await vi.advanceTimersByTimeAsync(29_000);
  await expect(e2ee.ensureRegistered()).rejects.toMatchObject({
    code: 'rate_limited',
    retryAfter: 1,
  });
  await vi.advanceTimersByTimeAsync(1000);
  await e2ee.ensureRegistered();
});

test('copies open once, in any order, also by a restarted app', async () => {
  const { ani, budi } = await createPair();
  const bodies = [];
  // The empty text is included because it is a valid message and must not be taken for a failure.
  for (const text of ['0', '1', '2', 'lost', '']) bodies.push(await seal(ani, budi, text));
  expect(await budi.e2ee.open(ani.ref, bodies[2]!)).toBe('2');
  // The restarted manager can open '0' after '2' only if the key that was skipped over had been
  // saved to the table.
  expect(await budi.start().open(ani.ref, bodies[0]!)).toBe('0');
  expect(await budi.e2ee.open(ani.ref, bodies[4]!)).toBe('');
  // A repeat must leave the table as it was, and so must not count as a failure of the session.
  const stored = budi.table.all();
  await expect(budi.e2ee.open(ani.ref, bodies[2]!)).rejects.toMatchObject({
    code: 'undecryptable',
    device: ani.ref,
    repeat: true,
  });
  expect(budi.table.all()).toEqual(stored);
  expect(await budi.e2ee.open(ani.ref, bodies[1]!)).toBe('1');

  expect(await ani.start().open(budi.ref, await seal(budi, ani, 'reply'))).toBe('reply');
  // Ani has opened a reply by now, so the session is known to both sides and the copy no longer
  // carries `pre`.
  const followUp = await seal(ani, budi, 'no start block');
  expect(JSON.parse(followUp).pre).toBeUndefined();
  expect(await budi.e2ee.open(ani.ref, followUp)).toBe('no start block');
  await expect(budi.e2ee.open(ani.ref, followUp)).rejects.toMatchObject({ repeat: true });
  await expect(budi.e2ee.open(ani.ref, 'plain')).rejects.toMatchObject({ code: 'bad_message' });
});

test('three failures in a row retire a session, which still opens what it sealed', async () => {
  const { ani, budi } = await createPair();
  // One message in each direction first, so that the copies below carry no start block from which
  // a session could be built anew.
  await budi.e2ee.open(ani.ref, await seal(ani, budi, 'hello'));
  await ani.e2ee.open(budi.ref, await seal(budi, ani, 'hello'));
  const good = await seal(ani, budi, 'good');
  const sealed = JSON.parse(await seal(ani, budi, 'bad'));
  // Overwrites the first four characters of the ciphertext and keeps its length, so the body still
  // parses and fails at decryption.
  const bad = JSON.stringify({ ...sealed, c: `AAAA${sealed.c.slice(4)}` });
  const undecryptable = { code: 'undecryptable', repeat: undefined };

  // A failure with `again` is not counted, so trying a kept message once more can't retire a
  // session.
  await expect(budi.e2ee.open(ani.ref, bad, { again: true })).rejects.toMatchObject(undecryptable);
  expect(budi.table.json('e2ee:fails:ani:a1')).toBeNull();
  // The third failure retires the session and removes the counter, hence null and not 3.
  for (const count of [1, 2, null]) {
    await expect(budi.e2ee.open(ani.ref, bad)).rejects.toMatchObject(undecryptable);
    expect(budi.table.json('e2ee:fails:ani:a1')).toBe(count);
  }
  await expect(budi.e2ee.open(ani.ref, bad)).rejects.toMatchObject({ code: 'no_session' });
  // The copy sealed before the damage still opens, and by doing so puts a session record back in
  // place.
  expect(await budi.e2ee.open(ani.ref, good)).toBe('good');
  expect(budi.table.json('e2ee:session:ani:a1')).not.toBeNull();
});

test('both sides may start at once, and a fresh session replaces one', async () => {
  const { ani, budi } = await createPair();
  // Neither side has opened anything yet, so each starts a session of its own. The turns below
  // check that the two keep understanding each other afterwards.
  const [toBudi, toAni] = await Promise.all([seal(ani, budi, 'a'), seal(budi, ani, 'b')]);
  expect(await budi.e2ee.open(ani.ref, toBudi)).toBe('a');
  expect(await ani.e2ee.open(budi.ref, toAni)).toBe('b');
  for (let turn = 0; turn < 3; turn += 1) {
    expect(await ani.e2ee.open(budi.ref, await seal(budi, ani, `b${turn}`))).toBe(`b${turn}`);
    expect(await budi.e2ee.open(ani.ref, await seal(ani, budi, `a${turn}`))).toBe(`a${turn}`);
  }
  const before = await seal(ani, budi, 'before');
  const fresh = await seal(ani, budi, 'fresh', [budi.ref]);
  expect(JSON.parse(fresh).pre).toBeDefined();
  expect(await budi.e2ee.open(ani.ref, fresh)).toBe('fresh');
  // Replacing a session must not lose copies that were sealed in the old one and arrive late.
  expect(await budi.e2ee.open(ani.ref, before)).toBe('before');
});

test('a batch writes its keys on flush only, and holds back everything else', async () => {
  const { ani, budi } = await createPair();
  const [one, two] = [await seal(ani, budi, '1'), await seal(ani, budi, '2')];
  const before = budi.table.all();
  const openBoth = async () => {
    await budi.e2ee.begin();
    expect(await budi.e2ee.open(ani.ref, one, { defer: true })).toBe('1');
    expect(await budi.e2ee.open(ani.ref, two, { defer: true })).toBe('2');
    expect(budi.table.all()).toEqual(before);
  };
  await openBoth();
  // Nothing was written, so after the discard the same two copies can be opened again without
  // counting as repeats.
  await budi.e2ee.discard();
  expect(budi.table.all()).toEqual(before);

  await openBoth();
  let isSealed = false;
  // Sealing has to wait for the open batch. The flag is set in `finally`, so a seal that failed
  // early would be noticed as well.
  const reply = seal(budi, ani, 'reply').finally(() => {
    isSealed = true;
  });
  await vi.advanceTimersByTimeAsync(1000);
  expect(isSealed).toBe(false);
  await budi.e2ee.flush();
  expect(await ani.e2ee.open(budi.ref, await reply)).toBe('reply');
  await expect(budi.e2ee.open(ani.ref, one)).rejects.toMatchObject({ repeat: true });
});

test('opening many messages lets the screen draw after every 50 ms', async () => {
  const { ani, budi } = await createPair();
  const [one, two] = [await seal(ani, budi, '1'), await seal(ani, budi, '2')];
  await budi.e2ee.begin();
  const order: string[] = [];
  const open = (body: string) =>
    budi.e2ee.open(ani.ref, body, { defer: true }).then((text) => order.push(text));
  // Stands in for drawing: it can run only when opening gives way to timers.
  setTimeout(() => order.push('screen'), 0);
  // Moves the clock without firing timers. At 49 ms the first copy opens without a pause; one more
  // millisecond makes the second give way, so 'screen' lands between them.
  vi.setSystemTime(Date.now() + 49);
  await open(one);
  vi.setSystemTime(Date.now() + 1);
  const second = open(two);
  await vi.advanceTimersByTimeAsync(1);
  await second;
  await budi.e2ee.flush();
  expect(order).toEqual(['1', 'screen', '2']);
});

test('a second batch waits for the first, and is written or dropped by itself', async () => {
  const { ani, budi } = await createPair();
  const [one, two] = [await seal(ani, budi, '1'), await seal(ani, budi, '2')];
  await budi.e2ee.begin();
  let hasBegun = false;
  const second = budi.e2ee.begin().then(() => {
    hasBegun = true;
  });
  await budi.e2ee.open(ani.ref, one, { defer: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(hasBegun).toBe(false);
  await budi.e2ee.flush();
  await second;
  await budi.e2ee.open(ani.ref, two, { defer: true });
  await budi.e2ee.discard();
  // The first batch was flushed, so its copy is now a repeat. The second was discarded, so its
  // copy opens as if for the first time.
  await expect(budi.e2ee.open(ani.ref, one)).rejects.toMatchObject({ repeat: true });
  expect(await budi.e2ee.open(ani.ref, two)).toBe('2');
});

test('a decryption requested just before the flush belongs to that batch', async () => {
  const { ani, budi } = await createPair();
  // Not awaited on purpose: the flush is requested while the opening is still under way, and the
  // stored session shows that it was included.
  const opened = budi.e2ee.open(ani.ref, await seal(ani, budi, 'x'), { defer: true });
  await budi.e2ee.flush();
  expect(await opened).toBe('x');
  expect(budi.table.json('e2ee:session:ani:a1')).not.toBeNull();
});

test('a process that ends at any write of opening or sealing loses nothing', async () => {
  const { ani, budi } = await createPair();
  // Allows 0, 1 and 2 writes before the end, to stop the work at different points. The `fresh`
  // entry makes each round start a session anew.
  for (let writes = 0; writes < 3; writes += 1) {
    const body = await seal(ani, budi, `${writes}`, [budi.ref]);
    budi.table.endAfter(writes);
    const opened = await budi.e2ee.open(ani.ref, body).catch(() => null);
    budi.table.endAfter(Number.POSITIVE_INFINITY);
    // A message that was not returned to the caller must not have consumed its key.
    expect(opened ?? (await budi.start().open(ani.ref, body))).toBe(`${writes}`);

    budi.table.endAfter(writes);
    const reply = await seal(budi, ani, 'reply', [ani.ref]).catch(() => null);
    budi.table.endAfter(Number.POSITIVE_INFINITY);
    // If sealing was cut off, a second attempt must work and the other side must be able to open
    // it.
    const sent = reply ?? (await seal(budi, ani, 'reply'));
    expect(await ani.e2ee.open(budi.ref, sent)).toBe('reply');
  }
});

test('a sealed copy is not returned before its used key is saved', async () => {
  const { ani, budi } = await createPair();
  const { write } = ani.table.kv;
  const disk = deferred<void>();
  // Holds the first write back until `disk` resolves. A copy handed out sooner could have its key
  // used for a second message if the process ended before the save.
  vi.spyOn(ani.table.kv, 'write').mockImplementationOnce((changes) =>
    disk.promise.then(() => write(changes)),
  );
  let isSealed = false;
  const sealing = seal(ani, budi, 'x').finally(() => {
    isSealed = true;
  });
  await vi.advanceTimersByTimeAsync(1000);
  expect(isSealed).toBe(false);
  disk.resolve();
  expect(await budi.e2ee.open(ani.ref, await sealing)).toBe('x');
});

test('a changed key is refused until it is accepted', async () => {
  const { ani, budi } = await createPair();
  await budi.e2ee.open(ani.ref, await seal(ani, budi, 'old'));
  await ani.e2ee.open(budi.ref, await seal(budi, ani, 'old'));
  expect(await ani.e2ee.safety('budi')).toMatchObject({ state: 'ok', peerDevices: 1 });

  // Losing the table gives the same device id a new identity key, which is the change that Ani
  // must notice.
  budi.table.empty();
  await budi.start().ensureRegistered();
  const changed = { code: 'key_changed', device: budi.ref };
  const body = await seal(budi, ani, 'new');
  await expect(ani.e2ee.open(budi.ref, body)).rejects.toMatchObject(changed);
  await expect(seal(ani, budi, 'x', [budi.ref])).rejects.toMatchObject(changed);

  const check = await ani.e2ee.safety('budi');
  // Fails with the actual state as its message, and narrows the type so that `changed` and
  // `number` can be read below.
  if (check.state !== 'changed') throw new Error(check.state);
  expect(check.changed).toMatchObject([budi.ref]);
  // The number already covers the new key, so both people can compare it before anything is
  // accepted.
  expect(check.number).toBe(((await budi.start().safety('ani')) as { number: string }).number);
  // Ani's own device is in the list too; it must not keep Budi's key from being accepted.
  await ani.e2ee.acceptKeys([...check.changed, { ...ani.ref, identityDH: '' }]);
  // The body refused earlier opens now, so the refusal had not used up its key.
  expect(await ani.e2ee.open(budi.ref, body, { again: true })).toBe('new');
  // Accepted once more, it still opens what was sealed in the same session.
  await ani.e2ee.acceptKeys(check.changed);
  expect(await ani.e2ee.open(budi.ref, await seal(budi, ani, 'next'))).toBe('next');
  expect(await ani.e2ee.safety('budi')).toMatchObject({ state: 'ok' });
  expect(await ani.e2ee.safety('nobody')).toEqual({ state: 'unavailable' });
});

test('a device stays listed as accepted if another of its keys was accepted meanwhile', async () => {
  const { ani, budi } = await createPair();
  const { kv } = ani.table;
  // Pairs a device with whichever key is passed, so that a device's key can be varied without
  // registering it again.
  const accept = (device: Device, { identityDH }: { identityDH: string }) =>
    ani.e2ee.acceptKeys([{ ...device.ref, identityDH }]);
  const keys = server.published.get('budi/b1')!;
  await accept(budi, keys);
  const done = await acceptedDevices(kv);
  // Accepted after the `done` snapshot and with Budi's key, so it survives only if entries are
  // matched by device and not by key alone.
  await accept(createDevice('citra', 'c1'), keys);
  await forgetAccepted(kv, done, () => {});
  expect(await acceptedDevices(kv)).toMatchObject([{ userId: 'citra' }]);
  // Ani's key merely serves as a different valid one. `done` holds Budi's earlier key, so the new
  // entry has to stay.
  await accept(budi, server.published.get('ani/a1')!);
  await forgetAccepted(kv, done, () => {});
  expect(await acceptedDevices(kv)).toMatchObject([{ userId: 'citra' }, { userId: 'budi' }]);
});

test('an invalid key is neither trusted nor included in a safety number', async () => {
  const { ani, budi } = await createPair();
  const { pre, ...rest } = JSON.parse(await seal(ani, budi, 'x'));
  const body = JSON.stringify({ ...rest, pre: { ...pre, ik: 'AAAA' } });
  await expect(budi.e2ee.open(ani.ref, body)).rejects.toMatchObject({ code: 'undecryptable' });
  expect(budi.table.json('e2ee:trust:ani:a1')).toBeNull();

  const keys = server.published.get('budi/b1')!;
  server.published.set('budi/b2', { ...keys, identityDH: '', identitySig: '' });
  // One bad device makes the whole check fail. Leaving it out silently would give a number that
  // doesn't cover all of Budi's listed devices.
  await expect(ani.e2ee.safety('budi')).rejects.toThrow('invalid public key');
});

test('lost prekeys reset the directory, at most once an hour', async () => {
  const { ani, budi } = await createPair();
  // The second copy starts a fresh session, so both name a one-time prekey, and each names a
  // different one.
  const [first, second] = [await seal(ani, budi, '1'), await seal(ani, budi, '2', [budi.ref])];
  const device = budi.table.json('e2ee:device');
  // Removes the one-time records but keeps the identity, so that opening fails for want of the
  // prekey and not because of a changed key.
  await budi.table.kv.set('e2ee:device', JSON.stringify({ ...device, otps: [] }));
  const gone = { message: 'the one-time prekey this message names was already used' };
  await expect(budi.e2ee.open(ani.ref, first, { again: true })).rejects.toMatchObject(gone);
  // `open` rejects without waiting for the reset, so pending work gets a chance to run before the
  // log is read.
  await vi.advanceTimersByTimeAsync(0);
  expect(server.requests).not.toContain('reset');
  await expect(budi.e2ee.open(ani.ref, first)).rejects.toMatchObject(gone);
  await vi.advanceTimersByTimeAsync(0);
  expect(server.requests.filter((request) => request === 'reset')).toHaveLength(1);
  // Numbering continues after the 50 lost ones, so an old message can't name a new prekey by
  // accident.
  expect(server.published.get('budi/b1')!.oneTimePrekeys.map(({ id }) => id)[0]).toBe(51);

  await expect(budi.e2ee.open(ani.ref, second)).rejects.toMatchObject(gone);
  // The second loss falls within the hour, so its reset is put off. It is carried out by the first
  // registration once the full hour has passed.
  await vi.advanceTimersByTimeAsync(HOUR - 1);
  await budi.e2ee.ensureRegistered();
  expect(server.requests.filter((request) => request === 'reset')).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  await budi.e2ee.ensureRegistered();
  expect(server.requests.filter((request) => request === 'reset')).toHaveLength(2);
  expect(await budi.e2ee.open(ani.ref, await seal(ani, budi, '3', [budi.ref]))).toBe('3');
});

test('encrypting keeps its sessions after a failure, and fetches each user once', async () => {
  const { ani, budi } = await createPair();
  const second = createDevice('budi', 'b2');
  await second.e2ee.ensureRegistered();
  const nobody = { userId: 'citra', deviceId: 'c1' };
  server.requests = [];
  const everybody = [ani.ref, budi.ref, second.ref, nobody];
  await expect(ani.e2ee.seal('x', [], everybody)).rejects.toMatchObject({
    code: 'no_session',
    device: nobody,
  });
  // Ani's own device causes no request, and Budi's two devices share one.
  expect(server.requests).toEqual(['bundles budi', 'bundles citra']);
  const copies = await ani.e2ee.seal('x', ['citra', 'budi']);
  expect(copies).toMatchObject([budi.ref, second.ref]);
  expect(await second.e2ee.open(ani.ref, copies[1]!.body)).toBe('x');
  // The failed call kept what it had learned, so sealing by user id needs no further request, and
  // Citra simply gets no copy.
  expect(server.requests).toHaveLength(2);
});

test('records under older names are adopted by their own user only', async () => {
  const { ani, budi } = await createPair();
  await budi.e2ee.open(ani.ref, await seal(ani, budi, 'hello'));
  // Moves both records to names that lack the user id, which is the older form.
  for (const kind of ['session', 'trust']) {
    const name = `e2ee:${kind}:ani:a1`;
    await budi.table.kv.set(`e2ee:${kind}:a1`, JSON.stringify(budi.table.json(name)));
    await budi.table.kv.del(name);
  }
  // Citra asks first, with the same device id as Ani. The old name alone can't tell them apart, so
  // adopting the record here would hand Ani's session to someone else.
  await expect(
    budi.e2ee.open({ userId: 'citra', deviceId: 'a1' }, '{"v":1,"h":"","c":""}'),
  ).rejects.toMatchObject({ code: 'no_session' });
  expect(await budi.e2ee.open(ani.ref, await seal(ani, budi, 'again'))).toBe('again');
  expect(budi.table.json('e2ee:session:a1')).toBeNull();
  expect(budi.table.json('e2ee:trust:ani:a1')).toMatchObject({ userId: 'ani' });
});

test('a wiped key manager forgets its keys and registers no more', async () => {
  const { ani } = await createPair();
  await ani.e2ee.wipe();
  expect(ani.table.json('e2ee:device')).toBeNull();
  // The wiped manager has to refuse here, or it would create and publish a new identity for an
  // account that has ended.
  await expect(ani.e2ee.ensureRegistered()).rejects.toMatchObject({
    name: 'AbortError',
    message: 'account ended',
  });
});
