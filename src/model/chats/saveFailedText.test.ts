/*
 * Checks how waiting times are rounded and which failures override the caller's text.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import { saveFailedText, waitText } from './saveFailedText';

// The unit is chosen before rounding: 59.2 is below 60, so it reads as 60 seconds, not 1 minute.
// 61 / 60 is rounded up to 2 minutes.
test.each([
  [0.4, '1 second'],
  [59.2, '60 seconds'],
  [60, '1 minute'],
  [61, '2 minutes'],
])('%d seconds to wait read "%s"', (seconds, text) => {
  expect(waitText(seconds)).toBe(text);
});

test('the caller’s text is used for every failure except too many changes', () => {
  const tooMany = (retryAfter?: number) => new ApiError(429, 'rate_limited', '', retryAfter);
  expect(saveFailedText(new TypeError(), 'Own text')).toBe('Own text');
  expect(saveFailedText(undefined)).toContain('was not saved');
  // 90 / 60 is 1.5, rounded up to 2.
  expect(saveFailedText(tooMany(90), 'Own text')).toContain('try again in 2 minutes');
  expect(saveFailedText(tooMany(), 'Own text')).toContain('try again later');
});
