/*
 * Takes one gate from open to held and back to open.
 */
import { expect, test } from 'vitest';
import { createHold } from './hold';

test('one release resumes all waiters', async () => {
  const hold = createHold();
  hold.release();
  expect(hold.wait()).toBeUndefined();
  hold.hold();
  const waiting = hold.wait();
  // A repeated hold must keep the first promise, or earlier waiters would never resume.
  hold.hold();
  expect(hold.wait()).toBe(waiting);
  hold.release();
  await waiting;
  expect(hold.wait()).toBeUndefined();
});
