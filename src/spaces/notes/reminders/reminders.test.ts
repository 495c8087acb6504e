/*
 * Runs the reminder queue and the space follower against a phone that lives in memory, on a fake
 * clock that starts at 0. `setUp` gives each test its own phone, queue and signed-in account, and
 * aborting the account's signal signs the user out. Most tests call the queue directly, while the
 * last one drives it through the follower with a faked `load`. Time moves only when a test
 * advances it, so a call that waits for a retry or a dialog has to be kept as a promise, then the
 * clock moved, and only then awaited.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '#/base/retry';
import type { ChatRow } from '#/model/records';
import type { LocalNotification, Notifications, Permission } from '#/platform/notifications.types';
import { createReminderQueue } from './reminderQueue';
import { createSpaceFollower } from './spaceFollower';

const HOUR = 3_600_000;
/**
 * The clock starts at 0, so the hours are also absolute times, and a negative number gives a task
 * that is already past.
 */
const inHours = (taskId: string, hours: number) => ({ taskId, at: hours * HOUR });
/**
 * With 0 it lets timers that are already due and the promises behind them run, without moving the
 * clock.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

function setUp(permission: Permission = 'granted') {
  const scheduled = new Map<string, LocalNotification>();
  const shown = new Set<string>();
  // The members wrapped in `vi.fn` are those that tests count, clear or override.
  const phone = {
    scheduled: vi.fn(async () => [...scheduled.values()]),
    schedule: vi.fn(async (one: LocalNotification) => void scheduled.set(one.id, one)),
    cancel: async (id: string) => void scheduled.delete(id),
    shown: async () => [...shown].map((id) => ({ id, data: {} })),
    dismiss: async (id: string) => void shown.delete(id),
    permission: vi.fn(async () => permission),
    ask: vi.fn(async () => permission),
    channel: async () => {},
  };
  const account = new AbortController();
  const session = () => ({ userId: 'ani', signal: account.signal });
  const queue = createReminderQueue(phone as Partial<Notifications> as Notifications, session);
  // Sorted, because a rescheduled reminder moves to the end of the map.
  return { phone, queue, account, shown, ids: () => [...scheduled.keys()].sort() };
}

// "same" keeps its time and is left alone. "moved" goes from hour 2 to hour 5, so it is cancelled
// and scheduled again. "done" is missing from the new plan and is cancelled, and "past" is never
// scheduled.
test('a new plan touches only the reminders that differ, and only in its space', async () => {
  const { phone, queue, shown, ids } = setUp();
  await queue.syncSpaceReminders('s2', [inHours('other', 1)]);
  await queue.syncSpaceReminders('s1', [
    inHours('same', 1),
    inHours('moved', 2),
    inHours('done', 3),
  ]);
  shown.add('qm-task-s1-fired').add('message');
  // Forgets the calls of the first two plans, so that the check below sees only what the third one
  // scheduled.
  phone.schedule.mockClear();
  await queue.syncSpaceReminders('s1', [
    inHours('same', 1),
    inHours('moved', 5),
    inHours('past', -1),
  ]);
  expect(ids()).toEqual(['qm-task-s1-moved', 'qm-task-s1-same', 'qm-task-s2-other']);
  expect(phone.schedule.mock.calls).toMatchObject([
    [{ at: 5 * HOUR, data: { conversationId: 's1', kind: 'task' } }],
  ]);
  expect([...shown]).toEqual(['message']);
  await queue.pruneSpaceReminders(['s2']);
  expect(ids()).toEqual(['qm-task-s2-other']);
});

// All three calls start before any of them finishes. The second aborts the first. The third is
// refused for its user before it touches the running job, so the second still applies.
test('a newer plan replaces one that has not finished, and another user is refused', async () => {
  const { queue, ids } = setUp();
  const results = await Promise.all([
    queue.syncSpaceReminders('s1', [inHours('old', 1)]),
    queue.syncSpaceReminders('s1', [inHours('new', 1)]),
    queue.syncSpaceReminders('s1', [], { userId: 'budi' }),
  ]);
  expect(results).toEqual(['cancelled', 'applied', 'cancelled']);
  expect(ids()).toEqual(['qm-task-s1-new']);
});

test('a failing phone is tried four times, while other spaces go on', async () => {
  const { phone, queue } = setUp();
  phone.schedule.mockRejectedValue(new Error('busy'));
  const result = queue.syncSpaceReminders('s1', [inHours('a', 1)]);
  expect(await queue.clearSpaceReminders('s2')).toBe('applied');
  // The tries come at 0, 2,000, 12,000 and 42,000 ms, so one millisecond before the last there
  // have been three.
  await settle(41_999);
  expect(phone.schedule).toHaveBeenCalledTimes(3);
  await settle(1);
  expect(await result).toBe('failed');
});

test('signing out removes every reminder, also when the first try fails', async () => {
  const { phone, queue, account, ids } = setUp();
  await queue.syncSpaceReminders('s1', [inHours('a', 1)]);
  // The plan for s2 is aborted before it reads the phone, so this single rejection hits the
  // removal of all reminders, which succeeds on its retry after 2,000 ms.
  phone.scheduled.mockRejectedValueOnce(new Error('busy'));
  const late = queue.syncSpaceReminders('s2', [inHours('b', 1)]);
  account.abort();
  await settle(2000);
  expect([await late, await queue.syncSpaceReminders('s1', [inHours('a', 1)])]).toEqual([
    'cancelled',
    'cancelled',
  ]);
  expect(ids()).toEqual([]);
});

test('the permission is asked for once, and a plan waits for the answer', async () => {
  const { phone, queue } = setUp('undetermined');
  phone.ask.mockImplementation(async () => {
    await sleep(5000);
    phone.permission.mockResolvedValue('granted');
    return 'granted';
  });
  queue.askForPermission();
  queue.askForPermission();
  // Had the plan not waited for the dialog, it would have found the permission undetermined and
  // ended as denied.
  const result = queue.syncSpaceReminders('s1', [inHours('a', 1)]);
  await settle(5000);
  expect(await result).toBe('applied');
  expect(phone.ask).toHaveBeenCalledOnce();
});

test('closed spaces are loaded only for a change, a denial, unsent operations or a new time zone', async () => {
  const { phone, queue, ids } = setUp('denied');
  const space = (id: string, rev: number, spaceType = 'notes') =>
    ({ id, rev, spaceType, type: 'space', live: true }) as ChatRow;
  const loaded: string[] = [];
  const unsent = new Set<string>();
  let offline = false;
  const follower = createSpaceFollower({
    meId: 'ani',
    queue,
    withUnsent: async () => unsent,
    async load({ id, spaceType }) {
      loaded.push(id);
      return spaceType === 'notes' ? { plan: [inHours('a', 1)], offline } : undefined;
    },
  });
  // Gives the spaces loaded since the last check and empties the record, so each expectation
  // covers only its own step.
  async function loadsAfter(step: () => void) {
    step();
    await settle();
    return loaded.splice(0);
  }
  const cash = space('cash', 1, 'ledger');
  // s1 is new and loads at once. s2 is open, and the ledger has neither reminders nor unsent
  // operations.
  expect(
    await loadsAfter(() => follower.update([space('s1', 1), space('s2', 1), cash], 's2')),
  ).toEqual(['s1']);
  expect(await loadsAfter(() => follower.update([space('s1', 1), space('s2', 1), cash]))).toEqual([
    's2',
  ]);
  expect(ids()).toEqual([]);

  phone.permission.mockResolvedValue('granted');
  expect(await loadsAfter(follower.retry)).toEqual(['s1', 's2']);
  // Unsent operations are reason enough to load a space that isn't a notes space.
  unsent.add('cash');
  expect(await loadsAfter(follower.resend)).toEqual(['cash']);
  // An update without changes must not cancel the waiting resend, which loads the ledger again
  // within these 1,250 ms.
  follower.update([space('s1', 1), space('s2', 1), cash]);
  await settle(1250);
  expect(await loadsAfter(() => unsent.clear())).toEqual(['cash']);

  // Somebody writes in it: it is loaded after a quiet moment, or after a minute.
  let rev = 1;
  const edit = () => follower.update([space('s2', ++rev), cash]);
  expect(await loadsAfter(edit)).toEqual([]);
  await settle(4999);
  expect(loaded).toEqual([]);
  expect(await loadsAfter(() => void vi.advanceTimersByTime(1))).toEqual(['s2']);
  // Fifteen edits, 4 seconds apart, never leave the 5 quiet seconds. The last, at second 56, may
  // wait only the 4 seconds left of the minute, so the load comes at second 60.
  for (let second = 0; second < 60; second += 4) {
    expect(await loadsAfter(edit)).toEqual([]);
    await settle(4000);
  }
  expect(loaded.splice(0)).toEqual(['s2']);
  expect(ids()).toEqual(['qm-task-s2-a']);

  // A clock that is set back doesn't keep it waiting.
  expect(await loadsAfter(edit)).toEqual([]);
  vi.setSystemTime(Date.now() - 30_000);
  await settle(5000);
  expect(loaded.splice(0)).toEqual(['s2']);

  expect(await loadsAfter(follower.retry)).toEqual([]);
  // Another offset makes all synced revisions void, so s2 loads again although nobody changed it.
  const travel = vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(-999);
  expect(await loadsAfter(follower.retry)).toEqual(['s2']);
  travel.mockRestore();

  // What the device knows offline is scheduled, and the space is loaded again later.
  offline = true;
  expect(await loadsAfter(() => follower.update([space('s3', 1)]))).toEqual(['s3']);
  // s2 is no longer in the list, so its reminder is gone too.
  expect(ids()).toEqual(['qm-task-s3-a']);
  expect(await loadsAfter(follower.retry)).toEqual(['s3']);
});
