/*
 * Checks how the admin list decides whether leaving ends a channel and whether the user just reads
 * it.
 */
import { expect, test } from 'vitest';
import { chat } from '#test/sampleRows';
import { isChannelReader, leavingEndsChannel } from './channels';

test('a channel ends when its last admin leaves', () => {
  const own = chat({ type: 'channel', owner: 'me', admins: ['me'] });
  expect(leavingEndsChannel(own)).toBe(true);
  // A second admin keeps the channel alive.
  expect(leavingEndsChannel({ ...own, admins: ['me', 'u1'] })).toBe(false);
  expect(isChannelReader(own)).toBe(false);
  expect(isChannelReader({ ...own, admins: ['u1'] })).toBe(true);
});
