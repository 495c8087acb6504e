/*
 * Simulates a server that calls an encrypted chat plain while the app cannot read its own pin.
 * Sends, edits, reactions, scheduled messages and files are tried in that state, across a restart,
 * and none may cause a matching request. Then the pin becomes readable, and the waiting messages
 * must arrive sealed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => {
  vi.restoreAllMocks();
  people.close();
});

test('while it is unknown whether a chat is encrypted, nothing is sent there in the clear', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await during(ani.chats.send(chatId, 'Secret one'));
  await world.pass(3000);

  // Taken before the spy replaces it, so that the other keys can still be read through the real
  // method.
  const { getMeta } = ani.store;
  const reads = vi.spyOn(ani.store, 'getMeta').mockImplementation(async (key) => {
    if (/^(e2ee-pin:|conversations$)/.test(key)) throw new Error('disk I/O error');
    return getMeta(key);
  });
  const onServer = world.service.state.chats.get(chatId)!;
  onServer.e2ee = false;
  // The restart makes the app load its chats from the store again, where the reads of the pin and
  // the chat list now fail.
  ani.kill();
  ani.start();
  ani.open(chatId);
  await world.pass(5000);
  await people.requests(/./);
  const { id, seq } = ani.row(chatId)!.messages.at(-1)!;
  void ani.chats.send(chatId, 'Secret two');
  ani.chats.edit(chatId, id, 'Secret edit');
  ani.chats.react(chatId, id, '👍', seq);
  const tomorrow = new Date(Date.now() + 86_400_000);
  const scheduled = ani.chats.scheduleApi.schedule(chatId, 'm1', 'Secret four', tomorrow);
  await expect(during(scheduled)).rejects.toThrow('not synced');
  await world.pass(60_000);
  ani.kill();
  ani.start();
  await world.pass(5000);
  const file = { body: new Uint8Array(9), name: 'a.txt', type: 'text/plain', size: 9 };
  ani.chats.sendFile(chatId, file, 'Secret three');
  await world.pass(60_000);
  expect(await people.requests(/^(POST|PUT|PATCH) .*(message|media|schedule)/)).toEqual([]);
  expect(ani.notices).toEqual(Array(2).fill(expect.stringContaining('still syncing')));

  onServer.e2ee = true;
  reads.mockRestore();
  await world.pass(30_000);
  budi.open(chatId);
  await world.pass(5000);
  const received = budi.row(chatId)?.messages.filter(({ secure }) => secure);
  const texts = received?.map(({ text }) => text);
  // The queued text and file outlast the lock and the restart. The edit and the scheduled message
  // were refused, so their texts are missing.
  expect(texts?.toSorted()).toEqual(['Secret one', 'Secret three', 'Secret two']);
});
