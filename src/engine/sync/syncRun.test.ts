/*
 * Runs whole devices against a simulated server and network, and checks what their users see when
 * the stream, the server or the connection fails. `people` is made anew for each test and holds
 * the world that its devices share. A test sets up a fault or network conditions, lets simulated
 * time pass with `world.pass`, and then reads the rows, the messages or the offline flag. The
 * lengths of the passes matter, because many checks are about how soon something happens.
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

const dropStream = ({ userId }: Device) =>
  people.world.service.control('/stream', { user: userId, do: 'drop' });

test('without an event stream, a visible app polls and a hidden one does not', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // Must come before the stream is dropped, or the loop would open another. The 403 counts as a
  // refusal, which keeps the loop from trying again for ten minutes, longer than this test.
  await world.service.control('/fault', { path: '/v1/events', status: 403, times: 100 });
  await dropStream(budi);
  await world.pass(5000);
  await during(ani.chats.send(chatId, 'One'));
  await world.pass(3500);
  expect(budi.incoming).toHaveLength(1);

  budi.isVisible = false;
  await during(ani.chats.send(chatId, 'Two'));
  await world.pass(20_000);
  expect(budi.incoming).toHaveLength(1);
});

test('new messages still show after an error and a clock that was set back', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await world.service.control('/fault', { path: '/v1/conversations', status: 503, times: 1 });
  budi.chats.resume();
  // Long enough for the pass to fail and set its wait. That wait is 4.5 to 7.5 s after a first
  // failure, so the 60 s below are plenty unless the changed clock stretches it by an hour.
  await world.pass(500);
  world.shiftDate(-3_600_000);
  await during(ani.chats.send(chatId, 'Are you there?'));
  await world.pass(60_000);
  expect(budi.incoming).toHaveLength(1);
});

test('an outage shows within seconds, and the stream is back with the first good pass', async () => {
  const { world } = people;
  const ani = await people.phone('Ani', '+628110000001');
  for (const outageMs of [70_000, 100_000, 130_000]) {
    world.network.conditions = { ...RELIABLE, lostRequests: 1 };
    await dropStream(ani);
    await world.pass(10_000);
    expect(ani.chats.offline).toBe(true);
    await world.pass(outageMs);
    world.network.conditions = RELIABLE;
    // Up to 40 s, because the wait between failed passes is capped at 30 s before the jitter,
    // which can make it 37.5 s.
    for (let turn = 0; ani.chats.offline && turn < 400; turn++) await world.pass(100);
    // The stream's own back-off may have much longer to run. It is back this soon because the
    // first good pass after a failure calls `endBackoff`.
    await world.pass(500);
    expect([...world.service.state.streams]).toHaveLength(1);
  }
});

test.each(['server', 'device'])(
  'with the first answer after an outage, a chat kept on the %s is up to date',
  async (storage) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    if (storage === 'device') await during(ani.chats.setStorage(chatId, 'device'));
    ani.open(chatId);
    await world.pass(4000);
    world.network.offlineUntil.set(ani.id, elapsedMs() + 40_000);
    await dropStream(ani);
    void ani.chats.send(chatId, 'One');
    await during(budi.chats.send(chatId, 'Two'));
    await world.pass(35_000);
    void ani.chats.send(chatId, 'Three');
    await world.pass(5000);
    // Any answer will do here: the passes failed without one, so it wakes the sync loop through
    // `onAnswer`. The 1.5 s that follow are less than the shortest wait after a failure, 4.5 s, so
    // the back-off alone could not be relied on.
    await during(ani.api.blocked());
    await world.pass(1500);
    const texts = ani.row(chatId)?.messages.map(({ text, status }) => [text, status]);
    // "Two" comes first because it reached the server during the outage, before Ani's messages
    // could.
    expect(texts).toEqual([
      ['Two', undefined],
      ['One', 'sent'],
      ['Three', 'sent'],
    ]);
  },
);

test('an answer to another request does not end the wait after an error', async () => {
  const { world, during } = people;
  const { ani } = await people.pair();
  await world.service.control('/fault', { path: '/v1/conversations', status: 502, times: 4 });
  await dropStream(ani);
  await world.pass(30_000);
  // Called only to leave out the requests made so far, so that the last check sees just those that
  // follow.
  await people.requests(/./);
  await during(ani.api.blocked());
  await world.pass(1500);
  expect(await people.requests(/GET .*conversations$/)).toEqual([]);
});

test('a network that stops answering while chats are pulled shows soon', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groups = await Promise.all(
    [1, 2, 3, 4, 5, 6].map((title) => during(ani.chats.createGroup(`${title}`, [budi.userId]))),
  );
  await world.pass(2000);
  for (const id of groups) await during(budi.chats.setStorage(id, 'device'));
  await world.pass(4000);
  budi.kill();
  for (const id of groups) await during(ani.chats.send(id, 'News'));
  const path = '/v1/conversations/*/messages';
  await world.service.control('/fault', { method: 'GET', path, delayMs: 1000, times: 100 });
  budi.start();
  await world.pass(1000);
  // From here on requests hang instead of failing, so a pass learns of the outage only when it
  // gives up waiting.
  world.network.conditions = { ...RELIABLE, maxDelayMs: 1e9 };
  // Four chats are pulled at once. The first one left unanswered halts the work, so the remaining
  // chats don't each add a wait of their own before the app shows as offline.
  await world.pass(75_000);
  expect(budi.chats.offline).toBe(true);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect(groups.map((id) => budi.row(id)?.unread)).toEqual([1, 1, 1, 1, 1, 1]);
});

test('nobody counts as online without a connection, and it brings the dots back by itself', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  await world.pass(30_000);
  const isOnline = () => ani.row(chatId)?.online ?? false;
  expect(isOnline()).toBe(true);

  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await dropStream(ani);
  await world.pass(10_000);
  expect([ani.chats.offline, isOnline()]).toEqual([true, false]);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect([ani.chats.offline, isOnline()]).toEqual([false, true]);

  ani.kill();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  ani.start();
  await world.pass(1000);
  // The row comes from the list saved on the device, which must not bring back who was online when
  // it was saved.
  expect([ani.rows.length, isOnline()]).toEqual([1, false]);
  world.network.conditions = RELIABLE;
  await world.pass(60_000);
  expect(isOnline()).toBe(true);

  budi.kill();
  await world.pass(1000);
  expect(isOnline()).toBe(false);
  // Ani's next list equals the one from before Budi left.
  await world.service.control('/fault', { path: '/v1/conversations', status: 503, times: 2 });
  await dropStream(ani);
  budi.start();
  // An equal list alone would not publish the rows again. When the stream is ready after a gap, it
  // marks them as outdated, and that makes the pass show them.
  await world.pass(10_000);
  expect(isOnline()).toBe(true);
});

test('somebody who leaves while the list is read does not stay online, nor without a connection', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.setStorage(chatId, 'device'));
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(30_000);
  const isOnline = () => ani.row(chatId)?.online ?? false;
  const { fetch } = world.network;
  const slowly = vi.spyOn(world.network, 'fetch').mockImplementation(async (address, init) => {
    const response = await fetch(address, init);
    // The delay comes after the server has answered, so the answer still describes the time before
    // Budi left and arrives when he is gone.
    if (address.endsWith(`/v1/conversations/${chatId}`)) await sleep(2000);
    return response;
  });
  await during(budi.chats.send(chatId, 'Bye'));
  await world.pass(500);
  budi.kill();
  await world.pass(100);
  // Looks every half second for 6 s, because a late answer might show him as online for only a
  // moment.
  for (let turn = 0; turn < 12; turn++) {
    await world.pass(500);
    expect(isOnline()).toBe(false);
  }
  slowly.mockRestore();

  budi.start();
  await world.pass(500);
  expect(isOnline()).toBe(true);
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await dropStream(ani);
  await world.pass(10_000);
  expect([ani.chats.offline, isOnline()]).toEqual([true, false]);
  world.network.conditions = { ...RELIABLE, maxDelayMs: 1e9 };
  ani.open(chatId);
  await world.pass(1000);
  expect(isOnline()).toBe(false);
});
