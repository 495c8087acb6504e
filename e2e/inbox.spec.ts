/*
 * Checks the chat list and what hangs on it: search, starred messages, announcements and the
 * making of a channel. Messages and notices are planted through the server fixture, partly before
 * and partly after the page opens, and the tests then act on the page as a user would. Two of them
 * reload the page to prove that a choice was stored and not just shown. Requests are held or
 * refused on purpose where the order of replies or the handling of an error is the point.
 */
import type { Page, Route } from '@playwright/test';
import { expect, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { bubble, chatRow, composer, openChat, sendText } from './support/steps';
import { untilStored } from './support/stored';

/**
 * Takes no first or last match by itself, so a name that fits several buttons fails a click unless
 * the caller chooses one.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });

async function chooseInMenu(page: Page, text: string, action: string) {
  await bubble(page, text).click({ button: 'right' });
  await button(page, action).click();
}

test('a search finds an old message and opens the chat there', async ({ server, openApp }) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  await server.say(budi, ani, 'The key is under the mat');
  // Seventy later messages push the first one far up, so the hit has to open the chat away from
  // its end.
  for (let n = 0; n < 70; n++) await server.say(budi, ani, `Filler ${n}`);
  const page = await openApp(ani);
  await server.say(citra, ani, 'Did you find the key?');
  await expect(chatRow(page, 'Citra')).toBeVisible();

  const search = page.getByLabel('Search conversations');
  await search.fill('the key');
  await expect(page.getByRole('heading', { name: 'MESSAGES' })).toBeVisible();
  await expect(button(page, /^Did you find the key\? Citra · Today/)).toBeVisible();
  await checkScreen(page, 'inbox-search');
  await button(page, /^The key is under the mat/).click();
  await expect(bubble(page, 'The key is under the mat')).toBeInViewport();
  await page.keyboard.press('Escape');

  // A return from an earlier hit doesn't start the search for the new text again.
  const searches: Route[] = [];
  // Collects the requests without answering them, so this search hangs until the test lets it go
  // on.
  await page.route('**/v1/search?q=no*', (route) => void searches.push(route));
  await search.fill('no such words');
  await expect.poll(() => searches.length).toBe(1);
  // The hits of the earlier search are still listed while the new one waits, and opening one must
  // not disturb it.
  await button(page, /^The key is under the mat/).click();
  await expect(bubble(page, 'The key is under the mat')).toBeInViewport();
  await page.keyboard.press('Escape');
  await expect(button(page, /^The key is under the mat/)).toBeVisible();
  // Only the first request is released. Had the return from the chat started a second search, that
  // one would still hang and the result would not appear.
  await searches[0]!.continue();
  await expect(page.getByRole('heading', { name: 'No results' })).toBeVisible();
});

test('stars are listed, survive a reload, and go with their message', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const page = await openApp(ani);
  await server.say(budi, ani, 'The address is Jalan Melati 12');
  await openChat(page, 'Budi');
  await sendText(page, 'See you at eight');
  // Waits until the message has left the device, so the star is put on a sent message and not on
  // one still on its way.
  await expect(
    page.getByRole('group', { name: /See you at eight.*(Sent|Delivered)/ }),
  ).toBeVisible();
  await chooseInMenu(page, 'Jalan Melati', 'Star');
  await chooseInMenu(page, 'See you at eight', 'Star');
  await expect(page.getByRole('group', { name: /Starred/ })).toHaveCount(2);

  await page.reload();
  await page.getByRole('tab', { name: 'Starred' }).click();
  await expect(button(page, 'Remove star')).toHaveCount(2);
  await checkScreen(page, 'inbox-starred');
  await button(page, /^Budi See you at eight/).click();
  await chooseInMenu(page, 'See you at eight', 'Delete for everyone');
  // The dialog is found by the question mark that ends its title. Searching inside it keeps the
  // menu entry, which also begins with Delete, from matching.
  await page
    .getByRole('dialog', { name: /\?$/ })
    .getByRole('button', { name: /^Delete/ })
    .click();
  await expect(bubble(page, 'See you at eight')).toHaveCount(0);
  await button(page, /^Back/).click();

  // Two stars became one because the deleted message took its star along; the one left belongs to
  // Budi's address.
  await expect(button(page, 'Remove star')).toHaveCount(1);
  await button(page, 'Remove star').click();
  await expect(page.getByText('No starred messages on this device yet.')).toBeVisible();
});

test('a dismissed announcement stays dismissed', async ({ server, openApp }) => {
  const [ani] = await server.seed(ANI);
  await server.control('/announce', { text: 'The server is upgraded tonight.', important: true });
  await server.control('/announce', { text: 'Channels are open to everybody now.' });
  const page = await openApp(ani);
  const notices = page.getByRole('alert').filter({ hasText: 'from the server operator: ' });
  // A list of patterns checks the number and the order of the notices as well as their words.
  await expect(notices).toHaveText([/upgraded tonight/, /Channels are open/]);
  await checkScreen(page, 'inbox-announcements');
  await button(page, 'Dismiss notice').first().click();
  await expect(notices).toHaveText([/Channels are open/]);
  // The notice vanishes from the screen before the choice is known to be stored; reloading too
  // early could bring it back.
  await untilStored(page, 'announcements-closed');
  await page.reload();
  await expect(notices).toHaveText([/Channels are open/]);
});

test('a new channel keeps its form after a refusal, then opens', async ({
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/status of 403/);
  const [ani] = await server.seed(ANI);
  const page = await openApp(ani);
  await button(page, 'Create new').click();
  await button(page, 'New channel').click();
  await expect(page.getByLabel('Channel name')).toBeFocused();
  // One letter between spaces: the spaces do not count, so the name is still too short.
  await page.getByLabel('Channel name').fill(' K ');
  await expect(button(page, 'Create channel')).toBeDisabled();
  await page.getByLabel('Channel name').fill('Kabar RT');
  await page.getByLabel('Describe the channel').fill('News from our street');
  const refusal = { status: 403, code: 'channel_limit' };
  // The server refuses one request. The form must explain this and keep its text, because the next
  // press sends it again without anything being typed.
  await server.fault({ method: 'POST', path: '/v1/conversations', ...refusal });
  await button(page, 'Create channel').click();
  await expect(page.getByText('You already own 20 channels.')).toBeVisible();
  await checkScreen(page, 'new-channel');

  await button(page, 'Create channel').click();
  await expect(composer(page)).toBeVisible();
  await button(page, /^Kabar RT/).click();
  const profile = page.getByRole('dialog', { name: 'Profile' });
  // The description typed before the refusal has reached the finished channel.
  await expect(profile.getByText('News from our street')).toBeVisible();
  await expect(profile.getByText('Your role: Owner')).toBeVisible();
  await expect(button(page, 'Manage members')).toHaveCount(0);
});
