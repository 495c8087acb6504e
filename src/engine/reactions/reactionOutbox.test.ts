/*
 * Checks the stored queue of reactions, the sorting of errors into final and passing ones, and the
 * pacing of requests. The outbox tests each begin with their own in-memory store, so they share no
 * entries. The pacing test moves a fake clock and gets its sender by abort signal, which stands
 * for one sign-in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, NetworkError, timeoutError } from '#/base/errors';
import { NO_WAIT } from '#/base/wait';
import { E2EEError } from '#/crypto/E2EEError';
import { memoryMeta } from '#test/memoryMeta';
import { createReactionOutbox, refusedForGood } from './reactionOutbox';
import { oneReactionSender } from './reactionSender';

const KEY = 'reaction-outbox';
const tap = (msgId: string, on = true, chatId = 'c1') => ({
  chatId,
  msgId,
  seq: 1,
  emoji: '👍',
  on,
});

test('a newer tap replaces an older one and remembers the last delivered state', async () => {
  const store = memoryMeta();
  const box = createReactionOutbox(store);
  const first = await box.set(tap('m1'));
  await box.set(tap('m2'));
  const second = await box.set(tap('m1', false));
  expect([first.was, second.was, second.id === first.id]).toEqual([false, false, false]);
  expect((await createReactionOutbox(store).list()).map(({ msgId }) => msgId)).toEqual([
    'm2',
    'm1',
  ]);
  // The first tap was in flight when the second one came.
  await box.done(first);
  // `done(first)` finds the newer tap in its place, so that entry stays queued and only its `was`
  // turns true. A refusal of the second tap would then restore the reaction as on.
  expect((await box.list()).at(-1)).toEqual({ ...second, was: true });
  expect([await box.drop(second), await box.drop(second)]).toEqual([true, false]);
  // `m2` is still queued here; once it goes too, the key reads as null, not as an empty list.
  await box.dropChat('c1');
  expect(await store.getMeta(KEY)).toBeNull();
});

test('keeps the newest 200', async () => {
  const entries = Array.from({ length: 200 }, (_, n) => ({
    ...tap(`m${n}`),
    was: false,
    id: `${n}`,
  }));
  const box = createReactionOutbox(memoryMeta({ [KEY]: entries }));
  // The 201st entry pushes out the oldest, `m0`, so the list runs from `m1` to `new`.
  await box.set(tap('new'));
  const kept = await box.list();
  expect([kept.length, kept[0]!.msgId, kept.at(-1)!.msgId]).toEqual([200, 'm1', 'new']);
});

test.each([{}, [{ ...tap('m1'), was: true, id: 'x', seq: '1' }]])(
  'never overwrites what it can not read: %o',
  async (entry) => {
    const store = memoryMeta({ [KEY]: entry });
    const box = createReactionOutbox(store);
    await expect(box.set(tap('m1'))).rejects.toThrow('invalid reaction outbox');
    expect(store.writes).toBe(0);
  },
);

test('distinguishes a final refusal from a transient failure', () => {
  const api = (status: number, code = 'x') => new ApiError(status, code, '');
  const final = [api(400), api(403), api(404), api(409), new E2EEError('no_session', '')];
  const passing = [401, 408, 429, 500, 503].map((status) => api(status));
  // The status alone doesn't decide: a 409 is final with code `x`, but passing with
  // `devices_changed`.
  const others = [api(409, 'devices_changed'), new NetworkError(), timeoutError()];
  expect(final.every(refusedForGood)).toBe(true);
  expect([...passing, ...others].some(refusedForGood)).toBe(false);
});

// Hooks at file level also cover the tests written above them.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('requests of one sign-in keep a gap and respect Retry-After', async () => {
  const account = new AbortController().signal;
  const start = Date.now();
  const at: number[] = [];
  const send = (error?: Error) =>
    oneReactionSender(account).send(account, async () => {
      at.push(Date.now() - start);
      if (error) throw error;
    });
  const failures = [
    send(),
    send(new NetworkError()),
    send(new ApiError(429, 'rate_limited', '', 10)),
  ];
  // Handlers are attached before the clock moves, so the two expected rejections don't count as
  // unhandled.
  const results = Promise.allSettled([...failures, send()]);
  await vi.advanceTimersByTimeAsync(1000);
  // Four sends, but three runs, 100 ms apart: the 429 at 200 ms starts a wait of 10 seconds, and
  // the fourth resolves to false without running its job.
  expect(at).toEqual([0, 100, 200]);
  expect((await results).map(({ status }) => status)).toEqual([
    'fulfilled',
    'rejected',
    'rejected',
    'fulfilled',
  ]);
  expect(await send()).toBe(false);
  await vi.advanceTimersByTimeAsync(10_000);
  // Not awaited at once, because a gap could only end when the fake clock moves on.
  const later = send();
  await vi.advanceTimersByTimeAsync(100);
  expect(await later).toBe(true);
  expect(oneReactionSender(new AbortController().signal).wait).toBe(NO_WAIT);
});
