/*
 * Plays out end-to-end encryption between simulated devices while requests fail, answers come
 * late, stores break or keys change. Each test starts with fresh people, usually pairs two of
 * them, turns encryption on for their chat and then moves the world's clock forward by hand with
 * `world.pass`. Faults have to be set before the action they are meant to hit. Calls marked `void`
 * are left pending on purpose, so that the next steps fall between a request and its answer. The
 * results are read from the devices' rows, their stores or the server.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MAX_SKIP } from '#/crypto/ratchet';
import { createDevice, type Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * A locked message becomes the word 'locked', so one array shows the order of the texts and which
 * of them could not be opened. System notes are left out. The chat must already have a row on the
 * device.
 */
const texts = (device: Device, chatId: string) =>
  device
    .row(chatId)!
    .messages.filter(({ kind }) => kind === 'text')
    .map(({ text, locked }) => (locked ? 'locked' : text));

test('encryption stays on if the switch to device storage fails; the next pass retries', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  // The 503 is meant for `saveSettings`, which `enableE2EE` calls after encryption is already on.
  // It swallows the error and takes the chat out of `deviceSwitchAsked`, so the call below still
  // resolves and a later pass can ask for the switch again.
  await world.service.control('/fault', { path: '*/settings', status: 503 });
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(5000);
  expect(ani.row(chatId)).toMatchObject({ e2ee: true, deviceOnly: true });
});

test('the switch to device storage does not undo a concurrent change by the user', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await world.service.control('/fault', { method: 'PUT', path: '*/settings', delayMs: 1500 });
  void budi.chats.setRetention(chatId, 86_400);
  await world.pass(100);
  // This goes straight to the API, so Ani's engine does not run its own `enableE2EE` with the
  // switch in it. Budi's change was sent 100 ms earlier and its answer takes 1500 ms, so it is
  // still open at this moment.
  await during(ani.api.sendSession(ani.userId).setE2EE(chatId));
  await world.pass(10_000);
  const chat = await during(budi.api.conversation(chatId));
  expect(chat!.settings).toMatchObject({ retention: 86_400, storage: 'device' });
});

test('a user who rejoins an encrypted group can read new messages', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const group = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await during(ani.chats.enableE2EE(group));
  await world.pass(5000);
  await during(ani.chats.removeMember(group, budi.userId));
  await world.pass(5000);
  await during(ani.chats.addMembers(group, [budi.userId]));
  await world.pass(5000);
  await during(ani.chats.send(group, 'Welcome back'));
  budi.open(group);
  await world.pass(5000);
  // Budi opens the group only after the text was sent, so he has to read it with what his device
  // got on rejoining.
  expect(texts(budi, group)).toEqual(['Welcome back']);
});

test('a new device whose store fails at first can read what is written later', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  const tablet = await during(createDevice('+628110000002', 'Budi', 'tablet'));
  // The store must break before `start`, so that the first steps of the new device meet the
  // failure. It works again after 1500 ms, and the 30 seconds below leave time for the retries.
  tablet.breakStore(1500);
  tablet.open(chatId);
  tablet.start();
  await world.pass(30_000);
  await during(ani.chats.send(chatId, 'Hi'));
  await world.pass(5000);
  tablet.kill();
  expect(texts(tablet, chatId)).toEqual(['Hi']);
});

test('an accepted message counts as sent though the store failed for a moment', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  await world.service.control('/fault', { method: 'POST', path: '*/messages', delayMs: 1000 });
  void ani.chats.send(chatId, 'Kept');
  // The answer to the post is due after about 1000 ms. The store breaks at 600 ms and stays broken
  // until about 2600 ms, so the answer arrives while nothing can be written.
  await world.pass(600);
  ani.breakStore(2000);
  await world.pass(10_000);
  expect(ani.row(chatId)!.messages.at(-1)).toMatchObject({ text: 'Kept', status: 'sent' });
  expect((await ani.store.list(chatId)).at(-1)).toMatchObject({ body: 'Kept', secure: true });
});

/** The server has accepted Ani's message, but its answer reaches her only after some seconds. */
async function messageOnItsWay() {
  const { world, during } = people;
  const pair = await people.pair();
  const { ani, budi, chatId } = pair;
  await during(ani.chats.enableE2EE(chatId));
  for (const device of [ani, budi]) device.open(chatId);
  await during(ani.chats.send(chatId, 'From now on we know our devices'));
  await world.pass(4000);
  const fault = { method: 'POST', path: `/v1/conversations/${chatId}/messages` };
  // The first post is accepted but its answer is lost, and the repeated one is told to wait 8
  // seconds. After the 3 seconds below, the server and Budi have the message while Ani still
  // waits.
  await world.service.control('/fault', { ...fault, lose: true });
  await world.service.control('/fault', { ...fault, status: 429, retryAfter: 8 });
  void ani.chats.send(chatId, 'Hello');
  await world.pass(3000);
  return pair;
}

test('a late answer does not bring back a message that was cleared for everybody', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await messageOnItsWay();
  await during(budi.chats.clearAll(chatId));
  // Long enough for the 8 seconds to end and the post to be repeated after the clearing.
  await world.pass(20_000);
  expect((await ani.store.list(chatId)).map(({ kind }) => kind)).toEqual(['system']);
  expect(texts(ani, chatId)).toEqual([]);
});

test('reactions that arrive before the answer to the post are kept', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await messageOnItsWay();
  // The id and the number come from Budi's copy, because Ani has not yet had the answer to her
  // post.
  const { id, seq } = budi.row(chatId)!.messages.find(({ text }) => text === 'Hello')!;
  budi.chats.react(chatId, id, '👍', seq);
  await world.pass(20_000);
  const own = ani.row(chatId)!.messages.find((message) => message.id === id);
  expect(own).toMatchObject({ text: 'Hello', reactions: { '👍': [budi.userId] } });
});

test('a control message does not trigger a second notification for the previous message', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(3000);
  await during(ani.chats.send(chatId, 'Hello'));
  await world.pass(4000);
  const { id, seq } = ani.row(chatId)!.messages.find(({ text }) => text === 'Hello')!;
  const path = `/v1/conversations/${chatId}/ack`;
  // An ack delayed by 1500 ms is still unanswered when the chat is read again, 1000 ms after the
  // reaction.
  await world.service.control('/fault', { method: 'POST', path, delayMs: 1500, times: 2 });
  ani.chats.react(chatId, id, '👍', seq);
  await world.pass(1000);
  // The chat is read again, and the server has no message left to show for it.
  void budi.api.mute(chatId, true);
  await world.pass(10_000);
  // The reaction travels as a hidden control message, so 'Hello' must stay the only entry, and
  // appear once.
  expect(budi.incoming.map(({ message }) => message.id)).toEqual([id]);
});

test('messages locked by a changed key open once the key is accepted', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  await during(ani.chats.enableE2EE(chatId));
  await world.pass(3000);
  await during(budi.chats.send(chatId, 'Before'));
  await world.pass(3000);
  // The app was installed anew: the same device has other keys.
  budi.kill();
  await budi.store.wipe();
  budi.start();
  await world.pass(3000);
  await during(budi.chats.send(chatId, 'After'));
  ani.open(chatId);
  await world.pass(4000);
  expect(texts(ani, chatId)).toEqual(['Before', 'locked']);
  const devices = await during(ani.api.userKeys(budi.userId));
  const keys = devices.map(({ deviceId, identityDH }) => ({
    userId: budi.userId,
    deviceId,
    identityDH,
  }));
  // The keys are passed on as the directory lists them now. Accepting them makes the engine retry
  // the stored sealed copies, so 'After' opens in its old place without being sent again.
  await during(ani.chats.acceptKeys(keys));
  await world.pass(4000);
  expect(texts(ani, chatId)).toEqual(['Before', 'After']);
});

test('devices that only read can go on after missing more texts than keys may be skipped', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const tablet = await people.phone('Ani', '+628110000001', 'tablet');
  await during(ani.chats.enableE2EE(chatId));
  for (const device of [budi, tablet]) device.open(chatId);
  await world.pass(3000);
  await during(ani.chats.send(chatId, 'First'));
  await world.pass(3000);
  // As if these had been deleted before the other devices could pull them.
  const missed = Array.from({ length: MAX_SKIP + 1 }, () =>
    ani.e2ee.seal('Missed', [ani.userId, budi.userId]),
  );
  // Each seal uses up one of Ani's keys, though nothing is posted. 'Locked' is therefore more than
  // `MAX_SKIP` keys ahead of what the readers last opened, and they can't reach it. 'Next' shows
  // that they go on from there.
  await during(Promise.all(missed));
  await during(ani.chats.send(chatId, 'Locked'));
  await world.pass(10_000);
  await during(ani.chats.send(chatId, 'Next'));
  await world.pass(5000);
  for (const device of [budi, tablet]) {
    expect(texts(device, chatId)).toEqual(['First', 'locked', 'Next']);
  }
  const locked = (await ani.store.list(chatId)).find(({ body }) => body === 'Locked');
  // Ani's own tablet could not open the text either, but only Budi, the other member, is listed.
  expect(locked).toMatchObject({ unopened: [budi.userId] });
});

test('a device that has signed out makes the server refuse one text, not every later one', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const tablet = await people.phone('Budi', '+628110000002', 'tablet');
  await during(ani.chats.enableE2EE(chatId));
  await during(ani.chats.send(chatId, 'To both'));
  await during(tablet.signOut());
  const posts = [];
  for (const text of ['One', 'Two']) {
    // Takes the requests made so far out of the count, so that the number below belongs to this
    // text alone.
    await people.requests(/./);
    await during(ani.chats.send(chatId, text));
    posts.push((await people.requests(/POST .*messages$/)).length);
    await world.pass(3000);
  }
  // 'One' is refused and posted again, which makes two posts. By then the sender knows the devices
  // that are left, so 'Two' needs one.
  expect(posts).toEqual([2, 1]);
});

test('after the engine has stopped, operations reject with an abort error', async () => {
  const { ani, chatId } = await people.pair();
  const { chats } = ani;
  ani.kill();
  // Accepting an empty list has to reject too, rather than succeed because there is nothing to do.
  for (const work of [
    chats.enableE2EE(chatId),
    chats.acceptKeys([]),
    chats.setPinned(chatId, true),
  ]) {
    await expect(work).rejects.toMatchObject({ name: 'AbortError' });
  }
});
