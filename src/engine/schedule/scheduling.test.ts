/*
 * Runs simulated devices and their server through the life of a scheduled message. Messages of
 * encrypted chats wait in the device's own storage under "device-scheduled" and pass through
 * "outbox" when they are sent, while those of plain chats are left to the server. The tests kill
 * devices, move the date and break storage between these steps, then compare what both people see,
 * so that lost or doubled messages show up. Several tests also read the stored values directly,
 * because the rows alone do not tell where a message is kept.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newMessageId } from '#/base/ids';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';
import { DEVICE_SCHEDULE_LIMIT } from './deviceSchedule';

const MINUTE = 60_000;

let people: People;
beforeEach(() => {
  people = createPeople();
});
afterEach(() => people.close());

/**
 * Turns on encryption and lets three seconds pass, so that a test starts with the chat already
 * switched over.
 */
async function encryptedPair() {
  const pair = await people.pair();
  await people.during(pair.ani.chats.enableE2EE(pair.chatId));
  await people.world.pass(3000);
  return pair;
}

const inMs = (ms: number) => new Date(Date.now() + ms);
/**
 * Keeps only rows of kind "text", so that other kinds of message in the chat do not disturb the
 * comparison.
 */
const texts = (device: Device, chatId: string) =>
  device
    .row(chatId)!
    .messages.filter(({ kind }) => kind === 'text')
    .map(({ text }) => text);

test('an encrypted message goes out at its time, once, though the app was closed meanwhile', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await encryptedPair();
  const { scheduleApi } = ani.chats;
  const [first, second] = [newMessageId(), newMessageId()];
  // The spaces around the text are trimmed before it is stored. The list below is ordered by send
  // time, so the message scheduled second comes first.
  await during(scheduleApi.schedule(chatId, first, ' Good morning ', inMs(10 * MINUTE)));
  await during(scheduleApi.schedule(chatId, second, 'Too late', inMs(2 * MINUTE)));
  expect(ani.row(chatId)).toMatchObject({ scheduled: 2 });
  expect(await during(scheduleApi.scheduled(chatId))).toMatchObject([
    { id: second, body: 'Too late' },
    { id: first, body: 'Good morning' },
  ]);
  for (const device of [ani, budi]) device.kill();
  // After 18 minutes the first message is about 8 minutes late and still goes out, while the
  // second is about 16 minutes late and is marked as missed instead.
  world.shiftDate(18 * MINUTE);
  for (const device of [ani, budi]) device.start();
  await world.pass(15_000);
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(4000);
  expect([texts(ani, chatId), texts(budi, chatId)]).toEqual([['Good morning'], ['Good morning']]);
  expect(ani.row(chatId)).toMatchObject({ scheduled: 1, scheduleFailed: true });

  const again = ani.chats.scheduleApi;
  expect(await during(again.scheduled(chatId))).toMatchObject([{ id: second, failed: 'missed' }]);
  // A new time clears the failure, so the message waits again, and sendScheduled then sends it
  // without waiting for that time.
  await during(again.reschedule(second, { sendAt: inMs(2 * MINUTE) }));
  expect(ani.row(chatId)!.scheduleFailed).toBeUndefined();
  await during(again.sendScheduled(second));
  await world.pass(5000);
  expect(texts(budi, chatId)).toEqual(['Good morning', 'Too late']);
  // With nothing left, the row has no count at all rather than zero, and the stored value is
  // removed rather than kept as an empty list.
  expect([ani.row(chatId)!.scheduled, await ani.store.getMeta('device-scheduled')]).toEqual([
    undefined,
    null,
  ]);
});

test('a message is sent once if the app is killed while moving it to the outbox', async () => {
  const { world } = people;
  const { ani, budi, chatId } = await encryptedPair();
  const id = newMessageId();
  // Builds by hand the state between the two writes of a hand-off: the message is already in the
  // outbox but not yet out of the schedule. Both copies carry the same id, and it must appear only
  // once on either device.
  const sendAt = inMs(0).toISOString();
  const entry = { id, chatId, body: 'Once' };
  await ani.store.setMeta('device-scheduled', JSON.stringify([{ ...entry, sendAt }]));
  const waiting = { id, chatId, text: 'Once', createdAt: sendAt };
  await ani.store.setMeta('outbox', JSON.stringify([waiting]));
  ani.kill();
  ani.start();
  await world.pass(30_000);
  for (const device of [ani, budi]) device.open(chatId);
  await world.pass(4000);
  expect([texts(ani, chatId), texts(budi, chatId)]).toEqual([['Once'], ['Once']]);
  expect(await ani.store.getMeta('outbox')).toBeNull();
  expect(await ani.store.getMeta('device-scheduled')).toBeNull();
});

test('rejects messages that cannot be scheduled on the device', async () => {
  const { during } = people;
  const { ani, chatId } = await encryptedPair();
  // Turns the outcome into one comparable string: "taken", or else the error's code. An error
  // without a code is shown by its name, as for the unknown chat below.
  const schedule = (body: string, at: Date, chat = chatId) =>
    during(ani.chats.scheduleApi.schedule(chat, newMessageId(), body, at)).then(
      () => 'taken',
      (error) => error.code ?? error.name,
    );
  const soon = inMs(5 * MINUTE);
  expect(await schedule('  ', soon)).toBe('invalid_request');
  expect(await schedule('x'.repeat(4001), soon)).toBe('invalid_request');
  expect(await schedule('Hi', inMs(30_000))).toBe('invalid_request');
  expect(await schedule('Hi', new Date(Number.NaN))).toBe('invalid_request');
  expect(await schedule('Hi', soon, 'unknown')).toBe('NetworkError');
  // Fills the schedule to its limit straight in storage, which avoids that many separate calls.
  const full = Array.from({ length: DEVICE_SCHEDULE_LIMIT }, (_, n) => ({
    id: `m${n}`,
    chatId,
    body: 'x',
    sendAt: soon.toISOString(),
  }));
  await ani.store.setMeta('device-scheduled', JSON.stringify(full));
  expect(await schedule('Hi', soon)).toBe('schedule_limit');
  // A full schedule refuses new messages only. Changing one still works, and cancelling one lowers
  // the count by one.
  await during(ani.chats.scheduleApi.reschedule('m5', { body: 'other' }));
  await during(ani.chats.scheduleApi.cancelScheduled('m6'));
  expect(ani.row(chatId)!.scheduled).toBe(DEVICE_SCHEDULE_LIMIT - 1);
});

test('in a plain chat the server keeps and sends it', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await people.pair();
  const id = newMessageId();
  await during(ani.chats.scheduleApi.schedule(chatId, id, 'Later', inMs(2 * MINUTE)));
  await world.pass(2000);
  expect(ani.row(chatId)!.scheduled).toBe(1);
  expect(await ani.store.getMeta('device-scheduled')).toBeNull();
  // The sender is off before the message is due, so its delivery can only come from the server.
  ani.kill();
  budi.open(chatId);
  await world.pass(3 * MINUTE);
  expect(texts(budi, chatId)).toEqual(['Later']);
});

test('a new text for a message on the server is refused once its chat is encrypted', async () => {
  const { during } = people;
  const { ani, chatId } = await people.pair();
  const { scheduleApi } = ani.chats;
  const id = newMessageId();
  await during(scheduleApi.schedule(chatId, id, 'Later', inMs(60 * MINUTE)));
  await during(ani.chats.enableE2EE(chatId));
  await people.world.pass(3000);
  // Listing also records which chat the id belongs to. The change below relies on that record to
  // be refused as "e2ee_required" rather than as "not_found".
  expect(await during(scheduleApi.scheduled(chatId))).toMatchObject([{ id }]);
  // Takes the earlier requests off the record, since scheduling and listing did reach the server.
  // The empty result below then covers the refused change alone.
  await people.requests(/./);
  const change = during(scheduleApi.reschedule(id, { body: 'A secret' }));
  await expect(change).rejects.toMatchObject({ code: 'e2ee_required' });
  expect(await people.requests(/scheduled/)).toEqual([]);
});

test('a change comes too late once the device has sent the message, and never reaches the server', async () => {
  const { world, during } = people;
  const { ani, budi, chatId } = await encryptedPair();
  const { scheduleApi } = ani.chats;
  budi.open(chatId);
  const ids = [newMessageId(), newMessageId()];
  for (const id of ids) {
    await during(scheduleApi.schedule(chatId, id, 'Old', inMs(2 * MINUTE)));
  }
  await people.requests(/./);
  const change = { body: 'A secret' };
  const [sentFirst, sentMeanwhile] = ids as [string, string];
  // The first message is fully sent before its change begins. For the second, sending is started
  // but not awaited, so the change and the cancellation meet a send in progress. The order of
  // these calls is what the test is about.
  await during(scheduleApi.sendScheduled(sentFirst));
  const changes = [scheduleApi.reschedule(sentFirst, change)];
  const sending = scheduleApi.sendScheduled(sentMeanwhile);
  changes.push(scheduleApi.reschedule(sentMeanwhile, change));
  const cancelling = scheduleApi.cancelScheduled(sentMeanwhile);
  const results = await during(Promise.allSettled([...changes, cancelling, sending]));
  // The results follow the array above: both changes, the cancellation, then the send, which alone
  // succeeds.
  expect(results).toMatchObject([
    { reason: { code: 'not_found' } },
    { reason: { code: 'not_found' } },
    { reason: { code: 'not_found' } },
    { status: 'fulfilled' },
  ]);
  expect(await people.requests(/scheduled/)).toEqual([]);
  await world.pass(5000);
  expect(texts(budi, chatId)).toEqual(['Old', 'Old']);
});

test.each([
  ['right away', 0],
  ['after a restart', 20],
])('what a full storage kept in the schedule is cancelled or changed %s', async (_, offMinutes) => {
  const { world, during } = people;
  const { ani, budi, chatId } = await encryptedPair();
  const ids = [newMessageId(), newMessageId(), newMessageId()] as const;
  for (const id of ids) {
    await during(ani.chats.scheduleApi.schedule(chatId, id, 'Old', inMs(2 * MINUTE)));
  }
  const { setMeta } = ani.store;
  // Only writes of the schedule fail, while the outbox can still be written. Messages that fall
  // due are therefore kept in the outbox but cannot be taken out of the schedule.
  ani.store.setMeta = async (key, value) => {
    if (key === 'device-scheduled') throw new Error('database or disk is full');
    await setMeta(key, value);
  };
  await world.pass(3 * MINUTE);
  expect(await ani.store.getMeta('outbox')).toContain(ids[2]);
  const restart = async () => {
    ani.kill();
    ani.start();
    await world.pass(15_000);
  };
  if (offMinutes > 0) {
    ani.kill();
    world.shiftDate(offMinutes * MINUTE);
    await restart();
  }
  // Storage works again from here, so the changes below can be saved while the ids may still be
  // present in both places.
  ani.store.setMeta = setMeta;
  const { cancelScheduled, reschedule } = ani.chats.scheduleApi;
  const [cancelled, moved, reworded] = ids;
  await during(cancelScheduled(cancelled));
  await during(reschedule(moved, { sendAt: inMs(5 * MINUTE) }));
  await during(reschedule(reworded, { body: 'New', sendAt: inMs(2 * MINUTE) }));
  await restart();
  budi.open(chatId);
  await world.pass(MINUTE);
  // A minute after the restart nothing has gone out, so no copy left in the outbox was sent with
  // the old text or at the old time.
  expect([texts(ani, chatId), texts(budi, chatId)]).toEqual([[], []]);
  await world.pass(5 * MINUTE);
  // "New" was moved to two minutes ahead and "Old" to five, which gives this order. The cancelled
  // message never appears.
  expect(texts(budi, chatId)).toEqual(['New', 'Old']);
});
