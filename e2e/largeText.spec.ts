/** The smallest phone with the largest text: what stands around a list must leave room for it. */
import type { Page } from '@playwright/test';
import { expect, NARROW, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { openPage, press } from './support/settingsSteps';
import { chatRow, openChat, signIn } from './support/steps';

// Holds for both tests, until the second one lowers the page further.
test.use({ viewport: NARROW });

/**
 * The box is null for an element that is not visible. The width is then undefined, and
 * `toBeGreaterThan` fails on that instead of passing.
 */
const widthOf = async (page: Page, text: string) =>
  (await page.getByText(text, { exact: true }).boundingBox())?.width;

test('with 200 % text, rows stay readable and the chats reachable', async ({ page, server }) => {
  const [ani, budi] = await server.seed({ ...ANI, email: 'ani@example.com' }, BUDI);
  await server.say(budi, ani, 'Hello');
  await page.goto('/?fontScale=2');
  await signIn(page, ani);

  await openPage(page, /^Account/);
  // The width below is read once, without retrying, so the page has to be complete first.
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(2);
  expect(await widthOf(page, 'Phone number'), 'beside a button').toBeGreaterThan(180);
  await checkScreen(page, 'large-account');

  await page.getByRole('tab', { name: /^Chats/ }).click();
  await openChat(page, 'Budi');
  await press(page, 'Back');
  // A stream that opened after the drop would hide the outage until the next slow poll.
  await expect.poll(() => server.service.state.streams.size).toBe(1);
  // The browser goes offline before the stream is dropped, otherwise the app could open a new one
  // in between. Only the browser context is offline, so the server can still be told to drop it.
  await page.context().setOffline(true);
  await server.control('/stream', { do: 'drop' });
  await expect(page.getByText('Not connected to the server.')).toBeVisible();
  await expect(chatRow(page, 'Budi')).toBeInViewport({ ratio: 1 });
  await checkScreen(page, 'large-offline');
});

test('a new group shows its search results above the keyboard', async ({ server, openApp }) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  await server.say(budi, ani, 'Hello');
  await server.say(citra, ani, 'Hello');
  const page = await openApp(ani);
  await page.getByRole('tab', { name: 'Contacts' }).click();
  await press(page, 'New group');
  const sheet = page.getByRole('dialog');
  await sheet.getByLabel('Group name').fill('Club');
  // Budi is chosen before the search, so his entry already takes up room when the results have to
  // fit.
  await sheet.getByRole('button', { name: 'Budi' }).click();

  // What the keyboard leaves of a phone that is 640 high.
  await page.setViewportSize({ width: 320, height: 360 });
  await sheet.getByLabel(/^Name, number/).fill('Cit');
  const found = sheet.getByRole('button', { name: 'Citra' });
  await expect(found).toBeInViewport({ ratio: 0.9 });
  await checkScreen(page, 'new-group-low');
  await found.click();
  await expect(sheet.getByLabel('Group name')).toHaveValue('Club');
  // One button each for Budi and Citra: searching and the lower page have not undone the first
  // choice.
  await expect(sheet.getByRole('button', { name: /^Remove/ })).toHaveCount(2);
});
