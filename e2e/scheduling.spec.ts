/*
 * Tests messages that are sent later, with two signed-in users so that the bubble in the other
 * user's chat proves the sending. In the first test the server holds the messages and its clock
 * skips an hour; in the second the chat is encrypted and the clock of the sender's page moves
 * instead. Both open a waiting message for editing, let it go out meanwhile and check that the
 * typed text survives. The helpers build on each other: one leaves a single message waiting, the
 * next needs exactly one.
 */
import type { Page } from '@playwright/test';
import { expect, NARROW, test } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { bubble, button, composer, openChat } from './support/steps';

const HOUR_MS = 3_600_000;

/**
 * The empty composer shows that the text was taken over, so the caller can go straight on to the
 * list of scheduled messages.
 */
async function scheduleInOneHour(page: Page, text: string) {
  await composer(page).fill(text);
  await button(page, 'Schedule message').click();
  await button(page, /^In 1 hour/).click();
  await expect(composer(page)).toHaveValue('');
}

const GONE = 'This message was already sent, deleted or changed.';
/**
 * Exact, because a name otherwise matches any label that contains the word.
 */
const editor = (page: Page) => page.getByRole('textbox', { name: 'Message', exact: true });

/**
 * Needs exactly one waiting message: the label carries the count, and a second Edit button would
 * make the click ambiguous. The new text is left unsaved.
 */
async function startEditing(page: Page, text: string) {
  await button(page, '1 scheduled message').click();
  await button(page, 'Edit').click();
  await editor(page).fill(text);
}

/** The message was sent while it was being edited. */
async function expectKept(page: Page, text: string) {
  await expect(page.getByText(GONE)).toBeVisible();
  await button(page, 'Save').click();
  await expect(button(page, 'Save')).toBeEnabled();
  await expect(page.getByText(GONE)).toBeVisible();
  await expect(editor(page)).toHaveValue(text);
}

test('the server sends a scheduled message; others are edited, sent or deleted', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  // The sessions must outlast the hour that the server's clock skips below.
  await server.control('/limits', { accessTokenSeconds: 86_400 });
  await server.say(budi, ani, 'Remind me');
  const page = await openApp(ani, { viewport: NARROW });
  const other = await openApp(budi);
  await openChat(page, 'Budi');
  await openChat(other, 'Ani');

  await composer(page).fill('Not needed');
  await button(page, 'Schedule message').click();
  // Hour 24 is refused and the form stays open, so the time can be corrected in place.
  await page.getByLabel('Time, hours and minutes').fill('2400');
  await button(page, 'Schedule').click();
  await expect(page.getByText('Enter a valid date and time.')).toBeVisible();
  await checkScreen(page, 'schedule');
  await page.getByLabel('Time, hours and minutes').fill('0930');
  // A week ahead, 09:30 is in the future at whatever hour the test runs.
  await button(page, '+1 week').click();
  await button(page, 'Schedule').click();
  await expect(composer(page)).toHaveValue('');
  await scheduleInOneHour(page, 'Buy rice');
  await expect(button(page, '2 scheduled messages')).toBeVisible();
  await checkScreen(page, 'scheduled-bar');

  await button(page, '2 scheduled messages').click();
  await expect(button(page, 'Delete')).toHaveCount(2);
  await checkScreen(page, 'scheduled-list');
  // The last row is "Not needed", although it was scheduled first. Once it is gone, a single Edit
  // button is left.
  await button(page, 'Delete').last().click();
  await button(page, 'Press again to delete').click();
  await expect(page.getByText('Not needed')).toHaveCount(0);
  await button(page, 'Edit').click();
  await editor(page).fill('Buy rice and eggs');
  await checkScreen(page, 'scheduled-edit');
  await button(page, 'Save').click();
  await button(page, 'Send now').click();
  await expect(bubble(other, 'Buy rice and eggs')).toBeVisible();
  await expect(page.getByText('Nothing is waiting to be sent.')).toBeVisible();
  await page.keyboard.press('Escape');

  await scheduleInOneHour(page, 'On time');
  await startEditing(page, 'Changed too late');
  // The message falls due while its editor is still open.
  await server.control('/clock', { addMs: HOUR_MS });
  await expect(bubble(other, 'On time')).toBeVisible();
  await expectKept(page, 'Changed too late');
  await button(page, 'Cancel').click();
  await expect(page.getByText('Nothing is waiting to be sent.')).toBeVisible();
  await expect(page.getByText(GONE)).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(button(page, /scheduled message/)).toHaveCount(0);
});

test('in an encrypted chat the device keeps the message and sends it', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const { conversationId } = await server.say(budi, ani, 'Remind me');
  const page = await openApp(ani, { theme: 'dark', hasClock: true });
  const other = await openApp(budi);
  await openChat(page, 'Budi');
  await openChat(other, 'Ani');
  await server.keysPublished(ani, budi);
  await (await server.clientOf(ani)).get(`PUT /v1/conversations/${conversationId}/e2ee`, {
    on: true,
  });
  await expect(button(page, /^Budi, Encrypted/)).toBeVisible();
  await scheduleInOneHour(page, 'A secret for later');
  await startEditing(page, 'Changed too late');
  // This sets the time without firing timers, so the app has to notice the change by itself; hence
  // the longer timeout below.
  await page.clock.setSystemTime(Date.now() + HOUR_MS);
  await expect(bubble(other, 'A secret for later')).toBeVisible({ timeout: 30_000 });
  await expectKept(page, 'Changed too late');
  // Neither the scheduled text nor the edited one may have reached the server in readable form.
  expect(JSON.stringify(await server.requests())).not.toMatch(/secret for later|too late/);
});
