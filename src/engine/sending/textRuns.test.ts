/*
 * Drives whole simulated devices against a simulated server to check in which order the texts of a
 * chat go out. Each test gets a new set of people, disturbs the network, the server, the storage
 * or the app, sends texts and lets simulated time pass. Many sends are started with `void`,
 * because their promises can stay open until the attempts end and the test itself has to move the
 * clock meanwhile. Results are read from the server's list where the chat stays plain, and from
 * the rows of the devices where it is encrypted.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * Reads the server's own state, so the order is that of acceptance and not what a device shows.
 */
const accepted = (chatId: string) =>
  people.world.service.state.chats.get(chatId)!.messages.map(({ body }) => body);

/**
 * Must be awaited before the send, or the post could arrive before the fault is set. Spreading
 * `fault` last lets a test replace the method or the path too.
 */
const failPosts = (fault: object) =>
  people.world.service.control('/fault', { method: 'POST', path: '*/messages', ...fault });

test.each<[string, (device: Device) => Promise<void> | void]>([
  ['an outage', () => {}],
  [
    'an outage and a restart',
    async (device) => {
      device.kill();
      device.start();
      await people.world.pass(500);
    },
  ],
  [
    'an outage, in the first moment after a restart',
    (device) => {
      // No time passes here, so "Three" is written before the new start can have read the outbox.
      // `sendAll` waits for `outbox.load()` before it picks the first waiting text, which is what
      // keeps "One" in front.
      device.kill();
      device.start();
    },
  ],
])('after %s, a new text does not overtake those that wait for their resend', async (_, then) => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  void ani.chats.send(chatId, 'One');
  void ani.chats.send(chatId, 'Two');
  await world.pass(40_000);
  world.network.conditions = RELIABLE;
  await then(ani);
  void ani.chats.send(chatId, 'Three');
  // One second has to do for all three, so the older texts must go out along with the new one.
  await world.pass(1000);
  expect(accepted(chatId)).toEqual(['One', 'Two', 'Three']);
});

// A delivery makes up to 5 attempts, so 10 faults last for 2 deliveries of "One". If "Two" were
// posted in between, it would use up a fault, and "One" could get through after it or not at all.
test('a resend that fails again is not overtaken by the next one', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // Enough for the first delivery of "One" and its first resend.
  await failPosts({ status: 500, times: 10 });
  void ani.chats.send(chatId, 'One');
  void ani.chats.send(chatId, 'Two');
  await world.pass(120_000);
  expect(accepted(chatId)).toEqual(['One', 'Two']);
});

test('a text that the server refused because of an expired sign-in is sent again, in order', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  // `rejectRefused` turns a 400 or 413 into a final stop but passes a 401 on as it is, so this
  // text can still be repeated.
  await failPosts({ status: 401, times: 1 });
  void ani.chats.send(chatId, 'One');
  await world.pass(100);
  void ani.chats.send(chatId, 'Two');
  await world.pass(10_000);
  expect(accepted(chatId)).toEqual(['One', 'Two']);
});

// The first two faults are used up by the post of "One", since "Two" goes through on the same
// path. With 5 attempts in each delivery, 20 faults last for 4 deliveries.
test.each([
  ['was rejected for good', { status: 400 }],
  ['was refused', { status: 403 }],
  ['has used up its resends', { status: 500, times: 20 }],
])('a new text does not wait for one that %s', async (_, fault) => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  await failPosts(fault);
  void ani.chats.send(chatId, 'One');
  await world.pass(200_000);
  void ani.chats.send(chatId, 'Two');
  await world.pass(1000);
  expect(accepted(chatId)).toEqual(['Two']);
});

test('a text written while its author is being removed from a group goes first after the return', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await world.pass(3000);
  // Holds the post of "One" open for a second, so that the removal takes place while it is on its
  // way.
  await failPosts({ delayMs: 1000 });
  void budi.chats.send(groupId, 'One');
  await during(ani.chats.removeMember(groupId, budi.userId));
  await world.pass(60_000);
  expect(accepted(groupId)).not.toContain('One');
  await during(ani.chats.addMembers(groupId, [budi.userId]));
  await world.pass(1000);
  void budi.chats.send(groupId, 'Two');
  await world.pass(5000);
  // The group may hold earlier entries, so only the last two count.
  expect(accepted(groupId).slice(-2)).toEqual(['One', 'Two']);
});

test('unsent texts are resent even if the store failed when the app started', async () => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  void ani.chats.send(chatId, 'One');
  await world.pass(500);
  ani.kill();
  world.network.conditions = RELIABLE;
  // Set before the start, so that the first reading of the outbox fails. `sendAll` catches that
  // and goes on, and the stored text has to follow once the store works again.
  ani.breakStore(5000);
  ani.start();
  await world.pass(60_000);
  expect(accepted(chatId)).toEqual(['One']);
});

test.each<[string, (device: Device) => Promise<void> | void]>([
  ['goes out', () => {}],
  [
    'survives a restart once there is room',
    async (device) => {
      // The storage is full for 60 s. 1 + 40 + 60 = 101 s have passed at the restart, so the text
      // must have been written after room was made. In the first case the network returns after 41
      // s, while the storage is still full, and the text goes out from memory.
      await people.world.pass(60_000);
      device.kill();
      device.start();
    },
  ],
])('a text that the full storage could not take %s', async (_, then) => {
  const { world } = people;
  const { ani, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  ani.fillStore(60_000);
  void ani.chats.send(chatId, 'One');
  void ani.chats.send(chatId, 'Never mind');
  await world.pass(1000);
  const { id } = ani.row(chatId)!.messages.at(-1)!;
  // Taking the row away isn't enough: a text that stayed in the outbox would be posted as soon as
  // the network is back.
  ani.chats.remove(chatId, [id], () => {});
  await world.pass(40_000);
  await then(ani);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect(accepted(chatId)).toEqual(['One']);
});

test('an encrypted text goes out by itself, however long the storage was full', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  ani.fillStore(300_000);
  void ani.chats.send(chatId, 'One');
  await world.pass(300_000);
  expect(ani.row(chatId)?.messages.at(-1)).toMatchObject({ text: 'One', status: 'failed' });
  // Nobody calls `retry` here, so the text has to leave "failed" by itself.
  await world.pass(100_000);
  expect(ani.row(chatId)?.messages.at(-1)).toMatchObject({ text: 'One', status: 'sent' });
});

/** An encrypted chat in which the server takes the next text, but its answer gets lost. */
async function losingTheNextAnswer() {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  // Goes out before the fault is set, so the lost answer belongs to the text that the test sends
  // next.
  await during(ani.chats.send(chatId, 'First'));
  await world.pass(4000);
  await failPosts({ lose: true });
  return { ani, chatId };
}

test('an encrypted text whose answer got lost shows as failed once its repeats are refused', async () => {
  const { ani, chatId } = await losingTheNextAnswer();
  const { world, during } = people;
  // Comes second, after the fault that loses the answer: the first post is accepted unnoticed, and
  // its repeat gets the 403. The retry further down meets no fault.
  await failPosts({ status: 403 });
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(4000);
  const shown = () => ani.row(chatId)!.messages.at(-1)!;
  expect(shown()).toMatchObject({ text: 'Hello', status: 'failed' });
  ani.chats.retry(chatId, shown());
  await world.pass(4000);
  expect(shown()).toMatchObject({ text: 'Hello', status: 'sent' });
});

test('an encrypted text whose answer got lost is readable after a restart without a connection', async () => {
  const { ani, chatId } = await losingTheNextAnswer();
  const { world } = people;
  await failPosts({ status: 503, times: 3 });
  void ani.chats.send(chatId, 'Hello');
  await world.pass(8000);
  ani.kill();
  // The restarted app can't ask the server, so the text it shows must come from what the device
  // stored before it was killed.
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  ani.open(chatId);
  ani.start();
  await world.pass(5000);
  const shown = () => ani.row(chatId)!.messages.at(-1)!;
  expect(shown()).toMatchObject({ text: 'Hello' });
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect(shown()).toMatchObject({ text: 'Hello', status: 'sent' });
});

test('a text that was accepted right before the chat became encrypted locks no other message', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await failPosts({ lose: true });
  void budi.chats.send(chatId, 'One');
  // Budi's device doesn't know yet that "One" was accepted, so its repeat falls into the time when
  // the chat is encrypted.
  await world.pass(300);
  await during(ani.chats.send(chatId, 'Two'));
  await during(ani.chats.enableE2EE(chatId));
  budi.open(chatId);
  await world.pass(20_000);
  const shown = budi.row(chatId)!.messages.filter(({ kind }) => kind !== 'system');
  expect(shown.map(({ text, secure }) => [text, secure])).toEqual([
    ['One', undefined],
    ['Two', undefined],
  ]);
});

const REQUEST_MS = 80;
const WRITE_MS = 15;

/** Gives each request and each store write of the device a fixed duration. */
function fixDurations(device: Device) {
  const { network } = people.world;
  // Taken out before the replacement is assigned, or the wrapper would call itself without end.
  const { fetch } = network;
  network.conditions = { ...RELIABLE, maxDelayMs: 0 };
  network.fetch = async (...request) => {
    // The network itself takes the last millisecond.
    await sleep(REQUEST_MS - 1);
    return fetch(...request);
  };
  device.writeMs = WRITE_MS;
}

test('a text does not wait until the one before it is stored, and never are more than two missing', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  const { put } = ani.store;
  vi.spyOn(ani.store, 'put').mockImplementation(async (...args) => {
    await sleep(5000);
    return put(...args);
  });
  // "One" is accepted, but its copy takes 5 s to store. "Two" is posted meanwhile, yet its
  // `attempt` waits for the outcome of "One" before it fires `accepted`. So "Three" is still held
  // back after 1.5 s and follows once "One" is stored.
  for (const text of ['One', 'Two', 'Three']) {
    void ani.chats.send(chatId, text);
    await world.pass(500);
  }
  expect(accepted(chatId)).toEqual(['One', 'Two']);
  await world.pass(20_000);
  expect(accepted(chatId)).toEqual(['One', 'Two', 'Three']);
});

test('an encrypted text that was removed before its turn does not go out in place of the next one', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  budi.open(chatId);
  await during(ani.chats.send(chatId, 'First'));
  await world.pass(4000);
  await failPosts({ delayMs: 1000 });
  for (const text of ['One', 'Removed', 'Two']) void ani.chats.send(chatId, text);
  // The post of "One" is still open, and "Removed" has been sealed ahead. When "Two" gets its
  // turn, `takeSealed` finds another id and drops that copy instead of posting it.
  await world.pass(500);
  const removed = ani.row(chatId)!.messages.find(({ text }) => text === 'Removed')!;
  ani.chats.remove(chatId, [removed.id], () => {});
  await world.pass(10_000);
  const shown = budi.row(chatId)!.messages.map(({ text }) => text);
  expect(shown.slice(-3)).toEqual(['First', 'One', 'Two']);
});

test('while an encrypted text is being posted, the next one is sealed, and no more than that', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  for (const device of [ani, budi]) device.open(chatId);
  await during(ani.chats.send(chatId, 'First'));
  await world.pass(4000);
  fixDurations(ani);
  // Created after "First" was sent, so that its sealing doesn't count.
  const seal = vi.spyOn(ani.e2ee, 'seal');
  const texts = Array.from({ length: 40 }, (_, at) => `${at}`);
  const sendAll = (some: string[]) =>
    Promise.all(some.map((text) => ani.chats.send(chatId, text))).then(elapsedMs);

  const start = elapsedMs();
  const end = await during(sendAll(texts.slice(0, 20)));
  // The limit is 20 × 80 + 10 × 15 = 1750 ms. Waiting for one write of 15 ms with each request
  // would take 20 × 95 = 1900 ms.
  expect(end - start).toBeLessThan(20 * REQUEST_MS + 10 * WRITE_MS);
  expect(seal).toHaveBeenCalledTimes(20);

  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  // Text "20" is sealed anew for each of its attempts, because `attempt` clears `sealedAhead`
  // after the first. Its first post seals "21", and `run.ahead` then keeps later posts from
  // sealing another.
  await during(sendAll(texts.slice(20)));
  // Five attempts for the first of them, and one text sealed ahead.
  expect(seal).toHaveBeenCalledTimes(20 + 5 + 1);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  const shown = budi.row(chatId)!.messages.map(({ text }) => text);
  expect(shown.slice(-40)).toEqual(texts);
});
