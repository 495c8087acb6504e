/*
 * Runs simulated people against a simulated service whose history reads are slow, unanswered,
 * limited or cut off, and checks what the open chat shows, when it counts as read and whether news
 * of other chats still arrives. The tests share `people`, which is created anew for each of them,
 * and the helpers use it too, so they work only inside a test. The delays are chosen against the
 * time passed between openings, so changing one number can remove the overlap that a test is
 * about.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elapsedMs } from '#test/simulation/clock';
import { delay } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test.each(['moved to this device', 'encrypted'])(
  'the open chat stays readable if the connection is lost just after it was %s',
  async (change) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    for (const text of ['One', 'Two', 'Three']) await during(ani.chats.send(chatId, text));
    budi.open(chatId);
    await world.pass(5000);
    // Taken before the spy replaces it, so that the mock passes requests on instead of calling
    // itself.
    const { fetch } = world.network;
    // A request for this chat's messages that isn't a POST takes Budi offline for 60 s before it
    // is passed on. The 50 checks below, a second apart, end before the connection is back.
    const pull = vi.spyOn(world.network, 'fetch').mockImplementation((address, init) => {
      const isPull = address.includes(`${chatId}/messages?`) && init?.method !== 'POST';
      if (isPull) world.network.offlineUntil.set(budi.id, elapsedMs() + 60_000);
      return fetch(address, init);
    });
    const { setStorage, enableE2EE } = budi.chats;
    void (change === 'encrypted' ? enableE2EE(chatId) : setStorage(chatId, 'device'));
    const texts = () =>
      budi.row(chatId)!.messages.flatMap(({ kind, text }) => (kind === 'system' ? [] : text));
    for (let seconds = 0; seconds < 50; seconds++) {
      await world.pass(1000);
      expect(texts()).toEqual(['One', 'Two', 'Three']);
    }
    // Without such a request the connection was never cut, and the checks above would prove
    // nothing.
    expect(pull).toHaveBeenCalled();
    pull.mockRestore();
    world.network.offlineUntil.delete(budi.id);
    await during(ani.chats.send(chatId, 'Four'));
    await world.pass(60_000);
    expect(texts()).toEqual(['One', 'Two', 'Three', 'Four']);
    const stored = await budi.store.list(chatId);
    expect(stored.filter(({ kind }) => kind === 'text')).toHaveLength(4);
  },
);

/** From now on, reading this chat's history takes this long. */
const slowPages = (chatId: string, delayMs: number) => {
  const path = `/v1/conversations/${chatId}/messages`;
  return people.world.service.control('/fault', { method: 'GET', path, delayMs, times: 100 });
};

/** Ani and Budi with their chat and two groups. */
async function threeChats() {
  const { ani, budi, chatId } = await people.pair();
  const group = (title: string) => people.during(ani.chats.createGroup(title, [budi.userId]));
  return { ani, budi, ids: [chatId, await group('Second'), await group('Third')] as const };
}

test('a closed chat without an answer holds up no news, and a slow one still loads', async () => {
  const { world, during, requests } = people;
  const { ani, budi, ids } = await threeChats();
  const [slowId, silentId, otherId] = ids;
  await world.pass(5000);
  await slowPages(slowId, 4500);
  // An hour is far longer than the test runs, so this chat gets no answer.
  await slowPages(silentId, 3_600_000);
  await requests(/./);
  // The five steps take 6 s, so the read of 4.5 s ends among them, although no single visit of 1.2
  // s is long enough. The one GET counted below shows that later visits join the running read
  // instead of starting another.
  for (const id of [slowId, undefined, slowId, undefined, slowId]) {
    budi.open(id);
    await world.pass(1200);
  }
  expect(budi.row(slowId)!.loadedSeq).toBeGreaterThan(0);
  expect(await requests(/GET .*messages/)).toHaveLength(1);

  budi.open(silentId);
  await world.pass(2000);
  await during(ani.chats.send(otherId, 'News'));
  budi.open(undefined);
  await world.pass(3500);
  expect(budi.row(otherId)!.messages.at(-1)?.text).toBe('News');
  expect(budi.chats.offline).toBe(false);
});

test('news does not wait while one chat after the other gets no answer', async () => {
  const { world, during } = people;
  const { ani, budi, ids } = await threeChats();
  const [firstId, secondId, otherId] = ids;
  await world.pass(5000);
  await slowPages('*', 3_600_000);
  budi.open(firstId);
  await world.pass(1000);
  await during(ani.chats.send(otherId, 'News'));
  // Leaving the first chat releases the pass that waits for it. The second read gets no answer
  // either, and must not hold up the news in turn.
  budi.open(secondId);
  await world.pass(2000);
  expect(budi.incoming.map(({ message }) => message.body)).toEqual(['News']);
});

test('a chat that is opened while another one loads does not count as read before it has loaded', async () => {
  const { world, during, requests } = people;
  const { ani, budi, ids } = await threeChats();
  const [firstId, secondId, thirdId] = ids;
  await during(ani.chats.send(thirdId, 'News'));
  await world.pass(5000);
  for (const id of [firstId, secondId]) await slowPages(id, 3000);
  await slowPages(thirdId, 10_000);
  budi.open(firstId);
  await world.pass(1000);
  budi.open(secondId);
  await world.pass(2500);
  budi.open(thirdId);
  await world.pass(8000);
  // The third chat has been open for 8 s, but its history takes 10 s, so the message can't have
  // been seen. After the next 8 s it has loaded.
  expect(budi.row(thirdId)!.unread).toBe(1);
  // The unread count alone would not reveal a read mark that has already gone to the server.
  expect(await requests(/POST .*read/)).toEqual([]);
  await world.pass(8000);
  expect(budi.row(thirdId)!.unread).toBe(0);
});

test('a chat that is opened while a stored one loads does not count as read before it has loaded', async () => {
  const { world, during } = people;
  const { ani, budi, ids } = await threeChats();
  const [firstId, secondId] = ids;
  await during(budi.chats.setStorage(firstId, 'device'));
  await during(ani.chats.send(firstId, 'One'));
  await during(ani.chats.send(secondId, 'Two'));
  await world.pass(5000);
  await slowPages(secondId, 10_000);
  const { list } = budi.store;
  // Store reads now take 2 s longer, so the first chat, which is kept on the device, is still
  // loading when the second one is opened after 1 s.
  budi.store.list = async (...args) => {
    await delay(2000);
    return list(...args);
  };
  budi.open(firstId);
  await world.pass(1000);
  budi.open(secondId);
  await world.pass(8000);
  expect(budi.row(secondId)!.unread).toBe(1);
  await world.pass(8000);
  expect(budi.row(secondId)!.unread).toBe(0);
});

test('an open chat that the server limits is not read again before the wait is over', async () => {
  const { world, during, requests } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.send(chatId, 'One'));
  await world.pass(5000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 429, retryAfter: 30 });
  await requests(/./);
  budi.open(chatId);
  // 25 s lie within the wait of 30 s, so the refused request must still be the only one. After 35
  // s the chat has been read again.
  await world.pass(25_000);
  expect(await requests(/GET .*messages/)).toHaveLength(1);
  await world.pass(10_000);
  expect(budi.row(chatId)!.messages.map(({ text }) => text)).toEqual(['One']);
});
