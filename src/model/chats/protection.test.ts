/*
 * Gives one record, effective but not the user's own, to both kinds of chat, each time for someone
 * who isn't an admin.
 */
import { expect, test } from 'vitest';
import { protectView } from './protection';

test('protection turned on by the other person is marked as such', () => {
  const protect = { own: false, effective: true };
  expect(protectView({ type: 'private', protect }, false)).toEqual({
    on: false,
    effective: true,
    byOther: true,
    canSet: true,
  });
  // A group has no single other person, so `byOther` stays false.
  expect(protectView({ type: 'group', protect }, false)).toMatchObject({
    byOther: false,
    canSet: false,
  });
});
