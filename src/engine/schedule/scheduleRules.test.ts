/*
 * Checks the pure schedule rules at their boundaries: presets, allowed distance, typed times and
 * text keys. Dates are built from local calendar parts, as the rules build them, rather than from
 * UTC strings.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import {
  scheduleErrorKey,
  scheduleFailedKey,
  schedulePresets,
  scheduleProblem,
  timeOnDay,
  typedTime,
} from './scheduleRules';

/**
 * Month index 2 is March, so local(2, 19, 30) is 2 March at 19:30.
 */
const local = (day: number, hours: number, minutes = 0, seconds = 0) =>
  new Date(2026, 2, day, hours, minutes, seconds);

test('offers this evening only while it is more than half an hour away', () => {
  expect(schedulePresets(local(2, 19, 35, 40))).toEqual([
    { preset: 'hour', at: local(2, 20, 35) },
    { preset: 'tomorrow', at: local(3, 9) },
  ]);
  // At 19:30 exactly thirty minutes remain, and the comparison is strict, so "tonight" is left
  // out. At 19:20 forty remain and it is offered.
  expect(schedulePresets(local(2, 19, 30))).toHaveLength(2);
  expect(schedulePresets(local(2, 19, 20))[1]).toEqual({ preset: 'tonight', at: local(2, 20) });
});

test.each([
  [59_999, 'soon'],
  [60_000, undefined],
  [365 * 86_400_000, undefined],
  [365 * 86_400_000 + 1, 'far'],
  [Number.NaN, 'invalid'],
])('%d ms ahead: %s', (ahead, problem) => {
  const now = Date.now();
  expect(scheduleProblem(new Date(now + ahead), now)).toBe(problem);
});

test('reads times as people type them', () => {
  // The last sample keeps the digits 930123, cuts them to 9301 and so gives 93:01. Tidying does
  // not validate; timeOnDay refuses such a time.
  expect(['9', '93', '930', '0930', '9:3x0123'].map(typedTime)).toEqual([
    '9',
    '93',
    '9:30',
    '09:30',
    '93:01',
  ]);
  const base = local(2, 15, 12, 9);
  expect(timeOnDay(base, 1, ' 9.30 ')).toEqual(local(3, 9, 30));
  expect(timeOnDay(base, 0, '23:59')).toEqual(local(2, 23, 59));
  for (const text of ['24:00', '9:60', '930', '', '9:3']) {
    expect(timeOnDay(base, 0, text)).toBeUndefined();
  }
});

test('every failure has a text', () => {
  // "toString" is a name that plain objects inherit, so it shows that an unknown reason falls back
  // to "invalid" instead of matching by accident.
  expect([scheduleFailedKey('late'), scheduleFailedKey('toString')]).toEqual([
    'shared.schedule.failed.late',
    'shared.schedule.failed.invalid',
  ]);
  expect(scheduleErrorKey(new ApiError(409, 'schedule_limit', ''))).toMatch('error.limit');
  expect(scheduleErrorKey(new ApiError(404, 'not_found', ''))).toMatch('error.gone');
  expect([scheduleErrorKey(), scheduleErrorKey(new Error('x'))]).toEqual([
    'shared.schedule.error.generic',
    'shared.schedule.error.generic',
  ]);
});
