/*
 * Simulates two people, a service and their networks to check how a device fetches the attachments
 * of chats that it stores itself. The shared setup lets Ani send photos while Budi's app is not
 * running, then starts it with downloads that are slow or fail. The tests compare two counts: the
 * media in Budi's store, and the messages that the service still keeps for him. Time moves only
 * through the simulated world, so waits are worked out from the download delays.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

const PHOTOS = 12;
const DOWNLOADS = /GET .*media/;

/**
 * The limit of 1000 is far above the twelve photos, so every download takes five seconds.
 */
const SLOW = { delayMs: 5000, times: 1000 };

/** While Budi was away, Ani sent photos to a group. Now he loads them on a slow line. */
async function afterPhotos(isEncrypted = true, faults: object[] = [SLOW]) {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  if (isEncrypted) await during(ani.chats.enableE2EE(groupId));
  await world.pass(5000);
  // The app has to be down before the first photo goes out, so that all twelve pile up on the
  // server.
  budi.kill();
  for (let count = 0; count < PHOTOS; count++) {
    const body = new Uint8Array(9);
    ani.chats.sendFile(groupId, { body, name: `${count}.txt`, type: 'text/plain', size: 9 });
    await world.pass(1000);
  }
  // Faults are added in order. With `{ times: 4 }` before `{ status: 500, times: 5 }`, the first
  // four downloads pass unharmed and the next five fail.
  for (const fault of faults) {
    await world.service.control('/fault', { method: 'GET', path: '/v1/media/*', ...fault });
  }
  // The result is dropped on purpose: reading the requests here makes later counts start from this
  // point.
  await people.requests(/./);
  budi.start();
  // Only one file of a chat loads at a time, so after eight seconds at most one slow photo is
  // complete.
  await world.pass(8000);
  const { messages } = world.service.state.chats.get(groupId)!;
  /** What the server still keeps for Budi. */
  const owed = () => messages.filter(({ keptFor }) => keptFor.has(budi.userId)).length;
  const kept = async () => (await budi.store.mediaOf(groupId)).length;
  return { ani, budi, chatId, groupId, owed, kept };
}

/** How many message records this device is sent from now on. */
function countRecords(device: Device) {
  const { network } = people.world;
  // Taken before the spy replaces it, so that the mock can still reach the real exchange.
  const { exchange } = network;
  const counted = { records: 0 };
  vi.spyOn(network, 'exchange').mockImplementation(async (one) => {
    const answer = await exchange(one);
    if (one.device !== device.id || !answer.ok) return answer;
    // A body can be read only once, so the count reads a clone and the device gets the untouched
    // answer.
    const text = await answer.clone().text();
    if (text.startsWith('{"messages":')) counted.records += JSON.parse(text).messages.length;
    return answer;
  });
  return counted;
}

test.each(['an encrypted', 'a refetched'])(
  'while old photos of %s chat load, texts show, notify and go out at once',
  async (kind) => {
    const { world, during } = people;
    const { ani, budi, chatId, groupId, owed, kept } = await afterPhotos(kind === 'an encrypted');
    // The server asks for the whole history again, until all of it is acknowledged.
    if (kind === 'a refetched') await during(budi.chats.setStorage(groupId, 'device'));
    await world.pass(3000);
    expect(await budi.store.list(groupId, PHOTOS)).toHaveLength(PHOTOS);
    const counted = countRecords(budi);
    for (const id of [chatId, groupId]) {
      await during(ani.chats.send(id, 'Hello'));
      await world.pass(1000);
      expect(budi.row(id)!.messages.at(-1)).toMatchObject({ text: 'Hello' });
      expect(budi.incoming.at(-1)).toMatchObject({ chatId: id });
      await during(budi.chats.send(id, 'Hi'));
      await world.pass(1000);
      expect(ani.row(id)!.messages.at(-1)).toMatchObject({ text: 'Hi' });
    }
    // Two rounds of "Hello" and "Hi" make four records. Pulling the twelve photo messages again
    // would exceed that at once.
    expect(counted.records).toBeLessThanOrEqual(4);
    // Acknowledging the new texts together with all before them would empty this count while most
    // photos are still missing.
    expect(owed()).toBeGreaterThan(PHOTOS);
    // Twelve downloads of five seconds, one after the other, take 60 seconds; this allows 72.
    await world.pass(PHOTOS * 6000);
    expect([await kept(), owed()]).toEqual([PHOTOS, 0]);
  },
);

test('while a photo can not be loaded, only those before it are acknowledged', async () => {
  const { world, during } = people;
  const faults = [{ times: 4 }, { status: 500, times: 5 }];
  const { ani, budi, groupId, owed, kept } = await afterPhotos(true, faults);
  expect([await kept(), owed()]).toEqual([4, PHOTOS - 4]);
  await during(ani.chats.send(groupId, 'Hello'));
  await world.pass(1000);
  expect(budi.row(groupId)!.messages.at(-1)).toMatchObject({ text: 'Hello' });
  await world.pass(100_000);
  expect([await kept(), owed()]).toEqual([PHOTOS, 0]);
});

type Case = [what: string, step: (is: Awaited<ReturnType<typeof afterPhotos>>) => unknown];

test.each<Case>([
  ['cleared here', ({ budi, groupId }) => budi.chats.clearLocal(groupId)],
  ['left', ({ budi, groupId }) => budi.chats.leave(groupId)],
])(
  'after the chat was %s, no further photo is loaded, and the server keeps none',
  async (_, step) => {
    const { world, during } = people;
    const situation = await afterPhotos();
    await during(Promise.resolve(step(situation)));
    await people.requests(/./);
    await world.pass(60_000);
    // One request may still slip out around the step, but not the rest of the queue.
    expect((await people.requests(DOWNLOADS)).length).toBeLessThanOrEqual(1);
    expect([await situation.kept(), situation.owed()]).toEqual([0, 0]);
  },
);

test('an app that ends meanwhile loads only what is missing, and shows no message twice', async () => {
  const { world } = people;
  const { budi, groupId, owed, kept } = await afterPhotos();
  await world.pass(20_000);
  const before = await kept();
  // Makes sure that the app ends midway, with some photos stored and others missing.
  expect(before).toBeGreaterThan(2);
  budi.kill();
  await people.requests(/./);
  budi.open(groupId);
  budi.start();
  await world.pass(PHOTOS * 6000);
  // If five were stored before the end, exactly seven may be requested now.
  expect(await people.requests(DOWNLOADS)).toHaveLength(PHOTOS - before);
  expect([await kept(), owed()]).toEqual([PHOTOS, 0]);
  expect(budi.row(groupId)!.messages.filter(({ kind }) => kind !== 'system')).toHaveLength(PHOTOS);
  expect(budi.incoming).toEqual([]);
});

const SMALL = { sizes: [9, 9, 9], delayMs: 0 };
const STUCK = { sizes: [9], delayMs: 1e9 };
/**
 * Above the 4 MB limit for large files, so only one of these loads at a time and the second place
 * stays free.
 */
const LARGE = { sizes: [5 * 1024 * 1024], delayMs: 60_000 };

// Six stuck files, two at a time for two minutes each, take six minutes, so seven are enough for
// the small ones. Half a minute is less than one large file needs, so there the small ones must
// load beside it.
test.each([
  // Two at a time are given up after two minutes.
  ['files that are stuck', [SMALL, STUCK, STUCK, STUCK, STUCK, STUCK, STUCK], 7],
  ['large files', [SMALL, LARGE, LARGE, LARGE], 0.5],
])('%s do not keep the small ones of another chat waiting', async (_, groups, minutes) => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const ids: string[] = [];
  for (const { sizes } of groups) {
    const id = await during(ani.chats.createGroup(`${sizes.length} files`, [budi.userId]));
    await during(budi.chats.setStorage(id, 'device'));
    ids.push(id);
  }
  await world.pass(5000);
  budi.kill();
  for (const [at, { sizes }] of groups.entries()) {
    for (const size of sizes) {
      const body = new Uint8Array(size);
      ani.chats.sendFile(ids[at]!, { body, name: 'a.txt', type: 'text/plain', size });
      await world.pass(1000);
    }
  }
  for (const { id, chatId } of world.service.state.media.values()) {
    // Finds the delay through the chat, because the service lists its media without regard to the
    // groups here.
    const { delayMs } = groups[ids.indexOf(chatId)]!;
    await world.service.control('/fault', { path: `/v1/media/${id}`, times: 1e6, delayMs });
  }
  budi.start();
  await world.pass(minutes * 60_000);
  expect(await budi.store.mediaOf(ids[0]!)).toHaveLength(SMALL.sizes.length);
});
