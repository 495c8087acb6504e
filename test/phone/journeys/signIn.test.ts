import { expect, test } from 'vitest';
import { createWorld } from '../world';

test('a mistake is announced, and the back button leads from the code to the number', async () => {
  const phone = await createWorld().startPhone();
  await phone.type('Phone number', '0812');
  await phone.press('Send code');
  const error = await phone.see(/^That number does not look right/);
  expect(error.props).toMatchObject({ role: 'alert', accessibilityLiveRegion: 'polite' });

  await phone.type('Phone number', '081211110001');
  await phone.press('Send code');
  await phone.see('Verification code');
  phone.back();
  await phone.see('Phone number');
});
