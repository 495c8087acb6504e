/** Screens without a connection. Only the server is cut off, since a phone has all of the code. */
import type { Locator, Page } from '@playwright/test';
import { newMessageId } from '#/base/ids';
import { seedLinkedGroup, seedOutlets } from '#test/moduleSeed';
import { seedSpace } from '#test/spaceSeed';
import { expect, test } from './support/fixtures';
import type { JourneyServer } from './support/journeyServer';
import { attachFiles, button, makePhoto } from './support/mediaSteps';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { closeSheet, openPage, press } from './support/settingsSteps';
import { openSpace } from './support/spaceSteps';
import { bubble, chatRow, composer, openChat } from './support/steps';

/**
 * The glob covers paths below `/v1/`, so the page and its scripts still load. The last test needs
 * that when it reloads the page during the outage.
 */
const API = '**/v1/**';
/** The engine's longest pause between two attempts is about 40 seconds. */
const BY_ITSELF = { timeout: 60_000 };

/**
 * The route comes first. It stops requests made from now on but leaves the open event stream
 * alone, so the server then drops that stream, and attempts to connect again run into the route.
 * In the other order the app could be connected again before the route was set. The wait at the
 * end means that a caller goes on when the app knows that it is offline.
 */
async function cutOff(page: Page, server: JourneyServer) {
  await page.route(API, (route) => route.abort());
  await server.control('/stream', { do: 'drop' });
  await expect(page.getByText(/^Not connected to the server/)).toBeVisible(BY_ITSELF);
}

test('a chat opened offline says what is missing, and recovers by itself', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const { conversationId } = await server.say(budi, ani, 'First');
  await server.say(budi, ani, 'Second');
  const later = { id: 's1', body: 'For tomorrow', sendAt: new Date(Date.now() + 86_400_000) };
  await (await server.clientOf(ANI)).get(
    `POST /v1/conversations/${conversationId}/scheduled`,
    later,
  );
  // The app opens while the server still answers, and the row proves that the chat list has come.
  // The chat itself is opened after the cut, so its messages are what is missing.
  const page = await openApp(ani);
  await expect(chatRow(page, 'Budi')).toBeVisible();
  await cutOff(page, server);

  await openChat(page, 'Budi');
  await expect(page.getByText('This could not be loaded.')).toBeVisible();
  await checkScreen(page, 'chat-offline');
  await press(page, 'Conversation menu');
  await press(page, 'Media, files, and links');
  // A locator is looked up anew at each use, so `sheet` stands for the media sheet here and for
  // the sheet of scheduled messages further down.
  const sheet = page.getByRole('dialog');
  await expect(sheet.getByText('This could not be loaded.')).toBeVisible();
  await closeSheet(page);
  await press(page, '1 scheduled message');
  await expect(button(sheet, 'Try again')).toBeVisible();

  // `Try again` is on the screen but is not pressed. The open sheet has to fill without it, and so
  // does the chat behind it.
  await page.unroute(API);
  await expect(sheet.getByText('For tomorrow')).toBeVisible(BY_ITSELF);
  await closeSheet(page);
  await expect(bubble(page, 'First')).toBeVisible(BY_ITSELF);
});

test('a group opened offline gets its dashboards when the connection is back', async ({
  server,
  openApp,
}) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  const spaceId = await seedSpace(owner, { type: 'notes' });
  const groupId = await seedLinkedGroup(owner, spaceId, [budi.id]);
  await owner.get(`PUT ${await seedOutlets(owner, spaceId, 0)}/group-view`, { groupId });
  const page = await openApp(BUDI);
  await expect(chatRow(page, 'Team')).toBeVisible();
  await cutOff(page, server);
  // The listener is set before the chat is opened, because an earlier failure would be missed. It
  // is awaited before the route is lifted, so the request has failed at least once and the button
  // must come from a later attempt.
  const refused = page.waitForEvent('requestfailed', (request) =>
    request.url().endsWith('/dashboards'),
  );
  await openChat(page, 'Team');
  await refused;
  await page.unroute(API);
  await expect(button(page, 'Outlets')).toBeVisible(BY_ITSELF);
});

test('what failed in a short gap loads again, although the event stream outlived it', async ({
  server,
  openApp,
}) => {
  test.slow();
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  const { conversationId } = await server.say(budi, ani, 'See you at the harbour');
  const owner = await server.clientOf(ANI);
  const sender = await server.clientOf(BUDI);
  const group = { kind: 'group', title: 'Hiking', memberIds: [ani.id, citra.id] };
  await sender.get('POST /v1/conversations', group);
  // Ani has blocked Citra from the start, set straight in the server's state. `Unblock` is
  // therefore the right button later on.
  server.service.state.accounts.get(ani.id)!.blocked.add(citra.id);
  await seedSpace(owner, { type: 'ledger', title: 'Shop' });
  const page = await openApp(ANI, { hasClock: true });
  // Uploads the content as Budi, sends a message that carries the new media id, and returns the
  // glob of that file's download, so that `gap` can cut off one file and leave the others.
  async function receive(name: string, content: Buffer) {
    const chat = `/v1/conversations/${conversationId}`;
    const { id: mediaId } = await sender.get(`POST ${chat}/media?name=${name}`, content);
    await sender.get(`POST ${chat}/messages`, { id: newMessageId(), body: '', mediaId });
    return `**/v1/media/${mediaId}`;
  }
  const notes = await receive('notes.txt', Buffer.from('Bring a rope'));
  // This picture must arrive before `two.png`, because `openSecondPhoto` gets from here to the
  // other with `Next`.
  await receive('one.png', (await makePhoto(page, 'one.png', 'teal')).buffer);
  const photo = await receive('two.png', (await makePhoto(page, 'two.png', 'navy')).buffer);

  /** Only this path is cut off. Afterwards a message makes the app ask for something else. */
  async function gap(path: string, open: () => Promise<void>, failure: Locator, loaded: Locator) {
    await page.route(path, (route) => route.abort());
    await open();
    // `failure` has to show and `loaded` has to be absent before the path is opened again, or
    // content that was there all along would pass.
    await expect(failure).toBeVisible();
    await expect(loaded).toBeHidden();
    await page.unroute(path);
    // The app may have retried in vain, and would wait before it does so again.
    await page.clock.setSystemTime((await page.evaluate(() => Date.now())) + 600_000);
    await server.say(budi, ani, 'Are you there?');
    await expect(loaded).toBeVisible();
  }

  const dialog = page.getByRole('dialog').last();
  const search = page.getByLabel('Search conversations');
  const hit = page.getByText('See you at the harbour');
  await gap('**/v1/search?*', () => search.fill('harbour'), page.getByText('No results'), hit);
  await press(page, 'Clear search');

  async function openSecondPhoto() {
    await openChat(page, 'Budi');
    const first = button(page, 'Open image').filter({ has: page.getByAltText('one.png') });
    // Not by a click, because the rows still grow while the pictures come.
    await first.press('Enter');
    await press(page, 'Next');
  }
  const noPhoto = page.getByText('The picture could not be loaded.');
  await gap(photo, openSecondPhoto, noPhoto, dialog.locator('img'));
  await page.keyboard.press('Escape');
  const noFile = page.getByText('The file could not be opened.');
  await gap(notes, () => press(page, /notes.txt/), noFile, page.getByText('Bring a rope'));
  await page.keyboard.press('Escape');
  await press(page, 'Back');

  // The names of the chat's row and of the button in the open chat both begin with Hiking. The
  // composer shows that the chat is open, so the second press does not come too early.
  async function openMember() {
    await press(page, 'Hiking');
    await expect(composer(page)).toBeVisible();
    await press(page, /^Hiking/);
    await press(page, /^View the profile of Citra/);
  }
  // While the list of blocks is unknown the profile offers `Block`, as for anybody who is not
  // blocked. That is the failure here, and it must turn into `Unblock`.
  await gap('**/v1/me/blocks', openMember, button(page, 'Block'), button(page, 'Unblock'));
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await press(page, 'Back');

  async function openWebhook() {
    await openSpace(page, 'Shop');
    await press(page, 'Space menu');
    await press(page, 'Ledger webhook');
  }
  const noSettings = page.getByText(/^Check the account, transaction type/);
  const mapping = page.getByText('JSON mapping');
  await gap('**/ledger-webhook', openWebhook, noSettings, mapping);
  await closeSheet(page);
  await press(page, 'Back');

  await owner.get('PUT /v1/me/two-step', { password: 'correct horse' });
  const unknown = page.getByText('This could not be loaded.');
  const isOn = page.getByText('Two-step verification is on');
  // This glob ends at `me`, so paths below it such as `/v1/me/blocks` still get through.
  await gap('**/v1/me', () => openPage(page, /^Security/), unknown, isOn);
});

test('an invitation that could not be read is not lost', async ({ server, openApp }) => {
  await server.seed(ANI, BUDI);
  const limits = { expiresInHours: 24, maxUses: 0 };
  const { token } = await (await server.clientOf(BUDI)).get('POST /v1/me/invites', limits);
  const page = await openApp(ANI);
  await press(page, 'Invite friends');
  await page.getByRole('dialog').getByRole('textbox').fill(token);
  await page.route(API, (route) => route.abort());
  await page.getByRole('dialog').getByRole('textbox').press('Enter');
  await expect(page.getByRole('dialog').getByRole('textbox')).toHaveCount(0);
  const retry = button(page.getByRole('dialog'), 'Try again');
  await expect(retry).toBeVisible();
  await checkScreen(page, 'join-offline');
  // Only the invitation gets through, so that it is the button that loads it.
  await page.route('**/v1/invites/**', (route) => route.continue());
  // Playwright asks the route that was added last first. The invitation goes on to the server
  // while the older route still aborts the other requests.
  await retry.click();
  await expect(page.getByText('Budi invites you to chat.')).toBeVisible();
});

test('what is recorded and taken offline outlives the app, and arrives once', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'How was it?');
  const page = await openApp(ANI, { permissions: ['microphone'] });
  await expect(chatRow(page, 'Budi')).toBeVisible();
  await cutOff(page, server);
  await openChat(page, 'Budi');
  await button(page, 'Record a voice message').click();
  // Waits for at least two seconds of recording: `0:02` and `0:15` match, `0:01` does not.
  await expect(page.getByRole('timer')).toHaveText(/0:(0[2-9]|[1-5]\d)/);
  await button(page, 'Send the voice message').click();
  await attachFiles(page, 'Photos & videos', await makePhoto(page, 'harbour.png', 'teal', 'navy'));
  await button(page.getByRole('dialog'), /^Send/).click();
  const unsent = page.getByRole('button', { name: /^Failed to send/ });
  await expect(unsent).toHaveCount(2, BY_ITSELF);

  // The route outlives the reload, so the app starts again without the server. The two unsent
  // items, with their picture and sound, can then come from nowhere but the device.
  await page.reload();
  await openChat(page, 'Budi');
  await expect(unsent).toHaveCount(2);
  await expect(button(page, 'Open image')).toBeVisible();
  await button(page, 'Play voice message').click();
  await expect(button(page, 'Pause voice message')).toBeVisible();
  await checkScreen(page, 'files-unsent');

  await page.unroute(API);
  await expect(unsent).toHaveCount(0, BY_ITSELF);
  // Counted on Budi's side, where a file that was sent twice during the retries would show up as
  // two.
  const other = await openApp(BUDI);
  await openChat(other, 'Ani');
  await expect(button(other, 'Play voice message')).toHaveCount(1);
  await expect(button(other, 'Open image')).toHaveCount(1);
});
