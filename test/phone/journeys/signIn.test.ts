/*
 * Follows a sign-in through a rejected number, a slow request and the step back, checking that the
 * mistake is exposed to screen readers.
 */
import { expect, test } from 'vitest';
import { createWorld } from '../world';

test('mistakes and waits are announced, and back leads from the code to the number', async () => {
  const world = createWorld();
  const phone = await world.startPhone();
  await phone.type('Phone number', '0812');
  await phone.press('Send code');
  const error = await phone.see(/^That number does not look right/);
  expect(error.props).toMatchObject({ role: 'alert', accessibilityLiveRegion: 'polite' });

  await phone.type('Phone number', '081211110001');
  // Holding the answer keeps the loading state on screen long enough to be seen.
  const release = world.holdAnswer('POST /v1/auth/otp');
  await phone.press('Send code');
  await phone.see('Loading…');
  release();
  await phone.see('Verification code');
  phone.back();
  await phone.see('Phone number');
});
