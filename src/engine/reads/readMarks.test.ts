import { afterEach, beforeEach, expect, test } from 'vitest';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/** As the app does it. */
function open({ chats, open: show }: Device, chatId: string) {
  chats.markRead(chatId);
  show(chatId);
}

/** Ani has written to Budi, and the answers that he needs to read the chat take 3 s. */
async function unreadChat(texts: string[], storage: 'server' | 'device' = 'server') {
  const { world, during, requests } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, storage));
  budi.kill();
  for (const text of texts) await during(ani.chats.send(chatId, text));
  budi.start();
  await world.pass(10_000);
  const path = `/v1/conversations/${chatId}*`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 3000, times: 100 });
  await requests(/./);
  return { budi, chatId };
}

const MANY = ['One', 'Two', 'Three'];

test.each([
  ['messages that are still loading stay unread', MANY, 'server', 3],
  ['a single message shows at once', ['One'], 'server', 0],
  ['stored messages show at once', MANY, 'device', 0],
] as const)('who leaves a chat after a moment: %s', async (_, texts, storage, unread) => {
  const { world, requests } = people;
  const { budi, chatId } = await unreadChat([...texts], storage);
  open(budi, chatId);
  await world.pass(1500);
  budi.open(undefined);
  await world.pass(10_000);
  expect(budi.row(chatId)!.unread).toBe(unread);
  expect(await requests(/POST .*read/)).toHaveLength(unread ? 0 : 1);
  open(budi, chatId);
  await world.pass(10_000);
  expect(budi.row(chatId)!.unread).toBe(0);
});

test('what has not loaded when the app is unlocked and the chat left stays unread', async () => {
  const { world } = people;
  const { budi, chatId } = await unreadChat(MANY);
  budi.open(chatId);
  await world.pass(500);
  budi.chats.markRead(chatId);
  await world.pass(1000);
  budi.open(undefined);
  await world.pass(10_000);
  expect(budi.row(chatId)!.unread).toBe(3);
});

test('what was not shown stays unread if the system ends the app meanwhile', async () => {
  const { world } = people;
  const { budi, chatId } = await unreadChat(MANY);
  open(budi, chatId);
  await world.pass(1000);
  budi.chats.pause();
  await world.pass(100);
  budi.kill();
  budi.open(undefined);
  budi.start();
  await world.pass(20_000);
  expect(budi.row(chatId)!.unread).toBe(3);
});

test('a chat that was marked as read from the list stays so, whoever looks into it offline', async () => {
  const { world, requests } = people;
  const { budi, chatId } = await unreadChat(MANY);
  world.network.offlineUntil.set(budi.id, elapsedMs() + 20_000);
  budi.chats.markRead(chatId);
  await world.pass(2000);
  open(budi, chatId);
  await world.pass(2000);
  budi.open(undefined);
  await world.pass(60_000);
  expect(budi.row(chatId)!.unread).toBe(0);
  expect(await requests(/POST .*read/)).toHaveLength(1);
});
