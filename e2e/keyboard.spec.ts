import { expect, test, WIDE } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { chatRow } from './support/steps';

test('a conversation beside the list works without a mouse', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const page = await openApp(ani, { viewport: WIDE });
  await server.say(budi, ani, 'First');
  await server.say(budi, ani, 'Second');

  const row = chatRow(page, 'Budi');
  await row.press('Enter');
  const field = page.getByLabel('Write a message');
  await expect(field).toBeFocused();
  await expect(row).toHaveAttribute('aria-current', 'true');

  const attach = page.getByRole('button', { name: 'Attach' });
  const bubble = (text: string) => page.getByRole('group', { name: text });
  await expect(bubble('First')).toBeVisible();
  await attach.focus();
  await page.keyboard.press('Shift+Tab');
  await expect(bubble('Second')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(bubble('First')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: 'Today' })).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(attach).toBeFocused();

  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Reply' })).toBeVisible();
  await checkScreen(page, 'message-menu');
  await page.getByRole('button', { name: 'Reply' }).press('Enter');
  await expect(page.getByText('Replying to Budi')).toBeVisible();
  await checkScreen(page, 'chat-replying');
  await expect(field).toBeFocused();
  // The first Escape cancels the reply, the second closes the conversation.
  await page.keyboard.press('Escape');
  await expect(page.getByText('Replying to Budi')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(field).toHaveCount(0);
});
