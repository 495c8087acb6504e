/*
 * Drives the saved chat list with fake timers and a store that just counts its writes. Changes
 * that merely add news may wait and are gathered, while those that take a message away have to be
 * written at once. What is written isn't checked, just when and how often.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Conversation } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { createSavedList } from './savedList';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The message id joins both values, so `chat('a', 1)` ends with message `a1`.
 */
const chat = (id: string, seq: number, body = '', deleted?: true) =>
  ({
    id,
    last: { id: `${id}${seq}`, seq, body, createdAt: '2026-03-02', deleted },
  }) as Conversation;

test('a burst of changes is written once in 30 s, and an erased message at once', async () => {
  const setMeta = vi.fn(async () => {});
  const store = { setMeta } as Partial<LocalStore> as LocalStore;
  const saved = createSavedList(() => ({ goneLists: new Map(), clearedThrough: new Map() }));
  let counted = 0;
  /** Those since the last count. */
  const writesIn = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    const count = setMeta.mock.calls.length - counted;
    counted += count;
    return count;
  };

  // The saves come a second apart, too close for the pause of 5 s tested below, so the write at 30
  // s comes from the upper limit.
  for (let second = 0; second < 29; second++) {
    saved.save(store, [chat('a', second), chat('b', 1)]);
    expect(await writesIn(1000)).toBe(0);
  }
  expect(await writesIn(1000)).toBe(1);
  saved.save(store, [chat('a', 40), chat('b', 1)]);
  expect([await writesIn(4999), await writesIn(1)]).toEqual([0, 1]);

  // Each list takes something from the one before: `a` falls back from 40 to 39, its text changes,
  // it is deleted, and `b` disappears.
  const erasures = [
    [chat('a', 39), chat('b', 1)],
    [chat('a', 39, 'edited'), chat('b', 1)],
    [chat('a', 39, '', true), chat('b', 1)],
    [chat('a', 39, '', true)],
  ];
  for (const list of erasures) {
    saved.save(store, list);
    expect(await writesIn(0)).toBe(1);
  }
  saved.save(store, [chat('a', 41)]);
  saved.flush();
  expect([await writesIn(0), await writesIn(60_000)]).toEqual([1, 0]);
});

test('a removed message leaves the store at once, also when a newer one waits to be written', async () => {
  const setMeta = vi.fn(async () => {});
  const store = { setMeta } as Partial<LocalStore> as LocalStore;
  const goneLists = new Map<string, Set<string>>();
  const saved = createSavedList(() => ({ goneLists, clearedThrough: new Map() }));
  saved.save(store, [chat('a', 1)]);
  saved.flush();
  saved.save(store, [chat('a', 2)]);
  // The flush has stored `a1`, while `a2` still waits, so the newest list alone would not show
  // that the store holds the removed message.
  goneLists.set('a', new Set(['a1']));
  await saved.erase('a');
  expect(setMeta).toHaveBeenCalledTimes(2);
});
