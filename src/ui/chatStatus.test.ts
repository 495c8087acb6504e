/*
 * Checks the written status line and the spoken title on the same row, because they differ on
 * purpose: speech spells out times and adds encryption and protection. The labels depend on the
 * current time, so the clock is fixed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatRow } from '#/model/records';
import { spokenTitle, statusLine } from './chatStatus';

const MINUTE = 60_000;
/**
 * January 31 in local time, so the expected clock times hold in any time zone.
 */
const NOW = new Date(2025, 0, 31, 12, 30).getTime();

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

const chat = (more: Partial<ChatRow>) => ({ name: 'Sari', type: 'private', ...more }) as ChatRow;
const seen = (minutesAgo: number) => chat({ lastSeenAt: NOW - minutesAgo * MINUTE });

// Minutes are rounded down, so 59.9 reads as 59. From 60 on, the day decides: 90 minutes before
// 12:30 is today at 11:00, and 48 hours before is January 29.
test.each<[string, ChatRow, string]>([
  ['typing…', chat({ typing: 'Sari', online: true }), 'Sari, typing…'],
  ['online', chat({ online: true, lastSeenAt: NOW }), 'Sari, online'],
  ['seen just now', seen(0), 'Sari, last seen just now'],
  ['seen 59 min ago', seen(59.9), 'Sari, last seen 59 minutes ago'],
  ['seen at 11:00', seen(90), 'Sari, last seen today at 11:00'],
  ['seen yesterday', seen(24 * 60), 'Sari, last seen Yesterday at 12:30'],
  ['seen January 29', seen(48 * 60), 'Sari, last seen January 29 at 12:30'],
  ['', chat({}), 'Sari'],
  ['Encrypted', chat({ e2ee: true }), 'Sari, Encrypted'],
  ['online', chat({ e2ee: true, online: true }), 'Sari, Encrypted · online'],
  ['Budi is typing…', chat({ type: 'group', typing: 'Budi' }), 'Sari, Budi is typing…'],
  [
    '3 members',
    chat({ type: 'group', members: '3 members', protect: { own: true, effective: true } }),
    'Sari, 3 members, Content protected',
  ],
])('the header reads "%s"', (text, row, spoken) => {
  expect(statusLine(row, false).text).toBe(text);
  expect(spokenTitle(row, false)).toBe(spoken);
});

test('being offline hides typing and presence', () => {
  // Encryption is left out as well while offline, even in speech.
  const row = chat({ typing: 'Sari', e2ee: true });
  expect([statusLine(row, true).text, spokenTitle(row, true)]).toEqual([
    'Connecting…',
    'Sari, Connecting…',
  ]);
});
