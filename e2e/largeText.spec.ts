/** The smallest phone with the largest text: what stands around a list must leave room for it. */
import type { Page } from '@playwright/test';
import { expect, NARROW, test } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { openPage, press } from './support/settingsSteps';
import { chatRow, openChat, signIn } from './support/steps';

test.use({ viewport: NARROW });

const widthOf = async (page: Page, text: string) =>
  (await page.getByText(text, { exact: true }).boundingBox())?.width;

test('with 200 % text, rows stay readable and the chats reachable', async ({ page, server }) => {
  const [ani, budi] = await server.seed({ ...ANI, email: 'ani@example.com' }, BUDI);
  await server.say(budi, ani, 'Hello');
  await page.goto('/?fontScale=2');
  await signIn(page, ani);

  await openPage(page, /^Account/);
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(2);
  expect(await widthOf(page, 'Phone number'), 'beside a button').toBeGreaterThan(180);
  await checkScreen(page, 'large-account');

  await page.getByRole('tab', { name: /^Chats/ }).click();
  await openChat(page, 'Budi');
  await press(page, 'Back');
  await page.context().setOffline(true);
  await server.control('/stream', { do: 'drop' });
  await expect(page.getByText('Not connected to the server.')).toBeVisible();
  await expect(chatRow(page, 'Budi')).toBeInViewport({ ratio: 1 });
  await checkScreen(page, 'large-offline');
});
