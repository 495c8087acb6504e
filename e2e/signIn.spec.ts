/*
 * Tests the way into the app and out of it, and what a browser keeps in between. Each test starts
 * at the root address without a session, and a reload stands for a restart of the app. Where text
 * is typed on the keyboard rather than filled into a field, it goes to whatever has the focus, so
 * the focus checks before it are a precondition as well as a test. Error cases are caused by wrong
 * input, by cutting the network or by breaking a value the page reads.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './support/fixtures';
import { ANI, BUDI, CITRA, CODE } from './support/people';
import { checkScreen } from './support/screens';
import { signIn } from './support/steps';
import { untilStored } from './support/stored';

const phone = (page: Page) => page.getByLabel('Phone number');
const code = (page: Page) => page.getByLabel('Verification code');
/**
 * Exact, because "Chat" is the Indonesian heading and "Chats" the English one, and a loose match
 * would confuse them.
 */
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

test('a new user signs up with a code and a name, and stays signed in', async ({ page }) => {
  await page.goto('/');
  await expect(heading(page, 'Sign in to Quelmor')).toBeVisible();
  await expect(phone(page)).toBeFocused();
  // Typed as people write it at home: the leading 0 gives way to +62 and the dashes are dropped,
  // so the next screen shows +62 812 3456 7890.
  await page.keyboard.type('0812-3456-7890');
  // Checked with a number: until then the button is dimmed but pressable, which fails on contrast.
  await checkScreen(page, 'sign-in');
  await page.getByRole('button', { name: 'Send code' }).click();
  await expect(page.getByText('sent via SMS to +62 812 3456 7890')).toBeVisible();

  await expect(code(page)).toBeFocused();
  await checkScreen(page, 'sign-in-code');
  // Arrives in one piece, as pasted text does. The field has to pick 123456 out of the sentence
  // and submit it without a button press.
  await page.keyboard.insertText('Your code: 123 456');
  await expect(page.getByLabel('Full name')).toBeFocused();
  await checkScreen(page, 'sign-in-name');
  // After a restart in the middle of sign-up, the app asks for the name again.
  await page.reload();
  await expect(page.getByLabel('Full name')).toBeFocused();
  await page.keyboard.type('Sari Dewi');
  await page.keyboard.press('Enter');
  await expect(heading(page, 'Chats')).toBeVisible();
  await checkScreen(page, 'chats-empty');

  // This second reload comes after sign-up is complete and must lead straight to the chats.
  await page.reload();
  await expect(heading(page, 'Chats')).toBeVisible();
  await page.getByRole('tab', { name: 'Settings' }).click();
  await expect(page.getByText('Sari Dewi')).toBeVisible();
  await checkScreen(page, 'settings');
});

test('a user who chose not to be remembered must sign in again after a restart', async ({
  page,
  server,
}) => {
  await server.seed(ANI);
  await page.goto('/');
  const remember = page.getByRole('checkbox');
  // Being remembered is the default, so the click turns it off. That has to happen before signing
  // in.
  await expect(remember).toBeChecked();
  await remember.click();
  await expect(remember).not.toBeChecked();
  await signIn(page, ANI);
  await page.reload();
  await expect(heading(page, 'Sign in to Quelmor')).toBeVisible();
});

test('a wrong code can be typed over, and the extra password is asked for next', async ({
  page,
  server,
}) => {
  // The extra password on the account is what adds the second step after the code.
  await server.seed({ ...ANI, password: 'kopi susu' });
  await page.goto('/');
  await phone(page).fill(ANI.phone);
  await page.keyboard.press('Enter');
  await expect(code(page)).toBeFocused();
  // Two wrong codes in a row show that typing replaces a rejected code: the field must hold 222222
  // alone, not both codes joined together.
  for (const wrong of ['111111', '222222']) {
    await page.keyboard.type(wrong);
    await expect(code(page)).toHaveValue(wrong);
    await expect(page.getByRole('alert')).toHaveText('The code is wrong or has expired.');
  }
  await page.keyboard.type(CODE);

  const password = page.getByLabel('Password', { exact: true });
  await expect(password).toBeFocused();
  await page.keyboard.type('teh manis');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alert')).toHaveText('Wrong password.');
  await checkScreen(page, 'sign-in-password');
  // The rejected password must be gone before the next is typed, or the two would run together.
  await expect(password).toHaveValue('');
  await page.keyboard.type('kopi susu');
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(heading(page, 'Chats')).toBeVisible();
});

test('signing out leaves nothing of the account for the next one', async ({ page, server }) => {
  const [ani, budi] = await server.seed(ANI, BUDI, CITRA);
  const words = 'Only for Ani';
  await server.say(budi, ani, words);
  await page.goto('/');
  await signIn(page, ANI);
  await expect(page.getByText(words)).toBeVisible();

  await page.getByRole('tab', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await checkScreen(page, 'sign-out-dialog');
  // The wait starts before the click so that the response cannot be missed. It is awaited before
  // the reload, which could otherwise cut the request off.
  const ended = page.waitForResponse('**/v1/auth/logout');
  await page.getByRole('alert').getByRole('button', { name: 'Sign out' }).click();
  await ended;
  await expect(phone(page)).toHaveValue('');
  // The reload also rules out that something of the session was left in storage and brings it
  // back.
  await page.reload();
  await expect(phone(page)).toBeFocused();

  await signIn(page, CITRA);
  // The empty list has to appear first; otherwise the absence of Ani's message could be checked
  // before anything has loaded.
  await expect(page.getByText('No conversations yet')).toBeVisible();
  await expect(page.getByText(words)).toHaveCount(0);
  await page.getByRole('tab', { name: 'Settings' }).click();
  await expect(page.getByText(CITRA.name)).toBeVisible();
  await expect(page.getByText(ANI.name, { exact: true })).toHaveCount(0);
});

test('language and theme change at once and are kept', async ({ page, server }) => {
  await server.seed(ANI);
  await page.goto('/');
  await signIn(page, ANI);
  await page.getByRole('tab', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Appearance/ }).click();
  await page.getByRole('radio', { name: 'Dark' }).click();
  // Reads the value once per call, so it is polled until the change has reached the root element.
  const scheme = () => page.evaluate(() => document.documentElement.style.colorScheme);
  await expect.poll(scheme).toBe('dark');
  await page.getByRole('radio', { name: 'Bahasa Indonesia' }).click();
  await expect(page.getByRole('tab', { name: 'Pengaturan' })).toBeVisible();
  await checkScreen(page, 'settings-dark-indonesian');

  // Both choices must be in storage before the reload, or it could overtake the writing and lose
  // them.
  await untilStored(page, 'qm-theme');
  await untilStored(page, 'qm-lang');
  await page.reload();
  await expect(heading(page, 'Chat')).toBeVisible();
  await expect.poll(scheme).toBe('dark');
});

test('the app reports an unreachable server and reconnects by itself', async ({
  context,
  page,
  server,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await page.goto('/');
  await phone(page).fill(ANI.phone);
  // The connection is cut only after the page has loaded, since the page itself comes over the
  // network.
  await context.setOffline(true);
  await page.getByRole('button', { name: 'Send code' }).click();
  await expect(page.getByRole('alert')).toHaveText('Cannot reach the server.');
  await context.setOffline(false);
  await signIn(page, ANI);
  // Until it has reached the server once, the app tries only every 15 seconds.
  await expect(page.getByText('No conversations yet')).toBeVisible();

  const notice = page.getByText('Not connected to the server.');
  await context.setOffline(true);
  // Cutting the network need not end a stream that is already open, so the server drops it. Being
  // offline first keeps the app from reconnecting at once.
  await server.control('/stream', { do: 'drop' });
  await expect(notice).toBeVisible();
  // Sent while the page is cut off, so the app has to catch up on it after reconnecting and cannot
  // rely on a live event.
  await server.say(budi, ani, 'Are you there?');
  await context.setOffline(false);
  await expect(page.getByText('Are you there?')).toBeVisible({ timeout: 60_000 });
  await expect(notice).toHaveCount(0);
});

test('a screen that fails to render is replaced by an error screen', async ({
  page,
  server,
  pageErrors,
}) => {
  // The error thrown further down is intended.
  pageErrors.allow(/TypeError/);
  await server.seed(ANI);
  await page.goto('/');
  await signIn(page, ANI);
  // No real browser reports a number as a language, so the appearance page throws.
  await page.evaluate(() => Object.defineProperty(navigator, 'languages', { value: [1] }));
  await page.getByRole('tab', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Appearance/ }).click();
  await expect(page.getByRole('alert')).toContainText('This screen could not be shown');
  await checkScreen(page, 'error-screen');
  // The changed property belongs to the loaded document only, so after a reload the app works
  // again.
  await page.getByRole('button', { name: 'Reload' }).click();
  await expect(heading(page, 'Chats')).toBeVisible();
});

test('the terms and privacy links work from the keyboard', async ({ context, page }) => {
  await page.goto('/');
  // The link opens a page of its own, and the wait for it must begin before the key press.
  const opened = context.waitForEvent('page');
  await page.getByRole('link', { name: 'Privacy Policy' }).press('Enter');
  await expect((await opened).getByRole('heading')).toHaveText('Privacy policy');
});
