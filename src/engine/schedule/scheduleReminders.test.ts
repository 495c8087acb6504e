/*
 * Drives the reminder, wake and background-task functions against an in-memory phone: both
 * platform modules are replaced by mocks that read and write one shared record. The fake clock
 * starts at a fixed moment, so expected times are plain sums. The sync and wake functions return
 * before their queued work is done, so the tests advance the clock by zero to let the promises
 * settle before they look at the record.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  scheduleSendTask,
  setScheduleSender,
  syncScheduleReminders,
  wakeForSchedule,
} from './scheduleReminders';

/**
 * Must be hoisted, because Vitest moves the mock factories above the imports, where an ordinary
 * constant would not be initialised yet.
 */
const phone = vi.hoisted(() => ({
  scheduled: new Map<string, number>(),
  shown: new Set<string>(),
  wakes: [] as (number | 'cancelled')[],
}));

vi.mock('#/platform/timedWake', () => ({
  timedWake: {
    set: async (at: number) => void phone.wakes.push(at),
    cancel: async () => void phone.wakes.push('cancelled'),
  },
}));

vi.mock('#/platform/notifications', () => ({
  notifications: {
    scheduled: async () => [...phone.scheduled.keys()].map((id) => ({ id })),
    shown: async () => [...phone.shown].map((id) => ({ id, data: {} })),
    cancel: async (id: string) => void phone.scheduled.delete(id),
    dismiss: async (id: string) => void phone.shown.delete(id),
    schedule: async ({ id, at }: { id: string; at: number }) => void phone.scheduled.set(id, at),
  },
}));

const NOW = Date.parse('2026-03-02T10:00:00Z');
const MINUTE = 60_000;
const waiting = (id: string, inMs: number) => ({ id, sendAt: new Date(NOW + inMs).toISOString() });

beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

test('schedules a reminder four minutes after each waiting message, and cancels others', async () => {
  phone.scheduled = new Map([
    ['qm-scheduled-sent', NOW],
    ['other', NOW],
  ]);
  // The shown reminder for "late" stays because that message is still waiting, while "failed" is
  // no longer in the list and is dismissed. Ids without the prefix are left alone.
  phone.shown = new Set(['qm-scheduled-late', 'qm-scheduled-failed', 'message']);
  // The second call must not overtake the first.
  const late = waiting('late', -5 * MINUTE);
  // "late" was due five minutes ago, so its reminder time is one minute in the past and nothing
  // new is scheduled for it.
  syncScheduleReminders([waiting('moved', MINUTE), late]);
  syncScheduleReminders([waiting('moved', 5 * MINUTE), late]);
  await vi.advanceTimersByTimeAsync(0);
  expect([...phone.scheduled]).toEqual([
    ['other', NOW],
    ['qm-scheduled-moved', NOW + 9 * MINUTE],
  ]);
  expect([...phone.shown]).toEqual(['qm-scheduled-late', 'message']);
});

test('wakes the app after the next message is due, and again while one is overdue', async () => {
  // A time equal to now does not count as ahead, so "a" is the next one: one minute plus 1500 ms.
  // With only "due" left the wake is a minute from now, and with no readable time it is cancelled.
  wakeForSchedule([waiting('b', 2 * MINUTE), waiting('a', MINUTE), waiting('due', 0)]);
  wakeForSchedule([waiting('due', 0), { id: 'x', sendAt: 'no time' }]);
  wakeForSchedule([{ id: 'x', sendAt: 'no time' }]);
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.wakes).toEqual([NOW + MINUTE + 1500, NOW + MINUTE, 'cancelled']);
});

test('the background task waits for its deliveries and never rejects', async () => {
  const send = vi.fn().mockRejectedValue(new Error('offline'));
  setScheduleSender(send);
  const done = vi.fn();
  void scheduleSendTask().then(done);
  await vi.advanceTimersByTimeAsync(19_000);
  expect([send.mock.calls.length, done.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(done).toHaveBeenCalled();
});
