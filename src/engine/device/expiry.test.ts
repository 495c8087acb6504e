/*
 * Checks that texts older than a chat's retention time vanish from the rows shown, whether the
 * chat is kept on the server or the device. Each test moves the server's date and then waits long
 * enough for the next check of the chat. Newer and unsent texts must stay.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

const DAY_MS = 86_400_000;
/** Each chat is checked every two minutes, by the pass that follows. */
const PRUNED_MS = 150_000;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** Only the server's date changes, because the one on the phone may be wrong. */
const passOnServer = (addMs: number) => people.world.service.control('/clock', { addMs });

/**
 * Rows of other kinds turn into an empty array, which `flatMap` drops.
 */
const texts = (device: Device, chatId: string) =>
  device.row(chatId)!.messages.flatMap(({ kind, text }) => (kind === 'text' ? text : []));

test.each(['server', 'device'] as const)(
  'the chat list stops showing a text that has deleted itself in a chat kept on the %s',
  async (storage) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    await during(budi.chats.setStorage(chatId, storage));
    // The retention time is given in seconds: 86,400,000 / 1000 = 86,400, one day.
    await during(ani.chats.setRetention(chatId, DAY_MS / 1000));
    await during(ani.chats.send(chatId, 'Old'));
    await world.pass(5000);
    const path = `/v1/conversations/${chatId}/messages`;
    // The refused post leaves a row without a `seq`, which `withoutCleared` keeps whatever its
    // age.
    await world.service.control('/fault', { method: 'POST', path, status: 413 });
    await during(budi.chats.send(chatId, 'Unsent'));
    await world.pass(PRUNED_MS);
    // Both texts still show after a first check, so the later removal is due to the date alone.
    expect(texts(budi, chatId)).toEqual(['Old', 'Unsent']);
    await passOnServer(DAY_MS);
    await world.pass(PRUNED_MS);
    expect(texts(budi, chatId)).toEqual(['Unsent']);

    await during(ani.chats.send(chatId, 'New'));
    await world.pass(PRUNED_MS);
    expect(texts(budi, chatId)).toEqual(['Unsent', 'New']);
    budi.kill();
    await passOnServer(DAY_MS);
    // The first start removes the expired text. The second, with `lostRequests` at 1, must not
    // bring it back from what the device has saved.
    for (const lostRequests of [0, 1]) {
      world.network.conditions = { ...RELIABLE, lostRequests };
      budi.start();
      await world.pass(60_000);
      expect(texts(budi, chatId)).toEqual(['Unsent']);
      budi.kill();
    }
  },
);

test('texts in older pages that the user has loaded delete themselves too', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setRetention(chatId, DAY_MS / 1000));
  for (let n = 1; n <= 70; n++) await during(ani.chats.send(chatId, `Text ${n}`));
  await passOnServer(DAY_MS / 2);
  await during(ani.chats.send(chatId, 'New'));
  budi.open(chatId);
  await world.pass(2000);
  await during(budi.chats.loadOlder(chatId));
  await world.pass(PRUNED_MS);
  // The 70 texts and "New" are all loaded, so the older page is really there to be pruned.
  expect(texts(budi, chatId)).toHaveLength(71);
  // The 70 texts are now just over 24 hours old, "New" only about 12.
  await passOnServer(DAY_MS / 2 + 1000);
  await world.pass(PRUNED_MS);
  expect(texts(budi, chatId)).toEqual(['New']);
});
