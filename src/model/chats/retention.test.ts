/*
 * Pins the periods on offer, from 0 to 90 days in seconds, and their short names.
 */
import { expect, test } from 'vitest';
import { retentionOptions, retentionShort } from './retention';

test('standard retention periods have names, and others show their seconds', () => {
  expect(retentionOptions().map(({ value }) => value)).toEqual([
    0, 86_400, 259_200, 604_800, 2_592_000, 7_776_000,
  ]);
  // 0 is a choice too, but `retentionShort` excludes it from the named ones, so it reads as
  // seconds.
  expect([retentionShort(604_800), retentionShort(0), retentionShort(1)]).toEqual([
    '1 week',
    '0 seconds',
    '1 second',
  ]);
});
