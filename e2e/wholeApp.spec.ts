/** What holds across all features: no network, a change of account, and going back. */
import { seedSpace } from '#test/spaceSeed';
import { expect, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { answer, openSettings, press, settingsSheet } from './support/settingsSteps';
import { spaceMenu, spacesTab } from './support/spaceSteps';
import { button, chatRow, chatsHeading, composer, openChat, signIn } from './support/steps';

const LOAD_FAILED = 'This could not be loaded.';

// Goes through both answers to the failure, in order. Cancel leaves the chat usable, and after a
// second failure Try again opens the sheet once the network is back.
test('a sheet that cannot be fetched offers a retry', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await page.context().setOffline(true);
  const askForSettings = async () => {
    await press(page, 'Conversation menu');
    await press(page, 'Conversation settings');
  };
  await askForSettings();
  await answer(page, LOAD_FAILED, 'Cancel');
  await expect(composer(page)).toBeVisible();

  await askForSettings();
  // The retry button is looked up inside this alert, so a button of the same name elsewhere on the
  // page can't be pressed by mistake.
  const question = page.getByRole('alert').filter({ hasText: LOAD_FAILED });
  await expect(question).toBeVisible();
  await page.context().setOffline(false);
  await question.getByRole('button', { name: 'Try again' }).click();
  await expect(settingsSheet(page)).toBeVisible();
});

// Each press is checked by what closes and also by what stays. The first Escape removes the sheet
// but leaves the composer, and only the second leaves the chat. The settings pages repeat this
// with two more steps, ending at the chat list.
test('Escape goes back exactly one step', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await openSettings(page);
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(composer(page)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(composer(page)).toHaveCount(0);

  await page.getByRole('tab', { name: 'Settings' }).press('Enter');
  const appearance = button(page, /^Appearance & language/);
  await appearance.press('Enter');
  await expect(button(page, 'Back to Settings')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(appearance).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(chatsHeading(page)).toBeVisible();
});

test('a sheet takes Escape and gives the focus back while it is still fading', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  const devtools = await page.context().newCDPSession(page);
  // A playback rate of 0 freezes animations, so the fade can't finish before the focus is checked.
  // At normal speed the test could pass just because the sheet was already gone.
  await devtools.send('Animation.setPlaybackRate', { playbackRate: 0 });

  const menu = button(page, 'Conversation menu');
  await menu.press('Enter');
  await expect(page.getByRole('dialog')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(menu).toBeFocused();
  // The focus moves on while the old sheet is still frozen. When the animation runs again and the
  // sheet disappears, the last check proves that its end doesn't pull the focus back to the menu
  // button.
  await composer(page).focus();
  await devtools.send('Animation.setPlaybackRate', { playbackRate: 1 });
  await expect(page.getByText('Conversation settings')).toHaveCount(0);
  await expect(composer(page)).toBeFocused();
});

test('tabs open offline, and missing screens load on a retry', async ({ server, openApp }) => {
  await server.seed(ANI);
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Ideas' });
  const page = await openApp(ANI);
  await spacesTab(page).click();
  // The row has to arrive before the server is cut off, because the last part of the test presses
  // it while offline.
  await expect(chatRow(page, 'Ideas')).toBeVisible();
  const failure = page.getByText(LOAD_FAILED);
  // Ends with the page online, so a caller that needs another failure has to go offline again. The
  // button is searched for in the parent of the message, which ties it to this failure.
  async function retryOnline() {
    await expect(failure).toBeInViewport();
    await page.context().setOffline(false);
    await failure.locator('..').getByRole('button', { name: 'Try again' }).click();
  }

  // The server stays out of reach, or the screens would load by themselves before the retry.
  await page.route('**/v1/**', (route) => route.abort());
  // Going online later doesn't lift the blocked route. What a retry loads therefore can't come
  // from a `/v1/` address.
  await page.context().setOffline(true);
  for (const tab of ['Contacts', 'Chats', 'Spaces']) {
    await page.getByRole('tab', { name: tab }).click();
    await expect(page.getByRole('heading', { name: tab, exact: true })).toBeVisible();
  }
  await page.getByRole('tab', { name: 'Settings' }).click();
  await expect(failure).toBeVisible();
  await expect(page.getByRole('tab', { name: 'Settings' })).toBeInViewport();
  const tabBar = await page.getByRole('tablist').boundingBox();
  // The window is 740 pixels high, so a top edge below 600 puts the bar in the lowest 140, even
  // while the screen above it shows only a failure.
  expect(tabBar!.y, 'the tab bar stays at the bottom').toBeGreaterThan(600);
  await retryOnline();
  await expect(button(page, /^Appearance & language/)).toBeVisible();

  await spacesTab(page).click();
  await page.context().setOffline(true);
  await chatRow(page, 'Ideas').click();
  await retryOnline();
  await expect(spaceMenu(page)).toBeVisible();
});

test('a draft in a shared group is not left for the next person', async ({ server, openApp }) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  // Ani and Citra both belong to the group, so the second person opens the very conversation in
  // which the first one left a draft.
  const group = { kind: 'group', title: 'Club', memberIds: [ani.id, citra.id] };
  const client = await server.clientOf(BUDI);
  const { id } = await client.get('POST /v1/conversations', group);
  await client.get(`POST /v1/conversations/${id}/messages`, { id: 'm1', body: 'Welcome' });
  const page = await openApp(ani);
  await openChat(page, 'Club');
  await composer(page).fill('Secret draft');

  // The refresh token expires first. In the other order, a request between the two calls could
  // still renew the session, and Ani would stay signed in.
  await server.control('/tokens', { user: ani.id, expire: 'refresh' });
  await server.control('/tokens', { user: ani.id, expire: 'access' });
  await server.say(budi, ani, 'Makes the app ask the server');
  // Being signed out depends on the app's next request, so this waits up to 60 seconds instead of
  // the usual 20.
  await expect(page.getByLabel('Phone number')).toBeVisible({ timeout: 60_000 });
  await signIn(page, CITRA);
  await openChat(page, 'Club');
  await expect(composer(page)).toHaveValue('');
});
