/*
 * Tests the announcement rules first as pure functions and then through a running board. The board
 * gets a fake source whose stored text, visibility and return to the foreground are plain
 * variables, so the test can change them between steps. Fake timers drive both the polling and the
 * minimum gap between loads.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Announcement } from '#/net/types';
import { createAnnouncementBoard } from './announcementBoard';
import { parseClosed, readAnnouncements, visibleAnnouncements } from './announcements';

afterEach(() => {
  vi.useRealTimers();
});

const notice = (id: string, day: number, important?: boolean): Announcement => ({
  id,
  text: id,
  createdAt: `2025-01-0${day}T00:00:00.000Z`,
  expiresAt: `2025-02-0${day}T00:00:00.000Z`,
  important,
});

// The important notice comes first although "new" is younger; the others go from newest to oldest.
test('which announcements show, and in which order', () => {
  const all = [notice('old', 1), notice('new', 3), notice('vital', 2, true), notice('shut', 4)];
  const shown = (now: string) =>
    visibleAnnouncements(all, ['shut'], Date.parse(now)).map(({ id }) => id);
  expect(shown('2025-01-05T00:00:00Z')).toEqual(['vital', 'new', 'old']);
  // "old" expires at exactly this moment, and an announcement must expire later than now to show.
  expect(shown('2025-02-01T00:00:00Z')).toEqual(['vital', 'new']);
  expect(readAnnouncements([all[0], { ...all[1], text: 7 }, null])).toEqual([all[0]]);
  expect(readAnnouncements('none')).toEqual([]);
  expect(parseClosed(JSON.stringify(Array(60).fill('a')))).toHaveLength(50);
  expect(parseClosed('broken')).toEqual([]);
});

test('announcements load at most once a minute, and dismissed ids that the server dropped are forgotten', async () => {
  vi.useFakeTimers({ now: Date.parse('2025-01-05T00:00:00Z') });
  let stored: string | null = '["gone","a"]';
  let isVisible = true;
  let comeBack = () => {};
  const load = vi.fn(async () => [notice('a', 1), notice('b', 2)]);
  const board = createAnnouncementBoard({
    load,
    closed: {
      get: async () => stored,
      async set(text) {
        stored = text;
      },
    },
    isVisible: () => isVisible,
    onVisible(listener) {
      comeBack = listener;
      return () => {};
    },
  });
  const stop = board.run();
  // Advancing by zero lets the promises of the first read and load settle without reaching a poll.
  await vi.advanceTimersByTimeAsync(0);
  expect(board.items().map(({ id }) => id)).toEqual(['b']);
  // "gone" is missing from the loaded list, so it was dropped and the shorter list saved.
  expect(stored).toBe('["a"]');
  board.close('b');
  expect([board.items(), stored]).toEqual([[], '["a","b"]']);
  comeBack();
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(60_000);
  comeBack();
  // The load just started has already passed its visibility check. The poll at 600 seconds finds
  // the app hidden and adds none.
  isVisible = false;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(load).toHaveBeenCalledTimes(2);
  stop();
  expect(vi.getTimerCount()).toBe(0);
});
