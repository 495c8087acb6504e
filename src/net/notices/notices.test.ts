/*
 * Tests the small decisions behind what the user is told: which announcements show, which sign-ins
 * are new, how the phone is named, where pictures are found and what leaving costs. Most cases are
 * direct calls with fixed inputs. Only the board test runs over time, with fake timers and a
 * source held in local variables, and the hook after each test restores the real clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { androidDeviceLabel, type DeviceFacts } from '#/net/auth/deviceLabel';
import { avatarUrl } from '#/net/media/avatarUrl';
import { leaveWarning, setScheduledOnDevice } from '#/net/servers/leaveWarning';
import type { Announcement } from '#/net/types';
import { createAnnouncementBoard } from './announcementBoard';
import { parseClosed, readAnnouncements, visibleAnnouncements } from './announcements';
import { newSignIns } from './signInAlerts';

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The day sets both dates: day 3 is created on 3 January and expires on 3 February. The text
 * equals the id, which keeps failures readable.
 */
const notice = (id: string, day: number, important?: boolean): Announcement => ({
  id,
  text: id,
  createdAt: `2025-01-0${day}T00:00:00.000Z`,
  expiresAt: `2025-02-0${day}T00:00:00.000Z`,
  important,
});

test('which announcements show, and in which order', () => {
  const all = [notice('old', 1), notice('new', 3), notice('vital', 2, true), notice('shut', 4)];
  const shown = (now: string) =>
    visibleAnnouncements(all, ['shut'], Date.parse(now)).map(({ id }) => id);
  expect(shown('2025-01-05T00:00:00Z')).toEqual(['vital', 'new', 'old']);
  expect(shown('2025-02-01T00:00:00Z')).toEqual(['vital', 'new']);
  // One member of the wrong type, or a null entry, drops only that entry and not the whole list.
  expect(readAnnouncements([all[0], { ...all[1], text: 7 }, null])).toEqual([all[0]]);
  expect(readAnnouncements('none')).toEqual([]);
  // Sixty stored ids are cut to fifty, which bounds what a damaged or overgrown entry can bring
  // in.
  expect(parseClosed(JSON.stringify(Array(60).fill('a')))).toHaveLength(50);
  expect(parseClosed('broken')).toEqual([]);
});

test('the board reads at most once a minute and forgets what the server forgot', async () => {
  vi.useFakeTimers({ now: Date.parse('2025-01-05T00:00:00Z') });
  // Holds one id that the server still lists and one that it doesn't, so a single load shows both
  // outcomes.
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
      // Keeps the board's listener, so that calling comeBack plays the app's return to the
      // foreground.
      comeBack = listener;
      return () => {};
    },
  });
  const stop = board.run();
  await vi.advanceTimersByTimeAsync(0);
  expect(board.items().map(({ id }) => id)).toEqual(['b']);
  expect(stored).toBe('["a"]');
  board.close('b');
  // Closing takes effect at once: the list is empty and the id is saved without another load.
  expect([board.items(), stored]).toEqual([[], '["a","b"]']);
  comeBack();
  // No time has passed since the first load, so the one-minute gap turns this request away.
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(60_000);
  comeBack();
  isVisible = false;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(load).toHaveBeenCalledTimes(2);
  stop();
  // Stopping must clear the interval, or the board would go on polling after its user is gone.
  expect(vi.getTimerCount()).toBe(0);
});

test('new sign-ins are those of other devices since the last look', () => {
  const of = (id: string, current = false) => ({ id, current, device: id });
  const sessions = [of('a'), of('b'), of('me', true)];
  // Without a stored list nothing is fresh; otherwise the first look would report every existing
  // session.
  expect(newSignIns(sessions, undefined).fresh).toEqual([]);
  // The current session "me" is never fresh, but it is recorded as seen along with the others.
  expect(newSignIns(sessions, ['a'])).toEqual({ fresh: [sessions[1]], seen: ['a', 'b', 'me'] });
});

test('the name of this phone', () => {
  // Shared by most cases, so each row shows only the fact that changes the result.
  const maker = { brand: 'Acme', modelName: 'Nine', modelId: 'AC-9', designName: 'nine_g' };
  const cases: [DeviceFacts, string][] = [
    [{ ...maker, deviceName: " Ani's phone " }, "Ani's phone"],
    [{ ...maker, deviceName: 'qcom-1' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'Bluetooth' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'ac-9' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'xKqRtBnWvZ' }, 'Acme Nine'],
    [{ ...maker, modelName: 'ACME Ten' }, 'ACME Ten'],
    [{ deviceName: 'qcom-1' }, 'qcom-1'],
    [{}, 'Android'],
  ];
  // A usable name is trimmed and wins; the others give way to brand and model. The brand isn't
  // repeated when the model name already has it in another case, and an unsuitable name still
  // beats having none.
  for (const [facts, label] of cases) expect(androidDeviceLabel(facts)).toBe(label);
});

test('addresses of pictures, and what leaving costs', () => {
  const base = 'https://a.example';
  // A slash inside an id is encoded, so it can't add a segment to the path.
  expect(avatarUrl(base, { user: 'a/b', id: 'x/y' })).toBe(`${base}/v1/users/a%2Fb/avatar?v=x%2Fy`);
  expect(avatarUrl(base, { user: 'c1', id: 'x', chat: true })).toContain('/v1/conversations/c1/');
  // This is called during rendering, so it must not throw for any id.
  expect(avatarUrl(base, { user: '', id: '\ud83d' })).toContain('/avatar?v=');
  expect(leaveWarning(false, false)).toBe('');
  // Sets the count that the next warning shows as "(2)".
  setScheduledOnDevice(2);
  const all = leaveWarning(true, true);
  expect(all).toContain('(2)');
  // The third argument leaves off the end of the warning, so the shorter text must be the start of
  // the full one.
  expect(all.startsWith(leaveWarning(true, true, true))).toBe(true);
});
