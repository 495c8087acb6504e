/*
 * Checks that the warning is empty without losses, and that removing a server drops only its last
 * part, scheduled messages.
 */
import { expect, test } from 'vitest';
import { leaveWarning, setScheduledOnDevice } from './leaveWarning';

test('the warning lists only what leaving the server would lose', () => {
  expect(leaveWarning(false, false)).toBe('');
  setScheduledOnDevice(2);
  const all = leaveWarning(true, true);
  expect(all).toContain('(2)');
  expect(all.startsWith(leaveWarning(true, true, true))).toBe(true);
});
