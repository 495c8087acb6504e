/*
 * Checks when a new retention period deletes messages earlier, and when the label names the
 * general period.
 */
import { expect, test } from 'vitest';
import { followGeneralRetentionLabel, shortensRetention } from './chatSettingTexts';

// 86,400 seconds are one day. As 0 keeps messages for ever, going from 0 to a day shortens.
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
  expect(followGeneralRetentionLabel({ ...follows, retention: 0 })).not.toMatch(/\(/);
  // The given period wins over `ownRetention`, but matches no option.
  expect(followGeneralRetentionLabel(follows, 43_200)).not.toMatch(/\(/);
});
