/*
 * Checks how played marks move between memory and the stored text. Each test makes its own marks
 * and gives them a fake store whose writes pile up in an array, so the last entry is the current
 * record. Marks hide every dot until init has read the store.
 */
import { expect, test, vi } from 'vitest';
import type { MessageRow } from '#/model/records';
import { createVoicePlayed } from './voicePlayed';

const row = (more: Partial<MessageRow> = {}) =>
  ({ id: 'a', kind: 'text', seq: 4, ...more }) as MessageRow;

function playedStore(stored: string | null = null) {
  const texts: string[] = [];
  const write = (text: string) => void texts.push(text);
  return { texts, read: async () => stored, write };
}

const note = (id: string, at: number) => row({ id, at, kind: 'audio', from: 'u1' });

test('notes from before the first start count as played', async () => {
  const marks = createVoicePlayed();
  expect(marks.isUnplayed(note('a', 2000))).toBe(false);
  const store = playedStore('broken');
  await marks.init(store, 1000);
  // Text that yields no baseline sets it to the given time and saves it at once.
  expect(store.texts).toEqual(['{"since":1000,"played":[]}']);
  expect([999, 1000, 1001].map((at) => marks.isUnplayed(note('a', at)))).toEqual([
    false,
    false,
    true,
  ]);
  expect(marks.isUnplayed({ ...note('a', 2000), from: 'me' })).toBe(false);
  const changed = vi.fn();
  marks.subscribe(changed);
  marks.mark(note('a', 2000));
  marks.mark(note('a', 2000));
  marks.mark(note('b', 500));
  // Only the first call changes the log: the second finds the id already there, and b at 500 is
  // not above the baseline of 1000.
  expect(changed).toHaveBeenCalledTimes(1);
  expect(store.texts.at(-1)).toBe('{"since":1000,"played":[{"id":"a","at":2000}]}');
});

test('a full record forgets its oldest notes without their dots coming back', async () => {
  const played = Array.from({ length: 500 }, (_, i) => ({ id: `n${i}`, at: 1000 - i }));
  const store = playedStore(JSON.stringify({ since: 100, played: [...played, { id: 1 }] }));
  const marks = createVoicePlayed();
  await marks.init(store);
  expect(store.texts).toEqual([]);
  marks.mark(note('new', 2000));
  const saved = JSON.parse(store.texts[0]!);
  // The 501st note pushes out n499, the oldest at 1000 - 499 = 501, and the baseline rises from
  // 100 to 501 to cover it.
  expect([saved.since, saved.played.length]).toEqual([501, 500]);
  expect(marks.isUnplayed(note('n499', 501))).toBe(false);
});
