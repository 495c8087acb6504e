/** Three people run a group and a channel through the screens alone. */
import { createRequire } from 'node:module';
import type { Page } from '@playwright/test';
import type jsQR from 'jsqr';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import {
  answer,
  closeSheet,
  openSettings,
  press,
  pressClose,
  settingsSheet,
  turnOnEncryption,
} from './support/settingsSteps';
import { bubble, chatRow, openChat, sendText, signIn } from './support/steps';

/**
 * Twelve groups of five digits, 60 in all: eleven followed by one space or line break, then the
 * last.
 */
const SAFETY_NUMBER = /^(\d{5}\s){11}\d{5}$/;

/**
 * Makes a group of the page's owner and Budi, who is looked up by his phone number. The result is
 * picked inside the dialog, so a chat row with his name cannot match. Returns once the dialog is
 * gone, so the caller can use the screen behind it.
 */
async function createGroup(page: Page, name: string) {
  await press(page, 'Create new');
  await press(page, 'New group');
  await expect(page.getByLabel('Group name')).toBeFocused();
  await page.getByLabel('Group name').fill(name);
  await page.getByLabel(/^Name, number/).fill(BUDI.phone);
  await page.getByLabel(/^Name, number/).press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: /Budi/ }).click();
  await press(page, 'Create group');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

/** Creates a link in the open invite sheet, and reads it from a screenshot of its QR code. */
async function scanNewLink(page: Page): Promise<string> {
  await press(page, 'Create link');
  // Takes a picture of the code as it is drawn, with animations stopped so that no half-faded
  // frame is read.
  const picture = await page
    .getByRole('img', { name: /^QR code/ })
    .screenshot({ animations: 'disabled' });
  // An ES module has no require of its own, so one is made to find the package's file. Loaded as a
  // plain script, it puts jsQR on the page's window.
  await page.addScriptTag({ path: createRequire(import.meta.url).resolve('jsqr') });
  // Arguments to evaluate must be serialisable, so the screenshot travels as a list of numbers and
  // is put together again as an image inside the page. The canvas then gives the raw pixels that
  // the decoder needs.
  const link = await page.evaluate(
    async (bytes) => {
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
      const { width, height } = bitmap;
      const canvas = new OffscreenCanvas(width, height).getContext('2d')!;
      canvas.drawImage(bitmap, 0, 0);
      const decode = (window as unknown as { jsQR: typeof jsQR }).jsQR;
      // The decoder returns null when it finds no code. The word used instead is not on the
      // screen, so the check after this call fails and names it.
      return (
        decode(canvas.getImageData(0, 0, width, height).data, width, height)?.data ?? 'unreadable'
      );
    },
    [...picture],
  );
  // The scanned link must equal the one printed in the sheet, so a code that leads elsewhere is
  // caught here.
  await expect(page.getByText(link, { exact: true })).toBeVisible();
  return link;
}

/** Leaves the settings open. */
async function safetyNumberWith(page: Page, name: string) {
  await openSettings(page);
  const check = page.getByRole('button', { name: `View safety number: ${name}` });
  const list = page.getByRole('button', { name: "View members' safety numbers" });
  // isVisible answers at once and does not wait. Waiting for the list button first makes sure the
  // sheet is drawn before the next line decides whether the members' numbers still have to be
  // unfolded.
  await expect(list).toBeVisible();
  if (!(await check.isVisible())) await list.click();
  await check.click();
  await expect(check).toBeEnabled();
  // Being in the document is not enough: opening the number must also bring it into view.
  await expect(page.getByText(SAFETY_NUMBER)).toBeInViewport();
  return page.getByText(SAFETY_NUMBER).innerText();
}

/** The device loses its database, and with it its keys, but stays signed in under its old id. */
async function reinstall(page: Page) {
  // Another page of the same origin, so it reaches the same IndexedDB. Leaving the app first
  // matters because a database is deleted only after its open connections are closed.
  await page.goto('/legal/terms');
  await page.evaluate(
    () =>
      new Promise((done) =>
        indexedDB.deleteDatabase('quelmor-sql').addEventListener('success', done),
      ),
  );
  // The wait starts before the navigation, or a fast response could be missed. Returning only
  // after the new keys are published means that the next message is sent under the new identity.
  const published = page.waitForResponse('**/v1/keys/device');
  await page.goto('/');
  await published;
}

// One long story in steps that build on each other: Budi's admin role from the first step lets him
// invite and remove Citra later, and the safety number from the second is compared after his key
// changes.
test('a group gets roles, encryption, a new key, a new member and is cleared', async ({
  server,
  openApp,
}) => {
  // Triples the time limit, as three pages go through the whole story.
  test.slow();
  await server.seed(ANI, BUDI, CITRA);
  const [ani, budi, citra] = await Promise.all([
    openApp(ANI, { viewport: WIDE }),
    openApp(BUDI, { theme: 'dark' }),
    openApp(CITRA, { viewport: NARROW }),
  ]);
  await createGroup(ani, 'Arisan');
  await press(budi, 'Arisan');
  await openSettings(budi);
  // Budi is still a plain member, so the sheet explains the limit and the auto-delete choices are
  // disabled.
  await expect(budi.getByText(/^Only an owner or admin can turn on/)).toBeVisible();
  await expect(budi.getByRole('radio', { name: 'Every week' })).toBeDisabled();

  await test.step('roles', async () => {
    await openSettings(ani);
    await checkScreen(ani, 'settings-group-wide');
    await press(ani, 'Members · 2');
    await press(ani, 'Make admin: Budi');
    await answer(ani, 'Make Budi an admin?', 'Make admin');
    await expect(ani.getByRole('button', { name: 'Remove admin: Budi' })).toBeVisible();
    await closeSheet(ani);

    // Budi's sheet has been open since before his promotion, so the new rights must reach it
    // without being opened again.
    await press(budi, 'Add a description');
    await budi.getByLabel('Describe the group').fill('Every first Sunday');
    await press(budi, 'Save changes');
    await expect(budi.getByRole('button', { name: 'Edit description' })).toBeVisible();
    // Any valid PNG will do as a group photo, and a screenshot saves keeping a file for it.
    const picture = { name: 'photo.png', mimeType: 'image/png', buffer: await ani.screenshot() };
    // The listener must exist before the press that opens the file chooser; awaiting it here would
    // block, as nothing has been pressed yet.
    const chooser = budi.waitForEvent('filechooser');
    await press(budi, 'Add a group photo');
    await (await chooser).setFiles(picture);
    await expect(budi.getByRole('button', { name: 'Remove group photo' })).toBeEnabled();
    await checkScreen(budi, 'settings-group-dark');
    await closeSheet(budi);
  });

  // The step returns the number, so that the next one can prove that it changed.
  const number = await test.step('encryption and equal safety numbers', async () => {
    // Encryption needs the public keys of the other devices, so wait until the server has them.
    await server.keysPublished(BUDI, CITRA);
    await turnOnEncryption(ani);
    await closeSheet(ani);
    await sendText(budi, 'Only we can read this');
    await expect(bubble(ani, 'Only we can read this')).toBeVisible();
    const seenByAni = await safetyNumberWith(ani, 'Budi');
    // Both sides work from their own screens and must arrive at the same number. Budi's sheet may
    // stay open, since the reinstall that follows loads his page anew.
    expect(await safetyNumberWith(budi, 'Ani')).toBe(seenByAni);
    await checkScreen(budi, 'safety-group-dark');
    await closeSheet(ani);
    return seenByAni;
  });

  await test.step('a changed key stays locked until it is accepted', async () => {
    await reinstall(budi);
    await press(budi, /^Arisan/);
    await sendText(budi, 'From my new phone');
    const notice = ani.getByText(/security key has changed/);
    await expect(notice).toBeVisible();
    // Checked after the notice has appeared, so the message is known to be held back and not
    // merely late.
    await expect(bubble(ani, 'From my new phone')).toBeHidden();
    const changed = await safetyNumberWith(ani, 'Budi');
    expect(changed).not.toBe(number);
    // The new number differs from the old one, yet both sides agree on it again, which is what
    // people compare before they accept.
    expect(await safetyNumberWith(budi, 'Ani')).toBe(changed);
    await closeSheet(budi);
    await checkScreen(ani, 'safety-changed');
    await press(ani, 'Accept new key');
    await expect(ani.getByText(/^A security key in this conversation changed/)).toBeHidden();
    await closeSheet(ani);
    // The held message was not lost: accepting the key makes it readable without sending it again.
    await expect(bubble(ani, 'From my new phone')).toBeVisible();
    await expect(notice).toBeHidden();
  });

  // Accepting one new key must not make the app accept the next one silently.
  await test.step('a second key change is announced too', async () => {
    await reinstall(budi);
    await press(budi, /^Arisan/);
    await sendText(budi, 'Another new phone');
    await expect(ani.getByText(/security key has changed/)).toBeVisible();
    // Called for what it opens, not for the number: the button to accept the key is pressed from
    // there.
    await safetyNumberWith(ani, 'Budi');
    await press(ani, 'Accept new key');
    await expect(ani.getByText(/^A security key in this conversation changed/)).toBeHidden();
    await closeSheet(ani);
    await expect(bubble(ani, 'Another new phone')).toBeVisible();
  });

  await test.step('joining by the QR code of an invite link', async () => {
    await openSettings(budi);
    await press(budi, 'Group invite link');
    const link = await scanNewLink(budi);
    await checkScreen(budi, 'invite-dark');
    await closeSheet(budi);
    await citra.goto(link);
    // The count is taken before Citra joins, so it covers Ani and Budi only.
    await expect(citra.getByText('2 members · Invited by Budi')).toBeVisible();
    await checkScreen(citra, 'join-narrow');
    await press(citra, 'Join group');
    await sendText(citra, 'Hello all');
    await expect(bubble(ani, 'Hello all')).toBeVisible();
    // Sent before Citra joined, so it must not appear for her. Her own message has already reached
    // Ani, which shows that the chat works for her by now.
    await expect(bubble(citra, 'Only we can read this')).toBeHidden();
  });

  await test.step('an admin removes a member', async () => {
    await openSettings(citra);
    // Opens a dialog on Citra's page and leaves it there. Her removal has to close it, which the
    // dialog count of 0 checks below.
    await press(citra, 'Clear conversation…');
    await openSettings(budi);
    await press(budi, 'Members · 3');
    // One button in a group of three: an admin may remove Citra, but gets no such action for the
    // owner or for himself, and cannot hand out roles.
    await expect(budi.getByRole('button', { name: /^(Remove|Make).*: / })).toHaveCount(1);
    await checkScreen(budi, 'members-dark');
    await press(budi, 'Remove: Citra');
    await answer(budi, 'Remove Citra from the group?', 'Remove');
    await expect(citra.getByText('You are no longer a member of this group.')).toBeVisible();
    await expect(citra.getByRole('dialog')).toHaveCount(0);
    await closeSheet(budi);
  });

  await test.step('clearing for everyone', async () => {
    await openSettings(ani);
    await press(ani, 'Clear conversation…');
    await ani.getByRole('radio', { name: /^For everyone/ }).click();
    await checkScreen(ani, 'clear');
    await press(ani, 'Delete for everyone');
    await expect(ani.getByRole('dialog')).toHaveCount(0);
    await expect(bubble(ani, 'Hello all')).toBeHidden();
    // Budi's page loses the message too, which sets this choice apart from clearing one's own
    // copy.
    await expect(bubble(budi, 'Hello all')).toBeHidden();
  });
});

// Budi uses the plain page fixture, which is not signed in, while Ani comes through openApp.
test('a personal link waits for the sign-in, and the new chat is encrypted', async ({
  server,
  openApp,
  page: budi,
}) => {
  await server.seed(ANI, BUDI);
  const ani = await openApp(ANI);
  await press(ani, 'Invite friends');
  const link = await scanNewLink(ani);
  await budi.goto(link);
  // The link was opened before there was an account to use it, so the app has to remember it
  // through the sign-in and then show the invitation.
  await signIn(budi, BUDI);
  await expect(budi.getByText('Ani invites you to chat.')).toBeVisible();
  await press(budi, 'Start chat');
  await sendText(budi, 'Hello');

  // The link is revoked after Budi has used it. The chat must remain, as Ani opens it right
  // afterwards.
  await press(ani, 'Revoke');
  await answer(ani, 'Revoke this link?', 'Revoke');
  await expect(ani.getByText('No active link.')).toBeVisible();
  await expect(ani.getByText(link)).toBeHidden();
  await closeSheet(ani);
  await openChat(ani, 'Budi');
  await server.keysPublished(BUDI);
  await turnOnEncryption(ani);
  await openSettings(budi);
  await press(ani, 'View safety number');
  await press(budi, 'View safety number');
  // The ratio of 1 asks for the whole number to be in view, since a cut-off one cannot be
  // compared.
  await expect(ani.getByText(SAFETY_NUMBER)).toBeInViewport({ ratio: 1 });
  await expect(budi.getByText(SAFETY_NUMBER)).toHaveText(
    await ani.getByText(SAFETY_NUMBER).innerText(),
  );
  await checkScreen(ani, 'safety-direct');
});

test('a channel gains a subscriber, who is promoted', async ({ server, openApp }) => {
  await server.seed(ANI, BUDI);
  const [ani, budi] = await Promise.all([openApp(ANI, { viewport: NARROW }), openApp(BUDI)]);
  await press(ani, 'Create new');
  await press(ani, 'New channel');
  await expect(ani.getByLabel('Channel name')).toBeFocused();
  await ani.getByLabel('Channel name').fill('News');
  await press(ani, 'Create channel');
  await sendText(ani, 'First post');
  await openSettings(ani);
  await expect(ani.getByText(/^Nobody has subscribed yet/)).toBeVisible();
  await press(ani, 'Invite to channel');
  const link = await scanNewLink(ani);
  await closeSheet(ani);

  await press(budi, 'Create new');
  await press(budi, 'Invite with a link or QR');
  // Words after the link spoil it, while words before it, as in the second try, are ignored.
  await budi.getByLabel('Paste the link here').fill(`${link} please`);
  await press(budi, 'Open');
  await expect(budi.getByText('That is not a Quelmor invite link.')).toBeVisible();
  await checkScreen(budi, 'invite-personal');
  await budi.getByLabel('Paste the link here').fill(`Join us: ${link}`);
  await press(budi, 'Open');
  await press(budi, 'Join channel');
  // Posted before Budi subscribed, yet he can read it, unlike the earlier messages of the
  // encrypted group above.
  await expect(bubble(budi, 'First post')).toBeVisible();

  await openSettings(ani);
  await expect(ani.getByRole('heading', { name: 'Subscribers · 1' })).toBeVisible();
  await ani.getByRole('button', { name: 'Make admin: Budi' }).scrollIntoViewIfNeeded();
  await checkScreen(ani, 'settings-channel-narrow');
  await press(ani, 'Make admin: Budi');
  await answer(ani, 'Make Budi an admin?', 'Make admin');
  // The owner is not counted as a subscriber, and neither is an admin, so the promotion takes the
  // count from 1 to 0. Budi can now post himself.
  await expect(ani.getByRole('heading', { name: 'Subscribers · 0' })).toBeVisible();
  await sendText(budi, 'Second post');
  await expect(bubble(budi, 'Second post')).toBeVisible();
});

test('a webhook posts into a group until it is revoked', async ({ server, openApp }) => {
  await server.seed(ANI, BUDI);
  const ani = await openApp(ANI);
  // The integrations entry may sit under a folded Developer section. It is unfolded only when the
  // entry is out of sight, so the helper works on both visits.
  const openIntegrations = async () => {
    await openSettings(ani);
    const entry = ani.getByRole('button', { name: /^Integrations/ });
    if (!(await entry.isVisible())) await press(ani, 'Developer');
    await entry.click();
  };
  await createGroup(ani, 'Builds');
  await openIntegrations();
  await ani.getByLabel('Integration name').fill('Build server');
  await press(ani, 'Make address');
  const address = await ani.getByText(/^http\S+$/).innerText();
  await checkScreen(ani, 'integrations-secret');
  // Closing the sheet while a new address is on show asks first. Cancel keeps the sheet open, and
  // the explicit button then confirms that the address was copied.
  await pressClose(ani);
  await answer(ani, 'Copied it?', 'Cancel');
  await press(ani, 'Done, I have copied it');

  await ani.getByLabel('Bot name').fill('Relay');
  await ani.keyboard.press('Enter');
  await expectBriefly(ani, 'Bot added to this group', () =>
    press(ani, 'Add to this group: Relay · bot'),
  );
  await ani.getByLabel('Name', { exact: true }).fill('Archive');
  await ani.getByLabel('Address (http/https)').fill('http://127.0.0.1:9/hook');
  await press(ani, 'Add outgoing webhook');
  await ani.getByText('Nothing sent yet').scrollIntoViewIfNeeded();
  await checkScreen(ani, 'integrations-bots');
  await pressClose(ani);
  await answer(ani, 'Copied it?', 'Close');

  // The same request is sent twice: it must succeed while the webhook exists and give 404 after it
  // is revoked.
  const post = () => ani.request.post(address, { data: { text: 'Build 42 lulus' } });
  await expect(await post()).toBeOK();
  await expect(bubble(ani, 'Build 42 lulus')).toBeVisible();
  await expect(ani.getByText('Build server · integrasi').last()).toBeVisible();
  await openIntegrations();
  await expect(ani.getByText(/^Last used/)).toBeVisible();
  await press(ani, 'Revoke: Build server');
  await answer(ani, 'Its address stops working', 'Revoke');
  // The bot and the outgoing webhook from above do not count here, so the list is empty once the
  // incoming one is gone.
  await expect(ani.getByText('No integrations yet.')).toBeVisible();
  expect((await post()).status()).toBe(404);
});

test('a direct chat: privacy choices, a refused report, and blocking with the next', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [me, budi] = await server.seed(ANI, { ...BUDI, username: 'budi', bio: 'Coffee first' });
  await server.say(budi, me, 'Buy cheap coins');
  const ani = await openApp(ANI);
  await chatRow(ani, 'Budi').click({ button: 'right' });
  await press(ani, 'Conversation info');
  await expect(settingsSheet(ani).getByText('Coffee first')).toBeVisible();
  await checkScreen(ani, 'settings-direct');
  await ani.getByRole('radio', { name: 'Every week' }).click();
  // A shorter time can remove messages that would have stayed, so it asks first. Going from a week
  // to a month afterwards applies without a question.
  await answer(ani, 'Shorten auto-delete?', 'Continue');
  await expect(ani.getByRole('radio', { name: 'Every week' })).toBeChecked();
  await ani.getByRole('radio', { name: 'Every month' }).click();
  await expect(ani.getByRole('radio', { name: 'Every month' })).toBeChecked();
  await checkScreen(ani, 'settings-direct-retention');
  await ani.getByRole('radio', { name: 'On this device only', exact: true }).click();
  // Cancelling must put the choice back to the setting that was in force.
  await answer(ani, 'Store on this device only', 'Cancel');
  await expect(ani.getByRole('radio', { name: /^Follow.*Stored on the server/ })).toBeChecked();
  await ani.getByRole('switch', { name: 'Protect content' }).click();
  await expect(ani.getByRole('switch', { name: 'Protect content' })).toBeChecked();
  await closeSheet(ani);

  await bubble(ani, 'Buy cheap coins').click({ button: 'right' });
  await press(ani, 'Report');
  await ani.getByRole('radio', { name: 'Scam' }).click();
  await ani.getByRole('switch', { name: 'Also block Budi' }).click();
  await checkScreen(ani, 'report');
  pageErrors.allow(/429/);
  // The first report is refused. The report and the block go together, so a refused report must
  // not block Budi either; the server's own state proves that below.
  await server.fault({
    method: 'POST',
    path: '/v1/reports',
    status: 429,
    code: 'too_many_reports',
  });
  await press(ani, 'Send report');
  await answer(ani, 'Too many of your reports', 'OK');
  const { accounts, reports } = server.service.state;
  expect(accounts.get(me.id)!.blocked.size).toBe(0);
  await press(ani, 'Send report');
  await expect(ani.getByRole('button', { name: 'Unblock' })).toBeVisible();
  // The list is the server's live array, so it includes the second try. The match also checks the
  // length: the refused report left nothing behind.
  expect(reports.map(({ body }) => body)).toMatchObject([
    { userId: budi.id, reason: 'scam', text: 'Buy cheap coins' },
  ]);
});
