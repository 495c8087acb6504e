/*
 * Checks that a chat counts as read just as far as its messages could be seen, with simulated
 * phones and slow answers from the service. `unreadChat` prepares a chat with unread messages
 * whose loading takes 3 s, and `open` marks and shows it as the app does. The tests differ in when
 * the user leaves, relative to the moment the messages arrive, and then compare the unread count
 * with the read requests sent. Because `requests` empties the log, the setup's own requests are
 * not counted.
 */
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
  // Marking comes first, so the chat counts as read before its messages have loaded; leaving early
  // has to take that back.
  chats.markRead(chatId);
  show(chatId);
}

/** Ani has written to Budi, and the answers that he needs to read the chat take 3 s. */
async function unreadChat(texts: string[], storage: 'server' | 'device' = 'server') {
  const { world, during, requests } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, storage));
  // Budi's phone is off while the texts are sent, so they are waiting for him as unread when it
  // starts.
  budi.kill();
  for (const text of texts) await during(ani.chats.send(chatId, text));
  budi.start();
  await world.pass(10_000);
  const path = `/v1/conversations/${chatId}*`;
  // Set after the ten seconds above, so the start itself is not slowed. The star in the path also
  // covers the addresses below the chat, such as its messages.
  await world.service.control('/fault', { method: 'GET', path, delayMs: 3000, times: 100 });
  await requests(/./);
  return { budi, chatId };
}

const MANY = ['One', 'Two', 'Three'];

// The last column is the unread count expected after leaving at 1.5 s, half the time that the
// answers take.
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
  // A chat that stays unread must not have been reported to the server at all.
  expect(await requests(/POST .*read/)).toHaveLength(unread ? 0 : 1);
  // This time he stays for ten seconds, so the messages load and count as read.
  open(budi, chatId);
  await world.pass(10_000);
  expect(budi.row(chatId)!.unread).toBe(0);
});

test('what has not loaded when the app is unlocked and the chat left stays unread', async () => {
  const { world } = people;
  const { budi, chatId } = await unreadChat(MANY);
  // Opened without a mark, as behind a lock. The mark follows at 0.5 s and he leaves at 1.5 s,
  // still before the answers at 3 s.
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
  // Clears the open chat while the app is not running, so that the restart does not begin inside
  // it.
  budi.open(undefined);
  budi.start();
  await world.pass(20_000);
  expect(budi.row(chatId)!.unread).toBe(3);
});

test('a chat that was marked as read from the list stays so, whoever looks into it offline', async () => {
  const { world, requests } = people;
  const { budi, chatId } = await unreadChat(MANY);
  world.network.offlineUntil.set(budi.id, elapsedMs() + 20_000);
  // Marked without being opened, so this is the user's own decision about the whole chat, and
  // leaving it unloaded later must not undo it.
  budi.chats.markRead(chatId);
  await world.pass(2000);
  open(budi, chatId);
  await world.pass(2000);
  budi.open(undefined);
  await world.pass(60_000);
  expect(budi.row(chatId)!.unread).toBe(0);
  // The chat was marked twice, here and by `open`, yet one request is enough.
  expect(await requests(/POST .*read/)).toHaveLength(1);
});

test.each([
  ['stays until they show', true],
  ['returns once they have loaded', false],
])('messages read before their chat’s record arrives stay read: the user %s', async (_, stays) => {
  const { world, requests } = people;
  const { ani, budi, chatId } = await people.pair();
  const path = `/v1/conversations/${chatId}`;
  const pages = { method: 'GET', path: `${path}/messages`, delayMs: 1000 };
  await world.service.control('/fault', pages);
  // The record takes 5 s and the messages 1 s, so the text can be seen well before the record that
  // would count it as unread.
  await world.service.control('/fault', { method: 'GET', path, delayMs: 5000, times: 2 });
  await requests(/./);
  // Not awaited, so that the test controls the time from the moment of sending.
  void ani.chats.send(chatId, 'One');
  await world.pass(500);
  open(budi, chatId);
  await world.pass(500);
  if (!stays) budi.open(undefined);
  await world.pass(1000);
  if (!stays) open(budi, chatId);
  expect(budi.row(chatId)!.messages.at(-1)?.text).toBe('One');
  budi.open(undefined);
  const counts = new Set<number>();
  // Sampled every second, because the count could jump to 1 when the late record arrives and then
  // drop again; a single look at the end would miss that.
  for (let seconds = 0; seconds < 15; seconds++) {
    await world.pass(1000);
    counts.add(budi.row(chatId)!.unread);
  }
  expect([...counts]).toEqual([0]);
  expect(await requests(/POST .*read/)).toHaveLength(1);
  expect(ani.row(chatId)!.messages.at(-1)!.status).toBe('read');
});

test('what was read stays read in a group where a blocked member writes too', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const citra = await people.phone('Citra', '+628110000003');
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId, citra.userId]));
  await during(budi.chats.setBlocked(groupId, citra.userId, true));
  await world.pass(5000);
  const path = `/v1/conversations/${groupId}*`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 2000, times: 100 });
  // The blocked member writes before Ani, so her message is not the only new one in the group.
  await during(citra.chats.send(groupId, 'Withheld'));
  void ani.chats.send(groupId, 'One');
  await world.pass(300);
  open(budi, groupId);
  // Longer than the delay of 2 s, so "One" can load before he leaves.
  await world.pass(3000);
  budi.open(undefined);
  await world.pass(10_000);
  expect(budi.row(groupId)!.unread).toBe(0);
});
