import { expect, test } from '@playwright/test';
import { control, resetServer, signIn } from './localServer';

const ANI = { name: 'Ani', phone: '+628111111111' };
const BUDI = { name: 'Budi', phone: '+628122222222' };

test.use({ viewport: { width: 1100, height: 800 }, locale: 'en-US' });

test('a conversation beside the list works without a mouse', async ({ page }) => {
  const [ani] = await resetServer(ANI, BUDI);
  const say = (text: string) =>
    control('/person', { id: BUDI.phone, do: 'say', to: ani!.id, text });
  await page.goto('/');
  await signIn(page, ANI.phone);
  await say('First');
  await say('Second');

  const row = page.getByRole('button', { name: /^Budi, / });
  await row.press('Enter');
  const field = page.getByLabel('Write a message');
  await expect(field).toBeFocused();
  await expect(row).toHaveAttribute('aria-current', 'true');

  const bubble = (text: string) => page.getByRole('group', { name: text });
  await expect(bubble('First')).toBeVisible();
  await page.keyboard.press('Shift+Tab');
  await expect(bubble('Second')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(bubble('First')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(field).toBeFocused();

  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Reply' }).press('Enter');
  await expect(page.getByText('Replying to Budi')).toBeVisible();
  await expect(field).toBeFocused();
  // One thing after the other: the reply, then the conversation.
  await page.keyboard.press('Escape');
  await expect(page.getByText('Replying to Budi')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(field).toHaveCount(0);
});
