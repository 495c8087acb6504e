/*
 * Checks the schedule kept on the device, first the decision on a single message and then whole
 * runs over a stored list. Time stands still at NOW, so an entry is early or late only by its own
 * sendAt. The hand-over functions log or fail on purpose, which shows what the store holds at each
 * step and what remains after an error.
 */
import { expect, test } from 'vitest';
import type { DeviceScheduleEntry } from '#/engine/queues.types';
import { memoryMeta } from '#test/memoryMeta';
import { createDeviceSchedule, decide } from './deviceSchedule';

const KEY = 'device-scheduled';
const NOW = Date.parse('2026-03-02T08:00:00Z');
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/**
 * A positive lateMs makes the message overdue, a negative one puts it in the future.
 */
const entry = (id: string, lateMs: number, more = {}): DeviceScheduleEntry => ({
  id,
  chatId: 'c1',
  body: `text ${id}`,
  sendAt: new Date(NOW - lateMs).toISOString(),
  ...more,
});
const targets = new Map([
  ['c1', { blocked: false, frozen: false }],
  ['blocked', { blocked: true, frozen: false }],
  ['frozen', { blocked: false, frozen: true }],
]);
const targetOf = (chatId: string) => targets.get(chatId);
const now = () => NOW;
const check = () => {};
/**
 * Shared by the whole file and compared in full by the last test, so a discard in an earlier test
 * would show up there.
 */
const discarded: string[] = [];
const outbox = { discard: async (id: string) => void discarded.push(id) };

// The limits are 15 minutes for sending and seven days for keeping. An unknown chat is no reason
// to fail a message: it waits, and is dropped only after the seven days.
test.each([
  ['a second early', entry('a', -1000), undefined],
  ['on time', entry('a', 0), 'send'],
  ['14 minutes late', entry('a', 14 * MINUTE), 'send'],
  ['16 minutes late', entry('a', 16 * MINUTE), 'missed'],
  ['to a blocked person', entry('a', 0, { chatId: 'blocked' }), 'blocked'],
  ['to a frozen group', entry('a', 0, { chatId: 'frozen' }), 'frozen'],
  ['failed, for six days', entry('a', 6 * DAY, { failed: 'missed' }), undefined],
  ['failed, for eight days', entry('a', 8 * DAY, { failed: 'missed' }), 'drop'],
  ['of an unknown chat', entry('a', DAY, { chatId: 'x' }), undefined],
  ['of an unknown chat, for eight days', entry('a', 8 * DAY, { chatId: 'x' }), 'drop'],
])('decides on a message %s', (_, due, expected) => {
  expect(decide(due, NOW, targetOf)).toBe(expected);
});

test('a due message enters the outbox, then leaves the schedule, then is sent', async () => {
  const store = memoryMeta();
  const schedule = createDeviceSchedule(store, outbox);
  await schedule.put(entry('second', 0));
  await schedule.put(entry('first', MINUTE));
  await schedule.put(entry('later', -MINUTE));
  const log: unknown[] = [];
  const waiting = () => store.json(KEY).map(({ id }: DeviceScheduleEntry) => id);
  const handOff = async ({ id }: DeviceScheduleEntry) => {
    log.push(['handed over', id, waiting()]);
    // The returned function runs after the change of the list has ended, so its log entry no
    // longer contains the message itself.
    return () => log.push(['started', id, waiting()]);
  };
  // The second run finds the first still going and returns false at once. The first sorts by
  // sendAt, so the message stored second goes out first.
  const runs = [1, 2].map(() => schedule.runDue(now, targetOf, handOff, check));
  expect(await Promise.all(runs)).toEqual([true, false]);
  expect(log).toEqual([
    ['handed over', 'first', ['second', 'first', 'later']],
    ['started', 'first', ['second', 'later']],
    ['handed over', 'second', ['second', 'later']],
    ['started', 'second', ['later']],
  ]);
  expect(await schedule.runDue(now, targetOf, handOff, check)).toBe(false);
});

test('a message that can not be handed over stays, and does not hold up the next', async () => {
  const store = memoryMeta({ [KEY]: [entry('stuck', MINUTE), entry('fine', 0)] });
  const schedule = createDeviceSchedule(store, outbox);
  const started: string[] = [];
  const handOff = async ({ id }: DeviceScheduleEntry) => {
    if (id === 'stuck') throw new Error('conflict');
    return () => started.push(id);
  };
  // The error leaves the stuck entry in the list. The run goes on with the next message and throws
  // the first error at its end.
  await expect(schedule.runDue(now, targetOf, handOff, check)).rejects.toThrow('conflict');
  expect([started, (await schedule.list()).map(({ id }) => id)]).toEqual([['fine'], ['stuck']]);
});

test('the user may move, cancel or send a message at once, a failed one too', async () => {
  const old = entry('old', 8 * DAY, { failed: 'missed' });
  const store = memoryMeta({ [KEY]: [entry('a', DAY), entry('b', DAY), entry('c', DAY), old] });
  const schedule = createDeviceSchedule(store, outbox);
  const handOff = async () => () => {};
  // A day is beyond the 15 minutes, so a, b and c become missed. The old one has failed and is
  // past seven days, so it is dropped and discarded from the outbox.
  await schedule.runDue(now, targetOf, handOff, check);
  expect((await schedule.list()).map(({ failed }) => failed)).toEqual([
    'missed',
    'missed',
    'missed',
  ]);
  await schedule.update('a', { sendAt: entry('a', -MINUTE).sendAt, failed: undefined });
  await schedule.remove('b');
  // sendNow skips the time limits and the failed state. The two calls take turns, and the second
  // no longer finds the entry, so it returns false.
  const sent = [1, 2].map(() => schedule.sendNow('c', handOff, check));
  expect(await Promise.all(sent)).toEqual([true, false]);
  expect(await schedule.list()).toEqual([entry('a', -MINUTE)]);
  // Only a is left by now. It was discarded when it was moved and is discarded again here, while c
  // was handed over and so never discarded.
  await schedule.dropChat('c1');
  expect(store.json(KEY)).toBeNull();
  // A hand-over that failed may have left each of them in the outbox.
  expect(discarded).toEqual(['old', 'a', 'b', 'a']);
});
