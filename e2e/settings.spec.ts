/*
 * Walks through the settings pages and compares what they show with the state of the test server.
 * All tests but the one for the demo seed accounts and open the app as the first of them. Several
 * hold the server's own account object: they change it to set up a case, or read it to see what a
 * save has stored, polling where the request may still be on its way. Expected page errors and
 * server faults are registered before the click that causes them.
 */
import type { Page } from '@playwright/test';
import { enterDemo } from './support/enterDemo';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { button, downloadBy, makePhoto } from './support/mediaSteps';
import { ANI, BUDI, CODE } from './support/people';
import { checkScreen } from './support/screens';
import { openPage } from './support/settingsSteps';
import { bubble, chatRow, chatsHeading, openChat } from './support/steps';
import { untilStored } from './support/stored';

const PASSWORD = 'correct horse';

/**
 * A pattern ignores the exact option, so it can match the start of a label that goes on with an
 * explanation; a string must be the whole label.
 */
const radio = (page: Page, name: string | RegExp) => page.getByRole('radio', { name, exact: true });
/**
 * Exact, or "Name" would also find "Username", since the default match ignores case and accepts
 * part of a label.
 */
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true });
/**
 * Looks only inside the dialog, because the button that opened it can have the same label, as with
 * "Remove photo".
 */
const confirm = (page: Page, label: string) => button(page.getByRole('alert'), label).click();

test('name, username, bio, photo and a linked e-mail address', async ({ server, openApp }) => {
  // Budi takes no part here except to own the username that Ani tries to take.
  const [ani] = await server.seed(ANI, { ...BUDI, username: 'budi_s' });
  const page = await openApp(ani, { hasClock: true });
  // Fetched once and read only after all the edits, so the check relies on the server changing
  // this same object.
  const stored = server.service.state.accounts.get(ani.id)!;
  await openPage(page, /^Account/);

  await button(page, 'Name: Ani').click();
  await field(page, 'Name').fill('A');
  await expect(page.getByText('The name needs at least 2 characters.')).toBeVisible();
  await field(page, 'Name').fill('Ani Wijaya');
  await button(page, 'Save changes').click();
  await expect(button(page, 'Name: Ani Wijaya')).toBeVisible();
  await button(page, /^Username: /).click();
  await field(page, 'Username').fill('@budi_s');
  await button(page, 'Save changes').click();
  await expect(page.getByText('That username is taken.')).toBeVisible();
  await checkScreen(page, 'settings-username');
  // The @ is only a way of writing it: the account ends up with "ani_w", as the check of the
  // stored values shows.
  await field(page, 'Username').fill('@ani_w');
  await button(page, 'Save changes').click();
  await expect(button(page, 'Username: @ani_w')).toBeVisible();

  // The wait has to begin before the click, or the event could pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Add photo').click();
  await (await chooser).setFiles(await makePhoto(page, 'me.png', '#e83', '#38e'));
  await expect(button(page, 'Enlarge the picture of Ani Wijaya').locator('img')).toBeAttached();

  await button(page, 'Remove photo').click();
  await confirm(page, 'Remove photo');
  await expect(button(page, 'Add photo')).toBeVisible();

  await button(page, 'Add an email address').click();
  await field(page, 'Email').fill('Ani@Example.com');
  await button(page, 'Send code').click();
  await expect(button(page, /^Resend in 0:/)).toBeDisabled();
  await field(page, 'Verification code').fill('000000');
  await button(page, 'Add').click();
  await expect(page.getByText('The code is wrong or has expired.')).toBeVisible();
  // The error message must not push the button out of view.
  await expect(button(page, 'Add')).toBeInViewport();
  await checkScreen(page, 'settings-link-email');
  // Moves the page's clock past the countdown instead of waiting for it. Asking for another code
  // then starts a new countdown.
  await page.clock.setSystemTime(Date.now() + 30_000);
  await button(page, 'Resend code').click();
  await expect(button(page, /^Resend in 0:/)).toBeDisabled();
  await field(page, 'Verification code').fill(CODE);
  await button(page, 'Add').click();
  await expect(button(page, 'Remove: ani@example.com')).toBeVisible();

  // Saving the bio sends the username along, which linking must not have dropped.
  await button(page, /^Bio: /).click();
  await field(page, 'Bio').fill('Out sailing');
  await button(page, 'Save changes').click();
  await expect(button(page, 'Bio: Out sailing')).toBeVisible();
  await checkScreen(page, 'settings-account');
  expect(stored).toMatchObject({ name: 'Ani Wijaya', username: 'ani_w', bio: 'Out sailing' });

  // The linked e-mail address remains, and the menu shows it beside the name at the end of this
  // test.
  await button(page, `Remove: ${ANI.phone}`).click();
  await confirm(page, 'Remove');
  await expect(button(page, 'Add a phone number')).toBeVisible();
  await button(page, /^Bio: /).click();
  // The first Escape closes only the bio field; the second one leaves the page for the menu.
  await page.keyboard.press('Escape');
  await expect(field(page, 'Bio')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(button(page, 'Ani Wijaya, ani@example.com')).toBeVisible();
  await checkScreen(page, 'settings-menu');
});

test('privacy, blocks and auto-delete', async ({ server, openApp, pageErrors }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const stored = server.service.state.accounts.get(ani.id)!;
  // Blocked before the app opens, so the page has the entry from the start.
  stored.blocked.add(budi.id);
  const page = await openApp(ani, { theme: 'dark' });
  await openPage(page, /^Privacy/);
  await radio(page, 'Hide').click();
  // The choice "Hide" is stored as "nobody". It is polled because the click returns before the
  // server has saved it.
  await expect.poll(() => stored.privacy.presence).toBe('nobody');
  await checkScreen(page, 'settings-privacy');

  // The browser logs the failed request as an error, which is expected here.
  pageErrors.allow(/status of 500/);
  await server.fault({ method: 'PUT', path: '/v1/me/privacy', status: 500 });
  const receipts = page.getByRole('switch', { name: 'Read receipts' });
  await receipts.click();
  await expect(page.getByText('Could not save the setting')).toBeVisible();
  await confirm(page, 'OK');
  // The switch was on, and a failed save must put it back. The stored value is checked again at
  // the end, with readReceipts still true.
  await expect(receipts).toBeChecked();

  await page.getByText('Delete all history on this device').scrollIntoViewIfNeeded();
  await checkScreen(page, 'settings-blocked');
  await button(page, 'Unblock: Budi').click();
  await expect(page.getByText('You have not blocked anyone.')).toBeVisible();
  expect(stored.blocked.size).toBe(0);

  await openPage(page, /^Chats & storage/);
  // Deleting every week has to be confirmed, whereas the change from there to every month takes
  // effect without a dialog.
  await radio(page, 'Every week').click();
  await confirm(page, 'Continue');
  await radio(page, 'Every month').click();
  await radio(page, /^On this device only/).click();
  await confirm(page, 'Continue');
  // Every month is stored in seconds: 30 days of 86,400 seconds make 2,592,000.
  const expected = { storage: 'device', retention: 2_592_000, readReceipts: true };
  await expect.poll(() => stored.privacy).toMatchObject(expected);
  await checkScreen(page, 'settings-chats');
});

test('unblocking in the settings shows in the chat before it is read again', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Good morning');
  server.service.state.accounts.get(ani.id)!.blocked.add(budi.id);
  const page = await openApp(ani);
  // Opening the chat while Budi is blocked makes the app show the block there, which is the state
  // that must not linger.
  await chatRow(page, 'Budi').click();
  await expect(page.getByText('You blocked this person')).toBeVisible();
  await button(page, 'Back').click();
  await openPage(page, /^Privacy/);

  pageErrors.allow(/status of 500/);
  // From here on, reading conversations fails, and the high count covers repeated attempts. The
  // chat can therefore lose its block only through what the app itself changes when the button is
  // pressed.
  await server.fault({ method: 'GET', path: '/v1/conversations*', status: 500, times: 1000 });
  await button(page, 'Unblock: Budi').click();
  await expect(page.getByText('You have not blocked anyone.')).toBeVisible();
  await page.getByRole('tab', { name: /^Chats/ }).click();
  // This step is the real check: the chat has to open normally although it could not be read
  // again.
  await openChat(page, 'Budi');
});

test('wallpaper and text size reach the chat, and a new language stays on the page', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Good morning');
  // The wide window keeps the chat visible beside the settings, so the bubble can be measured
  // while the choices are made.
  const page = await openApp(ani, { viewport: WIDE });
  await openChat(page, 'Budi');
  await openPage(page, /^Appearance/);
  await radio(page, 'Leaf').click();
  await radio(page, 'Large').click();
  const text = bubble(page, 'Good morning').getByText('Good morning');
  await expect(text).toHaveCSS('font-size', '17.5px');
  const backgrounds = await text.evaluate((element) => {
    const found: string[] = [];
    // The wallpaper colour may sit on any element around the bubble, so the colours are collected
    // from the text up to the root, whose parent is null. The check then needs no knowledge of the
    // layout.
    for (let at: Element | null = element; at; at = at.parentElement) {
      found.push(getComputedStyle(at).backgroundColor);
    }
    return found;
  });
  expect(backgrounds).toContain('rgb(229, 241, 230)');
  await checkScreen(page, 'settings-appearance');

  await page.setViewportSize(NARROW);
  await page.keyboard.press('Escape');
  await radio(page, 'Bahasa Indonesia').click();
  // The translated heading proves both things: the language has changed and the same page is still
  // open.
  await expect(page.getByRole('heading', { name: 'Tampilan & bahasa' })).toBeVisible();
  await checkScreen(page, 'settings-appearance-indonesian');
  // Page titles are Indonesian from here on, so the patterns have to be as well.
  await openPage(page, /^Tentang/);
  await checkScreen(page, 'settings-about-indonesian');
  await openPage(page, /^Notifikasi/);
  await checkScreen(page, 'settings-notifications-indonesian');
});

test('a new sign-in is announced, and that device can be signed out', async ({
  server,
  openApp,
}) => {
  const [ani] = await server.seed(ANI);
  const page = await openApp(ani);
  await openPage(page, /^Security/);
  await expect(page.getByText('No other devices are signed in.')).toBeVisible();
  await expect(radio(page, 'After 1 minute')).toBeDisabled();
  await checkScreen(page, 'settings-security');

  // A sign-in is only new if the first check has recorded the devices without it.
  await untilStored(page, 'qm-seen-devices');
  // Signs in to the same account a second time, as a device that the app lists under the name
  // "Test".
  const other = await server.clientOf(ANI);
  // After the reload the app compares the devices with those it recorded and finds the new one.
  await page.reload();
  await expect(page.getByText(/^Someone signed in to your account: Test/)).toBeVisible();
  await confirm(page, 'View devices');
  await button(page, 'Sign out: Test').scrollIntoViewIfNeeded();
  await checkScreen(page, 'settings-devices');
  await button(page, 'Sign out: Test').click();
  await confirm(page, 'Sign out');
  await expect(page.getByText('No other devices are signed in.')).toBeVisible();
  // The list alone would not prove much; the refused request shows that the session has really
  // ended on the server.
  expect((await other.ask('GET /v1/me')).status).toBe(401);

  // Two sessions, to show that one press ends them all and not just the first.
  const others = [await server.clientOf(ANI), await server.clientOf(ANI)];
  await openPage(page, /^Security/);
  await button(page, 'Sign out all other devices').click();
  await confirm(page, 'Sign out');
  await expect(page.getByText('No other devices are signed in.')).toBeVisible();
  for (const client of others) expect((await client.ask('GET /v1/me')).status).toBe(401);
});

test('the two-step password guards tokens and the deletion of the account', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Keep this');
  const page = await openApp(ani, { viewport: NARROW });
  await openPage(page, /^Security/);
  // The same label serves twice: this press opens the form, the later ones submit it.
  await button(page, 'Turn on').click();
  await field(page, 'New extra password').fill(PASSWORD);
  await field(page, 'Repeat password').fill('something else');
  await button(page, 'Turn on').click();
  await expect(page.getByText('The two passwords do not match.')).toBeVisible();
  await checkScreen(page, 'settings-two-step');
  // Only the repeated password is typed again, so the form must have kept the first one after the
  // mismatch.
  await field(page, 'Repeat password').fill(PASSWORD);
  await button(page, 'Turn on').click();
  await expect(button(page, 'Change password')).toBeVisible();

  await openPage(page, /^Developer/);
  await button(page, /^Make a bot token/).click();
  await field(page, 'Token name').fill('Office');
  await field(page, 'Current password').fill(PASSWORD);
  await checkScreen(page, 'settings-new-token');
  // The delay leaves time to press Escape while the request is still running. The token must
  // appear all the same, since this is the moment to copy it.
  await server.fault({ method: 'POST', path: '/v1/me/tokens', delayMs: 500 });
  await button(page, 'Make').click();
  await page.keyboard.press('Escape');
  await expect(page.getByText(/^Copy this token now/)).toBeVisible();
  await checkScreen(page, 'settings-token');
  await button(page, 'Done').click();
  await checkScreen(page, 'settings-developer');
  await button(page, 'Revoke: Office').click();
  await confirm(page, 'Revoke');
  await expect(page.getByText('No tokens yet.')).toBeVisible();

  await openPage(page, /^Account/);
  const exported = await downloadBy(button(page, 'Download my data'));
  expect(exported.name).toBe('quelmor-export.json');
  // The export includes messages that others sent to Ani, not only her own.
  expect(exported.buffer.toString()).toContain('Keep this');

  // A wrong password is answered with a 401 or 403, which the browser logs as an error.
  pageErrors.allow(/status of 40[13]/);
  await button(page, 'Delete my account').click();
  // Lower case is accepted too: the second attempt changes only the password and succeeds, so the
  // password was the sole obstacle in the first.
  await field(page, 'Type DELETE to continue').fill('delete');
  await field(page, 'Current password').fill('not the password');
  await button(page, 'Delete the account for good').click();
  await expect(page.getByText('Wrong password.')).toBeVisible();
  await checkScreen(page, 'settings-delete');
  await field(page, 'Current password').fill(PASSWORD);
  await button(page, 'Delete the account for good').click();
  await expect(field(page, 'Phone number')).toBeVisible();
  await expect(chatsHeading(page)).toHaveCount(0);
  // The sign-in screen shows only that the page has let go of the account; this checks that the
  // server has deleted it.
  expect(server.service.state.accounts.has(ani.id)).toBe(false);
});

test('turning two-step verification off needs its password', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [ani] = await server.seed(ANI);
  const page = await openApp(ani);
  const stored = server.service.state.accounts.get(ani.id)!;
  // Set directly on the account to skip the form for turning it on. It has to happen before the
  // page opens, which then offers "Turn off".
  stored.password = PASSWORD;
  await openPage(page, /^Security/);
  await button(page, 'Turn off').click();
  pageErrors.allow(/status of 40[13]/);
  await field(page, 'Current password').fill('not the password');
  await button(page, 'Turn off').click();
  await expect(page.getByText('Wrong password.')).toBeVisible();
  await field(page, 'Current password').fill(PASSWORD);
  await button(page, 'Turn off').click();
  await expect(button(page, 'Turn on')).toBeVisible();
  // The password has to be removed altogether, not replaced by an empty one.
  expect(stored.password).toBeUndefined();
});

test('the demo offers only the pages that need no account', async ({ server, openApp }) => {
  // Opened without an account, so the app starts signed out.
  const page = await openApp();
  await enterDemo(page, server);
  await openPage(page, /^About/);
  await button(page, 'Back to Settings').click();
  // Waits for the menu first, because the count of zero below would also hold on a menu that has
  // not been drawn yet.
  await expect(button(page, /^Appearance/)).toBeVisible();
  await expect(button(page, /^(Account|Privacy|Security|Sign out|Rani)/)).toHaveCount(0);
  await button(page, 'Sign in').click();
  await expect(field(page, 'Phone number')).toBeVisible();
});
