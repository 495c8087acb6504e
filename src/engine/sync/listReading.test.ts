/*
 * Checks which requests `readList` sends for a given memo and set of changed ids, and which
 * objects it reuses. The tests go through `ask`, which starts a read with spied `full` and `one`
 * callbacks and a shared memo, and override only the fields they are about.
 */
import { expect, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import type { Conversation } from '#/model/records';
import { FULL_EVERY_MS, type ListRequest, readList } from './listReading';

const chat = (id: string, at = 0): Conversation => ({
  id,
  kind: 'group',
  title: id,
  createdAt: new Date(at).toISOString(),
  lastSeq: 0,
  unread: 0,
  rev: 1,
  members: [],
});

/**
 * Whole read at time 0, so the default `now` of 1 leaves it fresh.
 */
const memo = { raw: [chat('a', 3), chat('b', 2), chat('c', 1)], at: 0 };

/**
 * `more` is spread last, so a test's own `one` replaces the spy, and the returned `one` then
 * records nothing.
 */
function ask(more: Partial<ListRequest>) {
  const full = vi.fn(async () => [chat('whole')]);
  const one = vi.fn(async (id: string) => chat(id, 9) as Conversation | null);
  const request = { memo, ids: [], needFull: false, now: 1, full, one, ...more };
  return { result: readList(request), full, one };
}

/**
 * As many ids as `SCOPED_MAX` allows: these are still read one by one, a sixth forces a whole
 * read.
 */
const FIVE = ['a', 'b', 'c', 'd', 'e'];

test.each<[string, Partial<ListRequest>, boolean]>([
  ['no memo', { memo: undefined }, true],
  ['asked for', { needFull: true }, true],
  ['a minute old', { now: FULL_EVERY_MS }, true],
  ['just under a minute old', { now: FULL_EVERY_MS - 1, ids: FIVE }, false],
  ['more than five changed', { ids: [...FIVE, 'f'] }, true],
])('reads the whole list: %s', async (_, more, isWhole) => {
  const { result, full } = ask(more);
  await result;
  expect(full).toHaveBeenCalledTimes(isWhole ? 1 : 0);
});

test('sends no request and returns the same memo when nothing changed', async () => {
  const { result, full, one } = ask({});
  expect(await result).toBe(memo);
  expect([full, one].map((call) => call.mock.calls.length)).toEqual([0, 0]);
});

// `c` comes back with activity 9 and passes `a` with 3, while null for `b` removes it.
test('a changed chat moves up, one that is gone leaves, the others stay the same objects', async () => {
  const one = async (id: string) => (id === 'c' ? chat('c', 9) : null);
  const { result } = ask({ ids: ['c', 'b'], one });
  const { raw, at } = await result;
  expect(raw.map(({ id }) => id)).toEqual(['c', 'a']);
  expect(raw[1]).toBe(memo.raw[0]);
  // The next whole read is due a minute after the last one, however many scoped ones came between.
  expect(at).toBe(0);
});

test('a failed single read falls back to the whole list, unless there is a Retry-After', async () => {
  const failing = (error: Error) => ({ ids: ['a'], one: () => Promise.reject(error) });
  const repaired = ask(failing(new NetworkError()));
  // The whole list has one chat and the memo three, so the length tells which was returned.
  expect((await repaired.result).raw).toHaveLength(1);
  const held = ask(failing(new ApiError(429, 'rate_limited', '')));
  await expect(held.result).rejects.toMatchObject({ status: 429 });
  expect(held.full).not.toHaveBeenCalled();
});
