/*
 * Checks how failed decryptions become reports to senders and notices in a chat. A hand-driven
 * clock takes the report queue through taking, restoring, a restart and a clock set back; the
 * other tests check which errors count and which notice wins. Within a test the steps share state,
 * so their order matters.
 */
import { expect, test } from 'vitest';
import { E2EEError } from './E2EEError';
import { dismissE2eeNotice, e2eeNoticeShown, noteE2eeError } from './notices';
import type { E2eeNotices } from './types';
import { lockReason, REPORT_GAP, reportable, UnopenedReports } from './unopenedReports';

const phone = { userId: 'u2', deviceId: 'd1' };
const tablet = { userId: 'u2', deviceId: 'd2' };

test('a device is covered by one report in ten minutes, also by a failed one', () => {
  let now = 1000;
  const reports = new UnopenedReports(() => now);
  for (let i = 0; i < 120; i += 1) reports.note('c', `m${i}`, phone);
  const first = reports.take('c')!;
  expect(first.ids).toHaveLength(50);
  expect(first.fresh).toEqual([phone]);
  // All 120 ids wait again, but the phone stays covered since 1000, so the next take skips them
  // and finds only the tablet's.
  reports.restore('c', first);
  reports.note('c', 'other', tablet);
  expect(reports.take('c')).toMatchObject({ ids: ['other'], fresh: [tablet] });

  now += REPORT_GAP - 1;
  expect(reports.take('c')).toBeNull();
  const afterRestart = new UnopenedReports(() => now);
  // The last two pairs are malformed, a time that is text and a key that is a number, and must be
  // ignored.
  afterRestart.resume([...reports.pauses(), ['bad', 'time'], [7, 7]]);
  afterRestart.note('c', 'm', phone);
  expect(afterRestart.take('c')).toBeNull();
  // Now 601000, exactly one gap after the report at 1000, so the phone is free again.
  now += 1;
  expect(afterRestart.take('c')?.ids).toEqual(['m']);
  expect(afterRestart.has('c')).toBe(false);
  // Leaves 70 ids waiting, yet the phone was covered just now, so the next take gives null.
  expect(reports.take('c')?.ids).toHaveLength(50);
  expect(reports.take('c')).toBeNull();
  // The clock was set back, and it could take years until it gets here again.
  now -= 1;
  expect(reports.take('c')?.ids).toHaveLength(50);
});

test('only new failures of other people are reported', () => {
  // The failing device belongs to u2, so passing 'u2' as the own user makes it the user's own
  // device.
  const failed = (code: E2EEError['code'], repeat?: true) => new E2EEError(code, '', phone, repeat);
  expect(reportable(failed('undecryptable'), 'u1')).toBe(true);
  expect(reportable(failed('no_session'), 'u1')).toBe(true);
  expect(reportable(failed('no_session'), 'u2')).toBe(false);
  expect(reportable(failed('undecryptable', true), 'u1')).toBe(false);
  expect(reportable(failed('key_changed'), 'u1')).toBe(false);
  expect(reportable(new Error('x'), 'u1')).toBe(false);
  expect(lockReason(failed('undecryptable', true))).toBe('repeat');
  expect(lockReason(failed('no_session'))).toBe('no_session');
});

test('a changed key takes precedence over an unreadable message, and stays dismissed', () => {
  let notices: E2eeNotices = new Map();
  const note = (code: E2EEError['code']) => {
    notices = noteE2eeError(notices, 'c', code);
    return e2eeNoticeShown(notices, 'c');
  };
  expect(note('no_session')).toBe('unreadable');
  notices = dismissE2eeNotice(notices, 'c');
  expect(note('undecryptable')).toBeNull();
  expect(note('key_changed')).toBe('key_changed');
  expect(note('undecryptable')).toBe('key_changed');
  notices = dismissE2eeNotice(notices, 'c');
  expect(note('key_changed')).toBeNull();
  // With nothing to change, the same map must come back, hence `toBe`.
  expect(dismissE2eeNotice(notices, 'c')).toBe(notices);
  expect(noteE2eeError(notices, 'c', 'key_changed')).toBe(notices);
});
