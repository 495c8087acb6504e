/*
 * Tests the chat engine from the outside: simulated devices talk to a simulated service over a
 * network that a test can slow down or break. Operations go in through a device's `chats`, and the
 * outcome is read from its rows, notices and store, or from the requests that were made. Tests let
 * time go by with `world.pass`, or with `during` while they await an operation. The shared
 * `people` is created before each test and closed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';
import { createLiveChats } from './createLiveChats';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * Keeps the order of the rows and leaves out other kinds, such as system messages. A device
 * without a row for the chat gives undefined, so a comparison with an empty list also proves that
 * the row exists.
 */
const texts = (device: Device, chatId: string) =>
  device
    .row(chatId)
    ?.messages.filter(({ kind }) => kind === 'text')
    .map(({ text }) => text);

test('a message goes out, arrives once, and is read', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  expect(ani.chats.live).toBe(true);
  const sending = ani.chats.send(chatId, 'Hello');
  // Nothing was awaited since the call of `send`, so the row has to show the text synchronously,
  // before the service can have answered.
  expect(ani.row(chatId)?.messages).toMatchObject([{ text: 'Hello', status: 'sending' }]);
  await during(sending);
  await world.pass(1000);
  expect(budi.incoming).toHaveLength(1);
  expect(budi.row(chatId)).toMatchObject({ unread: 1 });
  budi.open(chatId);
  await world.pass(4000);
  expect(texts(budi, chatId)).toEqual(['Hello']);
  expect(budi.row(chatId)).toMatchObject({ unread: 0 });
  expect(ani.row(chatId)?.messages).toMatchObject([{ text: 'Hello', status: 'read' }]);
});

test('an edit of an older message reaches the open chat', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  for (const text of ['At noon', 'Or not?']) await during(ani.chats.send(chatId, text));
  budi.open(chatId);
  await world.pass(4000);
  // Budi has the chat open and loaded, and the edited text is not the newest one. The change
  // therefore has to reach a message that he already holds, without moving it behind 'Or not?'.
  ani.chats.edit(chatId, ani.row(chatId)!.messages[0]!.id, 'At one');
  await world.pass(4000);
  expect(texts(budi, chatId)).toEqual(['At one', 'Or not?']);
});

test('a chat that could not be loaded does not count as read', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const path = `/v1/conversations/${chatId}/messages`;
  // The next two reads of the messages fail. An open chat alone must not count as read: after 2 s
  // both texts are still 'sent' and unread is 2, and only after a later read works do they become
  // 'read'.
  await world.service.control('/fault', { method: 'GET', path, status: 500, times: 2 });
  for (const text of ['One', 'Two']) await during(ani.chats.send(chatId, text));
  budi.open(chatId);
  await world.pass(2000);
  const statuses = () => ani.row(chatId)!.messages.map(({ status }) => status);
  expect([statuses(), budi.row(chatId)!.unread]).toEqual([['sent', 'sent'], 2]);
  await world.pass(30_000);
  expect([statuses(), budi.row(chatId)!.unread]).toEqual([['read', 'read'], 0]);
});

test('an own text does not mark those before it as read that could not be pulled', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(4000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 500, times: 2 });
  await during(ani.chats.send(chatId, 'One'));
  await world.pass(1000);
  budi.open(chatId);
  // Budi's text comes after 'One' in the chat. If his read position simply followed his own newest
  // text, it would cover 'One' too, which his device has not received yet.
  await during(budi.chats.send(chatId, 'Two'));
  await world.pass(2000);
  const status = () => ani.row(chatId)!.messages[0]!.status;
  expect([status(), budi.row(chatId)!.unread]).toEqual(['sent', 1]);
  // Pulled again after 3 and 6 more seconds.
  await world.pass(10_000);
  expect([status(), budi.row(chatId)!.unread]).toEqual(['read', 0]);
});

test('a text that could not be pulled because of too many requests does not count as read', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(budi.chats.setStorage(chatId, 'device'));
  budi.open(chatId);
  await world.pass(4000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, status: 429, retryAfter: 10 });
  await during(ani.chats.send(chatId, 'One'));
  await world.pass(2000);
  // Budi leaves the chat about 2 s after the refusal, well before its 10 s are over. When the text
  // can be pulled at last, the chat is no longer on screen, so it has to stay unread.
  budi.open(undefined);
  await world.pass(20_000);
  expect([ani.row(chatId)!.messages[0]!.status, budi.row(chatId)!.unread]).toEqual(['sent', 1]);
});

test('a chat counts as read though a file of it could not be stored before a reaction came', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(4000);
  // From here on each attempt of Budi's device to store a file fails, while everything else in its
  // store still works. The reaction that follows comes later than the file, and the missing file
  // must not keep the chat unread for good.
  budi.store.putMedia = () => Promise.reject(new Error('database or disk is full'));
  const body = new TextEncoder().encode('list');
  ani.chats.sendFile(chatId, { body, name: 'list.txt', type: 'text/plain', size: body.length });
  await world.pass(4000);
  const { id, seq } = ani.row(chatId)!.messages.at(-1)!;
  ani.chats.react(chatId, id, '👍', seq);
  await world.pass(4000);
  budi.open(chatId);
  await world.pass(5000);
  expect([budi.row(chatId)!.unread, ani.row(chatId)!.messages.at(-1)!.status]).toEqual([0, 'read']);
});

test('of two texts on their way, the second never shows above the first', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // The three delays are enough for Ani's two texts and Budi's one, so all of them are under way
  // at the same time.
  await world.service.control('/fault', {
    method: 'POST',
    path: '*/messages',
    delayMs: 900,
    times: 3,
  });
  const sending = [ani.chats.send(chatId, 'One'), ani.chats.send(chatId, 'Two')];
  void budi.chats.send(chatId, 'Hello?');
  // Collects each distinct order seen in 50 looks, 100 ms apart. The single entry 'One,Two' at the
  // end means that no look found the texts swapped or one of them missing. 'Hello?' is left out
  // because its place between them may vary.
  const orders = new Set<string>();
  for (let turn = 0; turn < 50; turn++) {
    await world.pass(100);
    orders.add(
      texts(ani, chatId)!
        .filter((text) => text !== 'Hello?')
        .join(),
    );
  }
  await during(Promise.all(sending));
  expect([...orders]).toEqual(['One,Two']);
});

test('a message whose answer got lost is sent once, also when the app ends meanwhile', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  // The service receives the text, but its answer never reaches Ani, so her device can't know that
  // it was sent. After the restart it has to settle this without creating a second message.
  world.network.conditions = { ...world.network.conditions, lostAnswers: 1 };
  void ani.chats.send(chatId, 'Only once');
  await world.pass(500);
  ani.kill();
  world.network.conditions = { ...world.network.conditions, lostAnswers: 0 };
  ani.start();
  await world.pass(10_000);
  budi.open(chatId);
  await world.pass(4000);
  expect(texts(budi, chatId)).toEqual(['Only once']);
  expect(texts(ani, chatId)).toEqual(['Only once']);
  // Null shows that nothing is left in the outbox for a later start to send.
  expect(await ani.store.getMeta('outbox')).toBeNull();
});

test('a message written during a long outage is sent automatically afterwards', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  // Lost requests stop new traffic; the stream that is already open is dropped separately, so that
  // Ani is really cut off.
  await world.service.control('/stream', { user: ani.userId, do: 'drop' });
  void ani.chats.send(chatId, 'From the tunnel');
  // Long enough for the attempts to end, which leaves the message 'failed'. The test never calls
  // `retry`, so the delivery after the outage is the engine's own work.
  await world.pass(200_000);
  expect(ani.row(chatId)?.messages).toMatchObject([{ status: 'failed' }]);
  world.network.conditions = RELIABLE;
  await world.pass(90_000);
  expect(texts(budi, chatId)).toEqual(['From the tunnel']);
});

test('returning to the app while offline does not use up the resends', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  await world.service.control('/stream', { user: ani.userId, do: 'drop' });
  void ani.chats.send(chatId, 'First');
  void ani.chats.send(chatId, 'Second');
  // Four returns to the app, 60 s apart, and another 60 s make 300 s offline. Were each return to
  // cost a resend, the texts could be given up before the network is back. Both must still arrive,
  // in the order they were written.
  for (let looks = 0; looks < 4; looks++) {
    await world.pass(60_000);
    ani.chats.resume();
  }
  await world.pass(60_000);
  world.network.conditions = RELIABLE;
  await world.pass(90_000);
  budi.open(chatId);
  await world.pass(4000);
  expect(texts(budi, chatId)).toEqual(['First', 'Second']);
});

test('a message that the user removes before it went out is never sent', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  void ani.chats.send(chatId, 'Never mind');
  await world.pass(4000);
  // The text is still waiting for a request that gets through. Removing it has to cancel the
  // delivery as well as hide the row, or Budi would get it once the network works again.
  await during(ani.chats.removeLocal(chatId, ani.row(chatId)!.messages[0]!.id));
  world.network.conditions = RELIABLE;
  await world.pass(30_000);
  expect([texts(ani, chatId), texts(budi, chatId)]).toEqual([[], []]);
});

test('a message that is removed during a reload does not reappear', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  ani.open(chatId);
  await during(budi.chats.send(chatId, 'One'));
  await world.pass(4000);
  const path = `/v1/conversations/${chatId}/messages`;
  await world.service.control('/fault', { method: 'GET', path, delayMs: 1500, times: 2 });
  await during(budi.chats.send(chatId, 'Two'));
  await world.pass(500);
  // This edit makes the first pass skip publishing; the second pass publishes regardless.
  await during(ani.chats.setMuted(chatId, true));
  await world.pass(1500);
  // By now about 2 s have passed since 'Two' was sent, and the second of the two slow reads is
  // under way. Its answer may still contain 'One', which must not come back when that pass
  // publishes.
  await during(ani.chats.removeLocal(chatId, ani.row(chatId)!.messages[0]!.id));
  await world.pass(40_000);
  expect(texts(ani, chatId)).toEqual(['Two']);
});

test('an encrypted chat switches to device storage and can be read offline', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  await during(ani.chats.send(chatId, 'Secret one'));
  await world.pass(2000);
  await during(budi.chats.send(chatId, 'Secret two'));
  await world.pass(4000);
  const both = ['Secret one', 'Secret two'];
  for (const device of [ani, budi]) {
    device.open(chatId);
    await world.pass(4000);
    expect(texts(device, chatId)).toEqual(both);
    expect(device.errors).toEqual([]);
  }
  await world.pass(2000);
  budi.kill();
  // With each request lost, the texts can only come from the device's own store. `live` stays
  // false because no pass has put the server's list on screen in this run.
  world.network.conditions = { ...world.network.conditions, lostRequests: 1 };
  budi.start();
  await world.pass(1000);
  expect(texts(budi, chatId)).toEqual(both);
  expect(budi.chats).toMatchObject({ live: false });
});

test('a store that fails while the app starts offline is read again', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.send(chatId, 'Meet at noon'));
  await world.pass(6000);
  budi.kill();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  // The store is broken before the start, so the engine's first read of it fails, and offline
  // there is no other source. The empty list after 1 s proves the failure; the text seen later
  // proves that the store was read again.
  budi.breakStore(1000);
  budi.start();
  await world.pass(1000);
  expect(budi.rows).toEqual([]);
  await world.pass(20_000);
  expect(texts(budi, chatId)).toEqual(['Meet at noon']);
});

test.each([300, 1000])(
  'a chat shows its stored message although the store failed for %i ms after the start',
  async (ms) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    await during(budi.chats.setStorage(chatId, 'device'));
    await during(ani.chats.send(chatId, 'Meet at noon'));
    await world.pass(6000);
    // Unlike in the test before, the network works. The chat may therefore be listed by the
    // service before the store can be read, and the stored message still has to be added to its
    // row.
    budi.kill();
    budi.breakStore(ms);
    budi.start();
    await world.pass(30_000);
    expect(texts(budi, chatId)).toEqual(['Meet at noon']);
  },
);

test('a chat that moved from the device to the server keeps its last message after a restart', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // This group never gets a text. It serves the last check, that a start doesn't read the store
  // for chats without messages.
  const emptyId = await during(budi.chats.createGroup('Empty', [ani.userId]));
  for (const { chats } of [ani, budi]) await during(chats.setStorage(chatId, 'device'));
  await during(ani.chats.send(chatId, 'Meet at noon'));
  await world.pass(6000);
  // Taken before the move to the server, so that the checks below also prove that the chat keeps
  // its place in time.
  const { activity } = budi.row(chatId)!;
  await during(budi.chats.setStorage(chatId, 'server'));
  await world.pass(60_000);
  const read = vi.spyOn(budi.store, 'list');
  // The first start is online and the second one offline. The message must survive a list from the
  // service as well as a start from the device alone.
  for (const lostRequests of [0, 1]) {
    world.network.conditions = { ...RELIABLE, lostRequests };
    budi.kill();
    budi.start();
    await world.pass(10_000);
    expect(budi.row(chatId)).toMatchObject({ activity, messages: [{ text: 'Meet at noon' }] });
  }
  // A start would take long if it read the store for hundreds of empty chats.
  expect(read.mock.calls.map(([id]) => id)).not.toContain(emptyId);
});

test.each(['device', 'server'])(
  'a chat kept on the %s hides no gap when reopened offline',
  async (storage) => {
    const { world, during } = people;
    const { ani, budi, chatId } = await people.pair();
    const other = await during(budi.chats.createGroup('Other', [ani.userId]));
    if (storage === 'device') await during(budi.chats.setStorage(chatId, 'device'));
    await during(ani.chats.send(chatId, 'Is it on?'));
    // Opening the other chat last means that the first one was loaded once but is not on screen
    // when the three texts arrive during the pause.
    for (const id of [chatId, other]) {
      budi.open(id);
      await world.pass(4000);
    }
    budi.chats.pause();
    for (const text of ['Yes', 'No, sorry', 'See you']) await during(ani.chats.send(chatId, text));
    budi.chats.resume();
    await world.pass(4000);
    world.network.conditions = { ...RELIABLE, lostRequests: 1 };
    await world.service.control('/stream', { user: budi.userId, do: 'drop' });
    await world.pass(30_000);
    expect(budi.chats.offline).toBe(true);
    budi.open(chatId);
    await world.pass(1000);
    const isLoaded = Boolean(budi.row(chatId)?.loadedSeq);
    const all = ['Is it on?', 'Yes', 'No, sorry', 'See you'];
    // On the device the whole history was pulled, so the chat counts as loaded. With server
    // storage just the first text and the newest are there; a missing `loadedSeq` tells that the
    // two between them are absent, so the row must not pass for complete.
    expect([isLoaded, texts(budi, chatId)]).toEqual(
      storage === 'device' ? [true, all] : [false, [all[0], all[3]]],
    );
  },
);

test('a message refused for good is reported, kept and never resent', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const path = `/v1/conversations/${chatId}/messages`;
  const refusal = { method: 'POST', path, status: 413, code: 'message_too_large' };
  await world.service.control('/fault', refusal);
  await during(ani.chats.send(chatId, 'Too large'));
  expect(ani.notices).toHaveLength(1);
  ani.kill();
  ani.start();
  await world.pass(10_000);
  // A text that failed in an outage is sent again by itself, so 'failed' alone is not final.
  // `rejected` sets this one apart and has to outlast the restart.
  expect(ani.row(chatId)?.messages).toMatchObject([
    { text: 'Too large', status: 'failed', rejected: true },
  ]);
});

test('a message that arrives while its chat is being fetched is not missed', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const slow = { method: 'GET', path: `/v1/conversations/${chatId}`, delayMs: 1500 };
  await during(ani.chats.send(chatId, 'First'));
  await world.service.control('/fault', slow);
  await during(ani.chats.send(chatId, 'Second'));
  // The fetch that 'Second' causes takes 1500 ms, and 'Third' is sent about 700 ms into it. The
  // answer may have been made without 'Third', so its arrival has to lead to another look.
  await world.pass(700);
  await during(ani.chats.send(chatId, 'Third'));
  await world.pass(3000);
  expect(budi.row(chatId)).toMatchObject({ unread: 3 });
  // Budi never opened the chat, so its row need not hold all the texts; the newest one and the
  // count are enough.
  expect(texts(budi, chatId)).toContain('Third');
});

test('locally removed messages stay hidden, and a cleared chat keeps its position', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  for (const text of ['One', 'Two', 'Three']) await during(ani.chats.send(chatId, text));
  budi.open(chatId);
  await world.pass(4000);
  const two = budi.row(chatId)!.messages.find(({ text }) => text === 'Two')!;
  await during(budi.chats.removeLocal(chatId, two.id));
  budi.kill();
  budi.start();
  await world.pass(5000);
  expect(texts(budi, chatId)).toEqual(['One', 'Three']);

  // From here the history is kept on the device. Clearing it must leave `activity` as it was, or
  // the chat would move in the list, and a later text must appear without bringing the old ones
  // back. Ani's copy is not affected.
  await during(budi.chats.setStorage(chatId, 'device'));
  await world.pass(5000);
  const { activity } = budi.row(chatId)!;
  await during(budi.chats.clearLocal(chatId));
  await world.pass(60_000);
  expect(budi.row(chatId)).toMatchObject({ activity, unread: 0 });
  expect(texts(budi, chatId)).toEqual([]);
  await during(ani.chats.send(chatId, 'Four'));
  await world.pass(4000);
  expect(texts(budi, chatId)).toEqual(['Four']);
  expect(texts(ani, chatId)).toEqual(['One', 'Two', 'Three', 'Four']);
});

test('a group that the user was removed from stays to be read, until the user deletes it', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await world.pass(1000);
  await during(ani.chats.send(groupId, 'Bye'));
  await world.pass(1000);
  await during(ani.chats.removeMember(groupId, budi.userId));
  await world.pass(5000);
  const row = budi.row(groupId);
  expect(row).toMatchObject({ removed: true, unread: 0, members: 'No longer a member' });
  // The notice of the removal is the last message of the row, and `exitId` points at it. The row
  // must survive a restart although Budi is no longer a member.
  expect(row?.messages.at(-1)).toMatchObject({ id: row?.exitId, kind: 'system' });
  budi.kill();
  budi.start();
  await world.pass(5000);
  expect(budi.row(groupId)).toMatchObject({ removed: true });
  await during(budi.chats.forgetRemoved(groupId));
  // A long wait, so that later passes get the chance to bring the row back by mistake.
  await world.pass(60_000);
  expect(budi.row(groupId)).toBeUndefined();
});

test('no stream is open while paused, and resuming syncs at once', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // Counts the open streams of all devices together: two while both run, one while Budi is paused.
  const streams = () => [...world.service.state.streams].length;
  expect(streams()).toBe(2);
  budi.chats.pause();
  await world.pass(1000);
  expect(streams()).toBe(1);
  await during(ani.chats.send(chatId, 'Are you there?'));
  await world.pass(2000);
  expect(budi.incoming).toHaveLength(0);
  budi.chats.resume();
  await world.pass(1000);
  expect(budi.incoming).toHaveLength(1);
  expect(streams()).toBe(2);
});

test('two passes without an answer set "offline", and the next good one clears it', async () => {
  const { world } = people;
  const { ani } = await people.pair();
  world.network.conditions = { ...world.network.conditions, lostRequests: 1 };
  ani.chats.resume();
  await world.pass(20_000);
  // `live` stays true because it tells that the first pass of this run succeeded, not that the
  // service can be reached now.
  expect(ani.chats).toMatchObject({ live: true, offline: true });
  world.network.conditions = { ...world.network.conditions, lostRequests: 0 };
  // Nothing calls `resume` this time: the engine has to try again by itself to find that the
  // service answers.
  await world.pass(35_000);
  expect(ani.chats).toMatchObject({ live: true, offline: false });
});

test('a post in your own channel notifies none of your devices', async () => {
  const { world, during, phone } = people;
  const ani = await phone('Ani', '+628110000001');
  // The same number makes this a second device of the same user. The post reaches it through the
  // service, yet has to appear there as the user's own and not as news.
  const tablet = await phone('Ani', '+628110000001', 'tablet');
  const channelId = await during(ani.chats.createChannel('Garden'));
  await world.pass(5000);
  expect(tablet.row(channelId)).toMatchObject({ type: 'channel', owner: 'me' });
  await during(ani.chats.send(channelId, 'Tomatoes'));
  await world.pass(5000);
  expect(tablet.row(channelId)?.messages.at(-1)).toMatchObject({ text: 'Tomatoes', from: 'me' });
  expect([ani.incoming, tablet.incoming]).toEqual([[], []]);
});

test('an operation after signing out ends without effect', async () => {
  const { during } = people;
  const { ani, chatId } = await people.pair();
  const { chats } = ani;
  ani.kill();
  // The operations were taken before the engine ended, as a screen might still hold them. Those
  // that can fail reject with an abort error, while `send` resolves as it does after any failure,
  // so the request log has to prove that nothing went out.
  await expect(during(chats.setPinned(chatId, true))).rejects.toMatchObject({ name: 'AbortError' });
  await during(chats.send(chatId, 'Nobody sends this'));
  expect(await people.requests(/POST .*messages/)).toEqual([]);
});

test('a stopped engine sends no request through the client that the next account uses', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // The client stays signed in, as it does when it is handed on.
  const input = { api: ani.api, meId: ani.userId, enabled: true, setChats() {} };
  const engine = createLiveChats({ ...input, isVisible: () => true });
  await world.pass(2000);
  engine.stop();
  await world.pass(2000);
  // The result is not needed. The last check expects no request at all, so those made up to here
  // must be taken out of the count first.
  await people.requests(/./);

  const chats = engine.snapshot();
  // Waits for all outcomes instead of ending at the first rejection, so that each operation is
  // checked. One that succeeded has no `reason` and would fail the check too.
  const results = await during(
    Promise.allSettled([
      chats.createGroup('Trip', [budi.userId]),
      chats.createDirect(budi.userId),
      chats.leave(chatId),
      chats.clearAll(chatId),
      chats.setProtect(chatId, true),
      chats.setMuted(chatId, true),
      chats.setRetention(chatId, 86_400),
      chats.setChatPhoto(chatId),
      chats.rename(chatId, 'Other'),
      chats.createSpace('Notes', 'notes'),
      chats.leaveSpace(chatId),
      chats.lookup('budi'),
      chats.scheduleApi.scheduled(chatId),
    ]),
  );
  for (const result of results) expect(result).toMatchObject({ reason: { name: 'AbortError' } });
  // These return nothing that could reject, so a request they caused would show up only in the
  // last check.
  chats.typing(chatId);
  chats.pin(chatId, 'm1');
  chats.remove(chatId, ['m1']);
  const file = { body: new Uint8Array(1), name: 'a.txt', type: 'text/plain', size: 1 };
  expect(chats.sendFile(chatId, file)).toBe(false);
  await during(chats.send(chatId, 'Hello'));
  await world.pass(1000);
  expect(await people.requests(/./)).toEqual([]);
});
