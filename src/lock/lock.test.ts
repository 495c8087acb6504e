/*
 * Tests the rules for PINs and the lock that reacts to the app being left. The PIN tests work on a
 * record in memory and pass the time in by hand. The lock tests build a lock on a fake phone, send
 * it 'background' and 'active', and move fake clocks in between. Most of them start with
 * `started`, open the app and then check whether it is locked or hidden.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppState } from '#/platform/appLife.types';
import { createLockState } from './lockState';
import { checkPin, hasPin, type PinStorage, pinHold, pinProblem, savePin } from './pin';

// The clock and the timers stand still until a test moves them, so limits can be tested to the
// millisecond.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * `stored` is the record itself, so a test can read it, damage it or put an earlier one back.
 */
function slot(text: string | null = null) {
  const stored = { text };
  const storage: PinStorage = {
    read: async () => stored.text,
    async write(next) {
      stored.text = next;
    },
  };
  return { stored, storage };
}

// Equal digits and runs up or down are weak. Steps of two pass, and so does 890123, because a run
// doesn't continue from 9 to 0. The last case has six digits, but not the ASCII ones, so its
// format is wrong.
test('which PINs are accepted', () => {
  const cases: [string, ReturnType<typeof pinProblem>][] = [
    ['111111', 'weak'],
    ['123456', 'weak'],
    ['987654', 'weak'],
    ['024680', null],
    ['890123', null],
    ['12345', 'format'],
    ['1234567', 'format'],
    ['12345a', 'format'],
    ['١٢٣٤٥٦', 'format'],
  ];
  for (const [pin, problem] of cases) expect(pinProblem(pin), pin).toBe(problem);
});

test('each failure increases the wait, the tenth blocks the PIN, and only a success resets the count', async () => {
  const { stored, storage } = slot();
  expect(await checkPin(storage, '192837', 0)).toEqual({ kind: 'none' });
  await savePin(storage, '192837');
  let now = Date.now();
  const outcomes: unknown[] = [];
  for (let n = 1; n <= 9; n++) {
    const result = await checkPin(storage, '000001', now);
    if (result.kind !== 'wrong') throw new Error(result.kind);
    outcomes.push([result.triesLeft, result.waitMs / 1000]);
    // During a wait even the right PIN is turned away without being judged, and `pinHold` reports
    // the same remaining time.
    if (result.waitMs > 0) {
      const wait = { kind: 'wait', waitMs: result.waitMs };
      expect(await checkPin(storage, '192837', now)).toEqual(wait);
      expect(await pinHold(storage, now)).toEqual(wait);
    }
    // This goes exactly to the end of the wait, where the next try must be judged again.
    now += result.waitMs;
  }
  // Four failures cost nothing but tries. The fifth starts the waits at 30 seconds, and the ninth
  // reaches 900.
  expect(outcomes).toEqual([
    [4, 0],
    [3, 0],
    [2, 0],
    [1, 0],
    [0, 30],
    [0, 60],
    [0, 120],
    [0, 300],
    [0, 900],
  ]);
  expect(await pinHold(storage, now)).toBeNull();
  // The record with nine failures is kept, so that the tenth try can be played twice: once with a
  // wrong PIN, which blocks even the right one, and once with the right PIN, which resets the
  // count.
  const before = stored.text;
  expect(await checkPin(storage, '000001', now)).toEqual({ kind: 'blocked' });
  expect(await checkPin(storage, '192837', now)).toEqual({ kind: 'blocked' });

  stored.text = before;
  expect(await checkPin(storage, '192837', now)).toEqual({ kind: 'ok' });
  expect(JSON.parse(stored.text ?? '')).toMatchObject({ fails: 0, until: 0 });
});

test('a damaged record blocks the PIN, and an excessive wait is shortened', async () => {
  // The three records are no JSON, another version, and a count of failures that is a string. None
  // may pass as "no PIN set", so `hasPin` still says true.
  for (const text of ['broken', '{"v":2}', '{"v":1,"salt":"","hash":"","fails":"0","until":0}']) {
    const { storage } = slot(text);
    expect(await checkPin(storage, '192837', 0)).toEqual({ kind: 'blocked' });
    expect(await hasPin(storage)).toBe(true);
  }
  const { stored, storage } = slot();
  await savePin(storage, '192837');
  // With the time at 0, this record asks for a wait of an hour. It is cut to the longest regular
  // wait, 900 seconds, and the shorter end is written back.
  stored.text = JSON.stringify({ ...JSON.parse(stored.text ?? ''), until: 3_600_000 });
  expect(await checkPin(storage, '192837', 0)).toEqual({ kind: 'wait', waitMs: 900_000 });
  expect(JSON.parse(stored.text).until).toBe(900_000);
  // `savePin` checks the PIN itself and doesn't rely on its caller having asked `pinProblem`.
  await expect(savePin(storage, '111111')).rejects.toThrow('this PIN is not accepted');
});

/**
 * Creates a lock with fakes for the stored setting, the app state and the recent-apps thumbnail.
 */
function phone(setting: string | null, answerMs = 0) {
  // `fails` is the number of reads that will still throw.
  const stored = { setting, hidden: false, fails: 0 };
  const floating = { isAllowed: false, isOn: false, onCallEnd() {} };
  // The lock's listener replaces this function, so the returned `notify` looks it up at each call.
  let notify = (_state: AppState) => {};
  const lock = createLockState({
    storage: {
      async read() {
        // Even with 0 ms the answer needs the fake timers to advance.
        await new Promise((resolve) => setTimeout(resolve, answerMs));
        if (stored.fails-- > 0) throw new Error('no answer');
        return stored.setting;
      },
      async write(text) {
        stored.setting = text;
      },
      async forget() {
        stored.setting = null;
      },
    },
    appLife: {
      onState(listener) {
        notify = listener;
        return () => {};
      },
    },
    floatingWindow: {
      isPipEnabled: () => floating.isAllowed,
      isInPip: () => floating.isOn,
      onPipDisabled(listener) {
        floating.onCallEnd = listener;
        return () => {};
      },
    },
    hideRecentsPicture(hidden) {
      stored.hidden = hidden;
    },
    // The fake never ends a prompt by itself, so a lost prompt must be ended by the lock.
    cancelPrompt() {},
  });
  // Only the settable clock moves here. No timer fires between leaving and returning, and the
  // running clock stands still.
  const away = (ms: number) => {
    notify('background');
    vi.setSystemTime(Date.now() + ms);
    notify('active');
  };
  // In this order: locked, setting unread, time-out in seconds, thumbnail hidden.
  const now = () => [lock.isLocked(), lock.isUnread(), lock.seconds(), stored.hidden];
  return { lock, stored, floating, away, now, notify: (state: AppState) => notify(state) };
}

async function started(setting: string | null, answerMs = 0, fails = 0) {
  const it = phone(setting, answerMs);
  it.stored.fails = fails;
  // Awaiting `init` right here would hang, because the read needs the timers to move first. Three
  // seconds are enough for it to end even if the storage hasn't answered.
  const ready = it.lock.init();
  await vi.advanceTimersByTimeAsync(3000);
  await ready;
  return it;
}

test('locked until the setting is known', async () => {
  // Each of these means that the lock is off, whereas '0' below is a lock without any delay.
  for (const off of [null, '', '-1', 'abc']) {
    expect((await started(off)).now()).toEqual([false, false, null, false]);
  }
  expect((await started('60')).now()).toEqual([true, false, 60, true]);
  expect((await started('0')).now()).toEqual([true, false, 0, true]);
  // The first read throws, and a repeated one must still deliver the 300.
  expect((await started('300', 0, 1)).now()).toEqual([true, false, 300, true]);

  // The answer takes 5 seconds. After 3 the app is still locked and the setting unread; 2 more
  // bring the answer that there is no lock, and the app opens.
  const late = await started(null, 5000);
  expect(late.now()).toEqual([true, true, null, true]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(late.now()).toEqual([false, false, null, false]);
});

test('locks when left for long enough, whatever happens to the clock', async () => {
  const { lock, away, notify, now } = await started('60');
  const lockedAfter = (ms: number) => {
    lock.open();
    away(ms);
    return lock.isLocked();
  };
  // The limit itself already locks: 60,000 ms does, 59,999 doesn't. A clock that was set back
  // counts as an endless absence.
  expect([59_999, 60_000, -3_600_000].map(lockedAfter)).toEqual([false, true, true]);

  lock.open();
  const left = Date.now();
  notify('background');
  await vi.advanceTimersByTimeAsync(60_000);
  // The settable clock now shows 1 second of absence and the running one 60. The longer time
  // counts.
  vi.setSystemTime(left + 1000);
  notify('active');
  expect(lock.isLocked()).toBe(true);

  lock.open();
  const asked = lock.prompt(async () => {
    away(120_000);
    return true;
  });
  // The first prompt is still open, so this one is refused without being asked.
  expect(await lock.prompt(async () => true)).toBe(false);
  // A passed prompt clears the departure, so the 120 seconds away don't lock.
  expect(await asked).toBe(true);
  expect(lock.isLocked()).toBe(false);

  // With time-out 0 the lock closes on leaving, not on the return.
  await lock.set(0);
  notify('background');
  expect(lock.isLocked()).toBe(true);
  await lock.forget();
  expect(now()).toEqual([false, false, null, false]);
});

test('the app is hidden from leaving until the return has been judged', async () => {
  const { lock, notify } = await started('60');
  lock.open();
  notify('background');
  expect([lock.isHidden(), lock.isLocked()]).toEqual([true, false]);
  notify('active');
  expect(lock.isHidden()).toBe(false);
  // With the lock off, leaving hides nothing.
  await lock.set(null);
  notify('background');
  expect(lock.isHidden()).toBe(false);
});

test('a permission question is no absence, unless the user leaves behind it', async () => {
  const { lock, notify, away } = await started('0');
  const ask = (run: () => void) => lock.duringQuestion(async () => run());
  lock.open();
  // The system shows the second question when the first has been answered.
  await lock.duringQuestion(async () => {
    // With time-out 0 this pause would lock at once, but an open question explains it.
    notify('background');
    expect(lock.isHidden()).toBe(false);
    await ask(() => notify('active'));
    // The outer question is still open, so these 5 seconds fall within the 60 that a question may
    // take.
    away(5000);
  });
  expect(lock.isHidden()).toBe(false);
  // The full 60 seconds use up the time of a question, so the return locks.
  await ask(() => away(60_000));
  expect(lock.isLocked()).toBe(true);

  lock.open();
  // A permission that was granted before is no question.
  await ask(() => notify('background'));
  // The request ended while the app was in the background, so the pause is judged as leaving.
  expect(lock.isLocked()).toBe(true);

  notify('active');
  lock.open();
  // Android never answers this one.
  void lock.duringQuestion(() => new Promise(() => {}));
  away(5000);
  expect(lock.isLocked()).toBe(false);
  // A second after the return, the unanswered question no longer excuses the next pause.
  await vi.advanceTimersByTimeAsync(1000);
  notify('background');
  expect(lock.isLocked()).toBe(true);
});

test('a floating window that fills the screen again is a return, even without an event', async () => {
  const { lock, floating, away, notify } = await started('60');
  Object.assign(floating, { isAllowed: true, isOn: true });
  lock.open();
  // The phone reports 'active' while the window still floats. That is no return yet, so the 120
  // seconds aren't judged and the lock keeps looking.
  away(120_000);
  await vi.advanceTimersByTimeAsync(1000);
  expect(lock.isLocked()).toBe(false);
  // No event follows. A later look finds the full window and judges the absence from its start.
  floating.isOn = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(lock.isLocked()).toBe(true);

  // Closing the floating window is no return, so the time away keeps counting.
  lock.open();
  floating.isOn = true;
  away(1000);
  // The departure from before is kept, so by the return 61 seconds have passed, not 60.
  notify('background');
  floating.isOn = false;
  await vi.advanceTimersByTimeAsync(60_000);
  notify('active');
  expect(lock.isLocked()).toBe(true);
});

test('a floating call stays open until it ends or its window fills the screen', async () => {
  const { lock, floating, notify } = await started('0');
  async function float() {
    lock.open();
    floating.isAllowed = true;
    // A floating window is allowed and may still be about to appear, so the lock holds off for up
    // to 2.2 seconds. Here the window shows up after one.
    notify('background');
    await vi.advanceTimersByTimeAsync(1000);
    floating.isOn = true;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(lock.isHidden()).toBe(false);
  }
  await float();
  // The window can report itself as floating for a moment longer.
  notify('active');
  expect(lock.isLocked()).toBe(false);
  floating.isOn = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(lock.isLocked()).toBe(true);

  await float();
  // The window itself stays on, but without its call it doesn't keep the app open. The event alone
  // must lock, with no timer moved.
  floating.isAllowed = false;
  floating.onCallEnd();
  expect(lock.isLocked()).toBe(true);
});

// With time-out 0 a prompt lends the pause 60 seconds, which explains 59,999 and 60,000. That
// holds only if the user is back before the prompt ends; otherwise the extra time is gone and 1 ms
// is enough. With time-out 60 the usual limit applies either way.
test.each([
  // time-out, time away, back before the prompt ends, locked afterwards
  ['60', 59_999, true, false],
  ['60', 60_000, true, true],
  ['0', 59_999, true, false],
  ['0', 60_000, true, true],
  ['60', 59_999, false, false],
  ['60', 60_000, false, true],
  ['0', 1, false, true],
])('leaving during a failed prompt: %s s, away %i ms', async (setting, ms, isBack, isLocked) => {
  const { lock, notify } = await started(setting);
  lock.open();
  await lock.prompt(async () => {
    notify('background');
    vi.setSystemTime(Date.now() + ms);
    if (isBack) notify('active');
    return false;
  });
  if (!isBack) notify('active');
  expect(lock.isLocked()).toBe(isLocked);
});

test('a prompt that Android never answers ends a second after the return', async () => {
  const { lock, notify, away } = await started('60');
  lock.open();
  const asked = lock.prompt(() => new Promise(() => {}));
  // The return starts the second that the prompt has left to answer.
  away(5000);
  await vi.advanceTimersByTimeAsync(999);
  expect(await lock.prompt(async () => true)).toBe(false);
  // Leaving again keeps the prompt, because Android answers only after a return.
  notify('background');
  // Since the first departure 5,000 + 999 + 54,000 = 59,999 ms have passed, one short of the
  // limit, so this return hides nothing.
  await vi.advanceTimersByTimeAsync(54_000);
  notify('active');
  expect(lock.isHidden()).toBe(false);
  // The prompt now fails and the absence is judged at 60,999 ms, which locks.
  await vi.advanceTimersByTimeAsync(1000);
  expect([await asked, lock.isLocked()]).toEqual([false, true]);

  lock.open();
  // This return ends without a prompt and clears the departure, so the next absence counts from
  // zero.
  away(59_000);
  expect(lock.isLocked()).toBe(false);
  void lock.prompt(() => new Promise(() => {}));
  away(60_000);
  // The time is up, but the prompt may still be answered. Until then the app is hidden.
  expect(lock.isHidden()).toBe(true);
});

test('the PIN ends a lost prompt', async () => {
  const { lock, away } = await started('0');
  const asked = lock.prompt(() => new Promise(() => {}));
  away(120_000);
  // Opening clears the departure before it fails the prompt. Otherwise the failed prompt would
  // judge the 120 seconds and lock the app again.
  lock.open();
  expect([await asked, lock.isHidden()]).toEqual([false, false]);
  away(1);
  expect(lock.isLocked()).toBe(true);
});

// Passing less than a second before the return proves that the same user is back. At 1000 ms the
// prompt counts as failed, and the normal limit decides: 0 locks, while 60 leaves the app open.
test.each([
  // time-out, time until the return, passed, locked afterwards
  ['0', 999, true, false],
  ['0', 1000, false, true],
  ['60', 1000, false, false],
])('time-out %s: a prompt that passes %i ms before the return', async (setting, ms, ...outcome) => {
  const { lock, notify } = await started(setting);
  lock.open();
  // The finger may have touched the sensor while the user was leaving.
  const asked = lock.prompt(async () => {
    notify('background');
    return true;
  });
  await vi.advanceTimersByTimeAsync(ms);
  notify('active');
  expect([await asked, lock.isLocked()]).toEqual(outcome);
});

test.each(['duringQuestion', 'prompt'] as const)(
  '%s: an answer while the window is still reported as floating is no departure',
  async (ask) => {
    // The return is reported while the window still counts as floating, so the lock is polling for
    // the full window when the answer comes. Treating the answer as a departure would replace that
    // polling, and the app would stay hidden in front of its user.
    const { lock, floating, notify } = await started('60');
    Object.assign(floating, { isAllowed: true, isOn: true });
    lock.open();
    notify('background');
    await vi.advanceTimersByTimeAsync(5000);
    notify('active');
    await lock[ask](async () => false);
    floating.isOn = false;
    await vi.advanceTimersByTimeAsync(5000);
    expect(lock.isHidden()).toBe(false);
  },
);

test.each([
  ['in the floating window', false],
  ['while the full window is still reported as floating', true],
])('a prompt that ends %s gives no extra time', async (_, isBack) => {
  const { lock, floating, notify } = await started('0');
  lock.open();
  await lock.prompt(async () => {
    notify('background');
    Object.assign(floating, { isAllowed: true, isOn: true });
    // Half a minute lies within the 60 seconds of a prompt, so the lock at the end shows that the
    // floating window has taken this extra time away.
    await vi.advanceTimersByTimeAsync(30_000);
    if (isBack) notify('active');
    return false;
  });
  if (!isBack) notify('active');
  floating.isOn = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(lock.isLocked()).toBe(true);
});

test('a setting that cannot be read keeps the app locked until somebody opens it', async () => {
  // Nine failures outlast the attempts at the start, so the app is locked without a known
  // time-out.
  const { lock, stored, notify, now } = await started('60', 0, 9);
  expect(now()).toEqual([true, true, null, true]);
  expect(lock.stamp()).toBe(1);
  lock.open();
  stored.fails = 0;
  // The return reads the setting again. It arrives as 60 and locks the app that was opened without
  // it, and the stamp goes from 1 to 2.
  notify('active');
  await vi.advanceTimersByTimeAsync(0);
  expect(now()).toEqual([true, false, 60, true]);
  expect(lock.stamp()).toBe(2);
});
