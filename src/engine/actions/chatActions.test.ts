/*
 * Runs chat actions on simulated devices and checks what their rows show while a request is slow,
 * refused or lost, and after it. A test takes its devices from `people`, sets up trouble with
 * `service.control`, `network.conditions` or a wrapped `fetch`, and acts through `chats`. Calls to
 * `ani.api` go past those actions, to read the server's values or to make a change the actions
 * don't know of. `world.pass` lets time go on between steps, so its numbers must fit the delays
 * that a test has set.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sleep } from '#/base/retry';
import type { ChatRow } from '#/model/records';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import { createPeople, type People } from '#test/simulation/people';

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

test('two quick changes of the history settings do not undo each other', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const { setRetention, setStorage } = ani.chats;
  // Both calls start before either has an answer. The second must build on what the first one
  // sent, (86400, 'device'), or its request would put the old retention back.
  await during(Promise.all([setRetention(chatId, 86_400), setStorage(chatId, 'device')]));
  await during(setRetention(chatId, 604_800));
  await world.pass(3000);
  const settings = async () => (await during(ani.api.conversation(chatId)))!.settings;
  expect(await settings()).toMatchObject({ retention: 604_800, storage: 'device' });
  // Changed elsewhere since: the next change here leaves that alone.
  await during(ani.api.setSettings(chatId, 604_800, 'server'));
  await world.pass(3000);
  // Less than 30 seconds have gone by since the last save, so the saver still remembers its own
  // values. It must nevertheless start from the list's (604800, 'server'), which is none of the
  // outdated pairs, and send (0, 'server').
  await during(setRetention(chatId, 0));
  expect(await settings()).toMatchObject({ retention: 0, storage: 'server' });
});

test('a refused flag is reverted, unless the user has changed it again', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const refuseOnce = () =>
    world.service.control('/fault', { path: '*/chat-pin', status: 403, code: 'forbidden' });
  await refuseOnce();
  const pinned = ani.chats.setPinned(chatId, true);
  // Nothing is awaited between the call and this check, so the flag must be shown synchronously.
  expect(ani.row(chatId)!.pinned).toBe(true);
  await expect(during(pinned)).rejects.toMatchObject({ status: 403 });
  // Undefined rather than false, because switching a flag off removes the property from the row.
  expect(ani.row(chatId)!.pinned).toBeUndefined();

  await refuseOnce();
  // Both changes are made before the first is refused. That refusal no longer belongs to the
  // newest change, so it must not touch the row, and the accepted `true` stays.
  const results = [false, true].map((on) => ani.chats.setPinned(chatId, on));
  await during(Promise.allSettled(results));
  await world.pass(3000);
  expect(ani.row(chatId)!.pinned).toBe(true);
});

test('a flag changed while offline goes back to the value on the server', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  const muting = ani.chats.setMuted(chatId, true);
  expect(ani.row(chatId)!.muted).toBe(true);
  await expect(during(muting)).rejects.toMatchObject({ name: 'NetworkError' });
  expect(ani.row(chatId)!.muted).toBeUndefined();
  // The changes overlap, and only the first one notes the server's value. A revert after the
  // second goes back to that value, not to what the first one had shown.
  await during(Promise.allSettled([true, false].map((on) => ani.chats.setPinned(chatId, on))));
  expect(ani.row(chatId)!.pinned).toBeUndefined();
});

test.each<
  [string, (device: Device, chat: ChatRow) => Promise<void> | void, (row: ChatRow) => unknown]
>([
  ['pinned', (device, { id }) => device.chats.setPinned(id, true), (row) => row.pinned],
  ['archived', (device, { id }) => device.chats.setArchived(id, true), (row) => row.archived],
  ['muted', (device, { id }) => device.chats.setMuted(id, true), (row) => row.muted],
  [
    'blocked',
    (device, { id, memberIds }) => device.chats.setBlocked(id, memberIds[0]!, true),
    (row) => row.blocked,
  ],
  [
    'given a reaction',
    (device, { id, messages: [first] }) => device.chats.react(id, first!.id, '👍', first!.seq),
    (row) => row.messages[0]?.reactions?.['👍']?.length === 1,
  ],
])('on a slow line, a chat that was just %s does not jump back', async (_, change, isShown) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  // The reaction case needs a message in the row to react to.
  await during(budi.chats.send(chatId, 'Hello'));
  ani.open(chatId);
  await world.pass(4000);
  for (const path of ['*-pin', '*/archive', '*/mute', '*/blocks/*', '*/reactions*']) {
    await world.service.control('/fault', { path, delayMs: 5000 });
  }
  world.network.conditions = { ...RELIABLE, maxDelayMs: 1000 };
  // Not awaited, because the loop has to watch the row while the request is under way. `react`
  // returns no promise, hence the `Promise.resolve`.
  Promise.resolve(change(ani, ani.row(chatId)!)).catch(() => {});
  const seen = new Set<unknown>();
  for (let turn = 0; turn < 100; turn++) {
    // Once in ten turns, so about every second, a message goes out under an id of its own, and the
    // chat keeps changing while the slow answer is awaited.
    if (turn % 10 === 0)
      void ani.api.send(chatId, `message000${turn}`, 'Are you there?').catch(() => {});
    // The first sample is taken before any time passes, and 100 turns of 100 ms reach well beyond
    // the delay of 5000 ms. The set therefore covers the row before, during and after the answer,
    // and a single flicker would add a second value.
    seen.add(isShown(ani.row(chatId)!));
    await world.pass(100);
  }
  expect([...seen]).toEqual([true]);
});

test('what the user undid on another device, before the late answer came, is not shown for good', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const tablet = await people.phone('Ani', '+628110000001', 'tablet');
  await during(ani.chats.send(chatId, 'Hello'));
  for (const device of [ani, tablet]) device.open(chatId);
  await world.pass(3000);
  const { network } = world;
  const { fetch } = network;
  // Delays the answer and not the request: the server has taken the change before the three
  // seconds begin. The tablet uses the same account, so the device header tells the two apart.
  network.fetch = async (address, init) => {
    const answer = await fetch(address, init);
    const isHers = new Headers(init?.headers).get('X-Device') === ani.id;
    if (isHers && /chat-pin|reactions/.test(address)) await sleep(3000);
    return answer;
  };
  const shown = ({ pinned, messages }: ChatRow) => [pinned, messages[0]!.reactions];
  // The phone sets both at 0 ms and the tablet undoes them at 1000 ms, while the phone's answers
  // are held until after 3000 ms. Those late answers report success for something that is no
  // longer true.
  for (const on of [true, false]) {
    const device = on ? ani : tablet;
    const { id, seq } = device.row(chatId)!.messages[0]!;
    void device.chats.setPinned(chatId, on);
    device.chats.react(chatId, id, '👍', seq, !on);
    await world.pass(1000);
    expect(shown(device.row(chatId)!)).toEqual(
      on ? [true, { '👍': ['me'] }] : [undefined, undefined],
    );
  }
  await world.pass(9000);
  expect(shown(ani.row(chatId)!)).toEqual([undefined, undefined]);
});

test('a refused flag does not hide what the user did on another device meanwhile', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  const tablet = await people.phone('Ani', '+628110000001', 'tablet');
  // `times: 1` uses the refusal up on the phone's request, so the tablet's pin is accepted.
  const refusal = { path: '*/chat-pin', status: 403, times: 1, delayMs: 4000 };
  await world.service.control('/fault', refusal);
  // The rejection is caught here because the promise is not awaited until later.
  const refused = ani.chats.setPinned(chatId, true).catch(() => {});
  await world.pass(500);
  await during(tablet.chats.setPinned(chatId, true));
  await during(refused);
  await world.pass(3000);
  // The phone noted "not pinned" before its request, so its own revert would hide the tablet's
  // pin. A list read after the refusal has to bring it back.
  expect(ani.row(chatId)!.pinned).toBe(true);
});

test('the last of two quick changes wins, however slow the first one was', async () => {
  const { world, during } = people;
  const { ani, chatId } = await people.pair();
  for (const id of ['message00001', 'message00002']) await during(ani.api.send(chatId, id, 'Hi'));
  for (const path of ['*/mute', '*/pin']) {
    await world.service.control('/fault', { method: 'PUT', path, delayMs: 3000 });
  }
  void ani.chats.setMuted(chatId, true);
  // No pinned id is passed, so this id itself is sent. Passing the same id as the pinned one would
  // send an empty id instead.
  ani.chats.pin(chatId, 'message00001');
  // After 500 ms the first requests are still held, so the second changes have to wait for their
  // turn and reach the server last.
  await world.pass(500);
  void ani.chats.setMuted(chatId, false);
  ani.chats.pin(chatId, 'message00002');
  await world.pass(10_000);
  expect(ani.row(chatId)!.muted).toBeFalsy();
  expect(ani.row(chatId)!.pinnedMessageId).toBe('message00002');
});

test('the last of two quick renames wins, however slow the first one was', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const groupId = await during(ani.chats.createGroup('Trip', [budi.userId]));
  await world.pass(1000);
  await world.service.control('/fault', { path: '*/title', delayMs: 3000 });
  const first = ani.chats.rename(groupId, 'Beach');
  await world.pass(500);
  // `Promise.all` also demands that the overtaken rename resolves instead of rejecting.
  await during(Promise.all([first, ani.chats.rename(groupId, 'Mountains')]));
  await world.pass(3000);
  expect([ani, budi].map((one) => one.row(groupId)?.name)).toEqual(['Mountains', 'Mountains']);
});

test('a person without a chat can be blocked, and a failure reaches the caller', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  // With an empty chat id there is no row to show or revert the flag; the request depends on the
  // user id alone.
  await during(ani.chats.setBlocked('', budi.userId, true));
  expect(await during(ani.api.blocked())).toMatchObject([{ id: budi.userId }]);
  world.network.conditions = { ...RELIABLE, lostRequests: 1 };
  const unblocking = ani.chats.setBlocked('', budi.userId, false);
  await expect(during(unblocking)).rejects.toMatchObject({ name: 'NetworkError' });
});

test('the row shows a new name, with its spaces normalised, once the server has it', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  // The blank description is skipped on creation, so no request is made for it.
  const group = await during(ani.chats.createGroup('Old', [budi.userId], ' '));
  await world.pass(1000);
  const renaming = ani.chats.rename(group, '  New   name ');
  // Unlike a flag, a name must not be shown early.
  expect(ani.row(group)!.name).toBe('Old');
  await during(renaming);
  expect(ani.row(group)!.name).toBe('New name');
  await during(ani.chats.setAbout(group, 'About'));
  expect(ani.row(group)!.bio).toBe('About');
  // A blank text removes `bio` from the row instead of leaving an empty string.
  await during(ani.chats.setAbout(group, '  '));
  expect(ani.row(group)!.bio).toBeUndefined();
});

test('a failed leave keeps the group; a successful one drops its pending work too', async () => {
  const { world, during } = people;
  const { ani, budi } = await people.pair();
  const group = await during(ani.chats.createGroup('Group', [budi.userId]));
  await world.pass(2000);
  await world.service.control('/fault', { method: 'DELETE', path: '*', status: 503 });
  await expect(during(budi.chats.leave(group))).rejects.toMatchObject({ status: 503 });
  await world.pass(2000);
  expect(budi.row(group)).toMatchObject({ name: 'Group' });
  const entry = { id: 'm1', chatId: group, body: 'x', sendAt: new Date().toISOString() };
  // Written straight to the store, so that the successful leave has a scheduled message to drop.
  await budi.store.setMeta('device-scheduled', JSON.stringify([entry]));
  await during(budi.chats.leave(group));
  // `leave` does not wait for the pending work to be dropped, so this needs time of its own.
  await world.pass(4000);
  expect([budi.row(group), await budi.store.getMeta('device-scheduled')]).toEqual([
    undefined,
    null,
  ]);
});

test('others see who is typing, for six seconds after the last signal', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await people.pair();
  // Reads off the requests made while pairing, so that the counts below start from here.
  await people.requests(/./);
  for (let keys = 0; keys < 5; keys++) {
    ani.chats.typing(chatId);
    await world.pass(500);
  }
  // Five keys within 2.5 seconds cause one request, sent at the first key. Six seconds count from
  // that signal: at 4.5 seconds the name is still shown, at 7 it is gone.
  expect(await people.requests(/typing/)).toHaveLength(1);
  expect(budi.row(chatId)!.typing).toBe('Ani');
  await world.pass(2000);
  expect(budi.row(chatId)!.typing).toBe('Ani');
  await world.pass(2500);
  expect(budi.row(chatId)!.typing).toBeUndefined();
  ani.chats.typing(chatId);
  await world.pass(500);
  expect(budi.row(chatId)!.typing).toBe('Ani');
  ani.chats.stopTyping(chatId);
  ani.chats.stopTyping(chatId);
  await world.pass(500);
  expect(budi.row(chatId)!.typing).toBeUndefined();
  // One for the new typing signal and one for the first stop; the repeated stop sends nothing.
  expect(await people.requests(/typing/)).toHaveLength(2);
});
