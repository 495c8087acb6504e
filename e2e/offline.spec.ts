/** Screens without a connection. Only the server is cut off, since a phone has all of the code. */
import type { Page } from '@playwright/test';
import { seedLinkedGroup, seedOutlets } from '#test/moduleSeed';
import { seedSpace } from '#test/spaceSeed';
import { expect, test } from './support/fixtures';
import type { JourneyServer } from './support/journeyServer';
import { attachFiles, button, makePhoto } from './support/mediaSteps';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { closeSheet, press } from './support/settingsSteps';
import { bubble, chatRow, openChat } from './support/steps';

const API = '**/v1/**';
/** The engine's longest pause between two attempts is about 40 seconds. */
const BY_ITSELF = { timeout: 60_000 };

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
  const page = await openApp(ani);
  await expect(chatRow(page, 'Budi')).toBeVisible();
  await cutOff(page, server);

  await openChat(page, 'Budi');
  await expect(page.getByText('This could not be loaded.')).toBeVisible();
  await checkScreen(page, 'chat-offline');
  await press(page, 'Conversation menu');
  await press(page, 'Media, files, and links');
  const sheet = page.getByRole('dialog');
  await expect(sheet.getByText('This could not be loaded.')).toBeVisible();
  await closeSheet(page);
  await press(page, '1 scheduled message');
  await expect(button(sheet, 'Try again')).toBeVisible();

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
  const refused = page.waitForEvent('requestfailed', (request) =>
    request.url().endsWith('/dashboards'),
  );
  await openChat(page, 'Team');
  await refused;
  await page.unroute(API);
  await expect(button(page, 'Outlets')).toBeVisible(BY_ITSELF);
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
  await expect(page.getByRole('timer')).toHaveText(/0:(0[2-9]|[1-5]\d)/);
  await button(page, 'Send the voice message').click();
  await attachFiles(page, 'Photos & videos', await makePhoto(page, 'harbour.png', 'teal', 'navy'));
  await button(page.getByRole('dialog'), /^Send/).click();
  const unsent = page.getByRole('button', { name: /^Failed to send/ });
  await expect(unsent).toHaveCount(2, BY_ITSELF);

  await page.reload();
  await openChat(page, 'Budi');
  await expect(unsent).toHaveCount(2);
  await expect(button(page, 'Open image')).toBeVisible();
  await button(page, 'Play voice message').click();
  await expect(button(page, 'Pause voice message')).toBeVisible();
  await checkScreen(page, 'files-unsent');

  await page.unroute(API);
  await expect(unsent).toHaveCount(0, BY_ITSELF);
  const other = await openApp(BUDI);
  await openChat(other, 'Ani');
  await expect(button(other, 'Play voice message')).toHaveCount(1);
  await expect(button(other, 'Open image')).toHaveCount(1);
});
