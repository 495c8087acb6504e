/*
 * Checks an action that runs one task at a time and keeps its progress in `state`. Deferred
 * promises hold a task open, so that the tests can look at the state, start a second task or reset
 * before it ends. `run` answers with true or false, also when the task fails.
 */
import { expect, test, vi } from 'vitest';
import { ApiError, abortError } from '#/base/errors';
import { deferred } from '#test/deferred';
import { createAction } from './useAction';

test('runs one task at a time and reports its result', async () => {
  const action = createAction();
  const answer = deferred<number>();
  const [onDone, second] = [vi.fn(), vi.fn()];
  const first = action.run(() => answer.promise, { key: 'save', onDone });
  // The second task is turned away, not queued: its function is never called.
  expect(await action.run(second)).toBe(false);
  expect(second).not.toHaveBeenCalled();
  expect(action.state.get()).toEqual({ busy: true, busyKey: 'save' });
  answer.resolve(7);
  expect(await first).toBe(true);
  expect(onDone).toHaveBeenCalledWith(7);
  // The key is gone again along with the busy state.
  expect(action.state.get()).toEqual({ busy: false });
});

// A refusal shows the caller's own text, a rate limit a text that contains the 30 from the error,
// and a cancellation no error.
test.each([
  ['a refusal', new ApiError(400, 'bad', ''), 'Not renamed'],
  ['a rate limit', new ApiError(429, 'slow', '', 30), expect.stringContaining('30')],
  ['a cancellation', abortError(), undefined],
])('the error text after %s', async (_, failure, error) => {
  const action = createAction();
  expect(await action.run(() => Promise.reject(failure), { errorText: 'Not renamed' })).toBe(false);
  // `toEqual` treats an undefined `error` like a missing one, which the cancellation case relies
  // on.
  expect(action.state.get()).toEqual({ busy: false, error });
});

test.each(['resolve', 'reject'] as const)(
  'a late %s after a reset leaves the next task alone',
  async (settle) => {
    const action = createAction();
    const late = deferred<void>();
    const onDone = vi.fn();
    const dropped = action.run(() => late.promise, { onDone });
    // The reset frees the action while the first task is still pending, so the next one can start.
    action.reset();
    // This task never settles, so only the late one could change the state that is checked below.
    void action.run(() => new Promise(() => {}), { key: 'next' });
    late[settle]();
    // False for both endings: a dropped task counts as not done even if it succeeds, and its late
    // failure is not thrown.
    expect(await dropped).toBe(false);
    expect(onDone).not.toHaveBeenCalled();
    expect(action.state.get()).toEqual({ busy: true, busyKey: 'next' });
  },
);
