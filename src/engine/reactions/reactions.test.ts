/*
 * Plays reactions through simulated phones and a simulated service, for chats kept on the server,
 * kept on devices and encrypted. `chatWithMessage` builds the starting point that the tests share
 * and ends by emptying the request log, so that later counts cover what the test itself caused. A
 * test then sets a fault or network conditions, taps, lets simulated time pass, and compares what
 * both phones show with the requests sent and the outbox left in the store.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

const THUMB = '👍';
const REACTIONS = /POST .*\/reactions$/;
const MESSAGES = /POST .*\/messages$/;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** Both have the chat open; Budi has written one message. */
async function chatWithMessage(prepare?: (ani: Device, chatId: string) => Promise<unknown>) {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // Runs before the message is written, so "Hello" already falls under the chosen storage or
  // encryption.
  if (prepare) await during(prepare(ani, chatId));
  await world.pass(3000);
  await during(budi.chats.send(chatId, 'Hello'));
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(4000);
  const message = () => ani.row(chatId)!.messages.find(({ text }) => text === 'Hello')!;
  // Reads the row afresh at every tap, because the last argument must say whether the reaction is
  // shown at that moment.
  const tap = () => {
    const { id, seq, reactions } = message();
    ani.chats.react(chatId, id, THUMB, seq, reactions?.[THUMB]?.includes('me'));
  };
  const shownBy = (device: Device) =>
    device.row(chatId)!.messages.find(({ text }) => text === 'Hello')!.reactions?.[THUMB];
  // Reading the log also empties it; the result is not needed here.
  await people.requests(/./);
  return { ani, budi, chatId, message, tap, shownBy };
}

test('in a server-kept chat only the final state of quick taps is sent', async () => {
  const { world } = people;
  const { ani, budi, tap, shownBy } = await chatWithMessage();
  // The wanted state goes on, off, on. One request that turns it on is enough, since the loop then
  // finds nothing left to change.
  for (let taps = 0; taps < 3; taps++) tap();
  expect(shownBy(ani)).toEqual(['me']);
  await world.pass(4000);
  expect(await people.requests(REACTIONS)).toHaveLength(1);
  expect(shownBy(budi)).toEqual([ani.userId]);
  // Off and on again before the job reads the wanted state: it equals the confirmed state, so no
  // request goes out.
  tap();
  tap();
  await world.pass(3000);
  expect(await people.requests(REACTIONS)).toEqual([]);
  tap();
  await world.pass(4000);
  expect([shownBy(ani), shownBy(budi)]).toEqual([undefined, undefined]);
});

test('a 429 is retried once, and a refusal reverts the reaction', async () => {
  const { world } = people;
  const { ani, tap, shownBy } = await chatWithMessage();
  const fault = { method: 'POST', path: '*/reactions' };
  await world.service.control('/fault', { ...fault, status: 429, retryAfter: 8 });
  tap();
  // Seven seconds lie within the Retry-After of 8, so one request is seen. The next three seconds
  // pass its end and bring exactly one more.
  await world.pass(7000);
  expect([shownBy(ani), (await people.requests(REACTIONS)).length]).toEqual([['me'], 1]);
  await world.pass(3000);
  expect([shownBy(ani), (await people.requests(REACTIONS)).length]).toEqual([['me'], 1]);
  // This tap takes the reaction away. The refusal returns the row to the last confirmed state,
  // which is on, so "me" is expected again.
  await world.service.control('/fault', { ...fault, status: 404, code: 'not_found' });
  tap();
  await world.pass(3000);
  expect([shownBy(ani), ani.notices.length]).toEqual([['me'], 1]);
});

test('in an encrypted chat a reaction made offline arrives after a restart, once', async () => {
  const { world } = people;
  const { ani, budi, chatId, tap, shownBy } = await chatWithMessage((device, id) =>
    device.chats.enableE2EE(id),
  );
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  tap();
  await world.pass(5000);
  // The reaction shows without any delivery, because the stored message is changed first.
  expect(shownBy(ani)).toEqual(['me']);
  ani.kill();
  world.network.conditions = RELIABLE;
  await people.requests(/./);
  ani.start();
  await world.pass(10_000);
  expect(await ani.store.getMeta('reaction-outbox')).toBeNull();
  expect([shownBy(ani), shownBy(budi)]).toEqual([['me'], [ani.userId]]);
  // An encrypted reaction travels inside a message, so the reactions endpoint must see no request.
  expect([await people.requests(REACTIONS), ani.errors, budi.errors]).toEqual([[], [], []]);
  // The message that carried it is shown to nobody.
  for (const device of [ani, budi]) {
    const shown = device.row(chatId)!.messages.filter(({ kind }) => kind !== 'system');
    expect(shown.map(({ text }) => text)).toEqual(['Hello']);
  }
});

test('a device that was away while a chat got encrypted shows no reaction taken back since', async () => {
  const { world, during } = people;
  const { ani, budi, chatId, message, shownBy } = await chatWithMessage((device, id) =>
    device.chats.setStorage(id, 'device'),
  );
  // Read while Ani's phone still runs, since `message` looks at her row.
  const { id, seq } = message();
  ani.kill();
  budi.chats.react(chatId, id, THUMB, seq);
  await world.pass(3000);
  await during(budi.chats.enableE2EE(chatId));
  await world.pass(5000);
  budi.chats.react(chatId, id, THUMB, seq, true);
  await world.pass(4000);
  ani.start();
  await world.pass(5000);
  expect([shownBy(budi), shownBy(ani)]).toEqual([undefined, undefined]);
});

test('taps that are undone before they are sent change nothing for the others', async () => {
  const { world } = people;
  const { ani, budi, tap, shownBy } = await chatWithMessage((device, id) =>
    device.chats.enableE2EE(id),
  );
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  tap();
  await world.pass(1000);
  tap();
  await world.pass(1000);
  const entries = JSON.parse((await ani.store.getMeta('reaction-outbox'))!);
  // The first tap stores on: true, was: false. The second replaces it with on: false but keeps
  // was: false from the replaced entry, not the true that `!on` would give.
  expect(entries).toMatchObject([{ on: false, was: false }]);
  world.network.conditions = RELIABLE;
  await world.pass(70_000);
  expect([shownBy(ani), shownBy(budi)]).toEqual([undefined, undefined]);
  expect(await ani.store.getMeta('reaction-outbox')).toBeNull();
  // The log was last emptied in the setup, so this counts posts since the first tap.
  expect((await people.requests(MESSAGES)).length).toBeGreaterThan(0);
});

test('a device-kept reaction that is refused for good is reverted and reported', async () => {
  const { world } = people;
  const { ani, tap, shownBy } = await chatWithMessage((device, id) =>
    device.chats.setStorage(id, 'device'),
  );
  // The delay of one second leaves time to see the reaction at 200 ms, before the refusal takes it
  // back.
  const refusal = { path: '*/reactions', delayMs: 1000, status: 403, code: 'blocked' };
  await world.service.control('/fault', refusal);
  tap();
  await world.pass(200);
  expect(shownBy(ani)).toEqual(['me']);
  await world.pass(3000);
  expect([shownBy(ani), ani.notices.length]).toEqual([undefined, 1]);
  // A final refusal removes the entry, so it is not tried again.
  expect(await ani.store.getMeta('reaction-outbox')).toBeNull();
});
