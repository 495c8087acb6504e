/*
 * Checks the texts and rules behind chat settings: waiting times, failed saves, retention changes
 * and labels, and who turned protection on. The cases are independent and call the functions
 * directly with small literal records.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import { followGeneralRetentionLabel, shortensRetention } from './chatSettingTexts';
import { protectView } from './protection';
import { saveFailedText, waitText } from './saveFailedText';

// 0.4 is rounded up to 1, so a wait never reads as 0 seconds.
test.each([
  [0.4, '1 second'],
  [59.2, '60 seconds'],
  [60, '1 minute'],
  [61, '2 minutes'],
])('%d seconds to wait read "%s"', (seconds, text) => {
  expect(waitText(seconds)).toBe(text);
});

test('a caller’s text stands in for every failure but too many changes', () => {
  const tooMany = (retryAfter?: number) => new ApiError(429, 'rate_limited', '', retryAfter);
  expect(saveFailedText(new TypeError(), 'Own text')).toBe('Own text');
  expect(saveFailedText(undefined)).toContain('was not saved');
  expect(saveFailedText(tooMany(90), 'Own text')).toContain('try again in 2 minutes');
  expect(saveFailedText(tooMany(), 'Own text')).toContain('try again later');
});

// Each row holds the current period, the next one and the expected answer. 0 keeps messages, so it
// counts as the longest period: leaving it for a day shortens, and moving to it doesn't. An
// undefined next period counts as shortening, and an equal one doesn't.
test.each([
  [0, 86_400, true],
  [604_800, 86_400, true],
  [86_400, undefined, true],
  [86_400, 0, false],
  [86_400, 86_400, false],
  [86_400, 604_800, false],
])('from %d to %s seconds deletes earlier: %s', (current, next, shortens) => {
  expect(shortensRetention(current, next)).toBe(shortens);
});

test('the general choice names its period where that is one of the choices', () => {
  const follows = { retention: null, ownRetention: 86_400 };
  expect(followGeneralRetentionLabel(follows)).toMatch(/\(.+\)$/);
  // With 0 in place of null, the label carries no period in brackets.
  expect(followGeneralRetentionLabel({ ...follows, retention: 0 })).not.toMatch(/\(/);
  // 43,200 seconds is half a day, which isn't one of the choices, so no period is named.
  expect(followGeneralRetentionLabel(follows, 43_200)).not.toMatch(/\(/);
});

test('protection that the other person turned on is told apart', () => {
  const protect = { own: false, effective: true };
  expect(protectView({ type: 'private', protect }, false)).toEqual({
    on: false,
    effective: true,
    byOther: true,
    canSet: true,
  });
  expect(protectView({ type: 'group', protect }, false)).toMatchObject({
    byOther: false,
    canSet: false,
  });
});
