import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SearchHit } from '#/model/messages/findMessages';
import { createMessageSearch } from './messageSearch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('searches once typing pauses, and never for a single character', async () => {
  const { state, start } = createMessageSearch();
  const find = vi.fn(async (_query: string) => Promise.reject(new Error('offline')));
  start(find, '😀');
  expect(state.get().isPending).toBe(false);
  const cancel = start(find, 'lu');
  await vi.advanceTimersByTimeAsync(299);
  cancel?.();
  start(find, 'lun');
  expect(state.get().isPending).toBe(true);
  await vi.advanceTimersByTimeAsync(300);
  expect(find.mock.calls.map(([query]) => query)).toEqual(['lun']);
  expect(state.get()).toEqual({ hits: [], isPending: false });
});

test('the answer to an earlier text is dropped', async () => {
  const { state, start } = createMessageSearch();
  let answer = (_hits: SearchHit[]) => {};
  const cancel = start(() => new Promise((resolve) => (answer = resolve)), 'old');
  await vi.advanceTimersByTimeAsync(300);
  cancel?.();
  start(async () => [{ id: 'new' } as SearchHit], 'new');
  await vi.advanceTimersByTimeAsync(300);
  answer([{ id: 'old' } as SearchHit]);
  await vi.advanceTimersByTimeAsync(0);
  expect(state.get().hits).toEqual([{ id: 'new' }]);
});
