/**
 * Two new people find one another and write: in plain, then encrypted, then through a tunnel. Ani
 * has a wide window, Budi a phone's; each has a browser storage of their own.
 */
import { type Browser, expect as expectNow, type Page, test } from '@playwright/test';
import { CODE, control, resetServer } from './localServer';

interface Person {
  name: string;
  phone: string;
}

const ANI: Person = { name: 'Ani', phone: '+628111111111' };
const BUDI: Person = { name: 'Budi', phone: '+628122222222' };

/** A slow machine takes longer and comes to the same. */
const expect = expectNow.configure({ timeout: 20_000 });

const WIDE = { width: 1200, height: 800 };
const PHONE = { width: 360, height: 740 };

async function join(browser: Browser, viewport: typeof WIDE, { name, phone }: Person) {
  const page = await browser.newPage({ viewport, locale: 'en-US' });
  await page.goto('/');
  await page.getByLabel('Phone number').fill(phone);
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Verification code')).toBeFocused();
  await page.keyboard.insertText(CODE);
  await page.getByLabel('Full name').fill(name);
  await page.keyboard.press('Enter');
  await expect(chats(page)).toBeVisible();
  return page;
}

async function find(page: Page, { name, phone }: Person) {
  await page.getByRole('tab', { name: 'Contacts' }).click();
  await page.getByLabel("Friend's phone number").fill(phone);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: `${name}, Start chat` }).click();
}

const chats = (page: Page) => page.getByRole('heading', { name: 'Chats' });
const row = (page: Page, label: RegExp) => page.getByRole('button', { name: label });
const field = (page: Page) => page.getByLabel('Write a message');
const bubbles = (page: Page) => page.getByRole('group');
const typing = (page: Page) => page.getByText('typing…', { exact: true });

async function write(page: Page, text: string) {
  await field(page).fill(text);
  await field(page).press('Enter');
}

/** How far a message of one's own has come. */
const expectMark = (page: Page, text: string, mark: 'Sending' | 'Sent' | 'Read') =>
  expect(bubbles(page).filter({ hasText: text }).getByLabel(mark)).toBeVisible();

/** Exactly these messages, in this order; the list is drawn from its newest end. */
const expectTalk = (page: Page, texts: readonly string[]) =>
  expect(bubbles(page)).toHaveText(texts.toReversed().map((text) => new RegExp(`^${text}`)));

/** Encryption as Ani's own app will ask for it once its switch is on screen. */
async function encrypt(page: Page, chatAddress: string, authorization: string) {
  const options = { headers: { authorization }, data: { on: true } };
  await expect(await page.request.put(`${chatAddress}/e2ee`, options)).toBeOK();
}

test('two people write to one another, and nothing of it gets lost', async ({ browser }) => {
  test.slow();
  await resetServer();
  const [ani, budi] = await Promise.all([join(browser, WIDE, ANI), join(browser, PHONE, BUDI)]);
  const posted: string[] = [];
  for (const page of [ani, budi]) {
    page.on('request', (request) => posted.push(request.postData() ?? ''));
  }

  await find(ani, BUDI);
  const firstPost = ani.waitForRequest('**/messages');
  await write(ani, 'Halo Budi');
  await write(ani, 'Is this you');
  await expectMark(ani, 'Is this you', 'Sent');
  await expect(row(ani, /^Budi, You: Is this you/)).toBeInViewport();
  await expect(field(ani)).toBeInViewport();

  await expect(budi.getByRole('tab', { name: 'Chats, 1 unread' })).toBeVisible();
  await expect(row(budi, /^Ani, Is this you, .*2 unread/)).toBeVisible();
  await find(budi, ANI);
  await expect(budi.getByLabel('2 unread messages')).toBeVisible();
  await expect(chats(budi)).toBeHidden();
  await expectMark(ani, 'Is this you', 'Read');

  await field(budi).pressSequentially('It is');
  await expect(typing(ani)).toBeVisible();
  await field(budi).press('Enter');
  const talk = ['Halo Budi', 'Is this you', 'It is'];
  await expectTalk(ani, talk);
  await expect(typing(ani)).toBeHidden();

  const { authorization } = await (await firstPost).allHeaders();
  await encrypt(ani, (await firstPost).url().replace(/\/messages$/, ''), authorization!);
  await expect(ani.getByLabel('Budi, Encrypted')).toBeVisible();
  await expect(budi.getByLabel('Ani, Encrypted')).toBeVisible();
  await write(ani, 'Only you can read this');
  await expectTalk(budi, [...talk, 'Only you can read this']);
  await write(budi, 'And only you this');
  talk.push('Only you can read this', 'And only you this');
  await expectTalk(ani, talk);
  await expectMark(budi, 'And only you this', 'Read');
  expect(posted.join()).toContain('Halo Budi');
  expect(posted.join()).not.toContain('only you');

  await budi.reload();
  await row(budi, /^Ani, /).click();
  await expectTalk(budi, talk);
  await write(ani, 'Still there');
  talk.push('Still there');
  await expectTalk(budi, talk);
  await budi.getByRole('button', { name: 'Back' }).click();

  await budi.context().setOffline(true);
  await control('/stream', { user: BUDI.phone, do: 'drop' });
  await row(budi, /^Ani, /).click();
  await expectTalk(budi, talk);
  await write(budi, 'I am in a tunnel');
  await write(budi, 'It is a long one');
  await expectMark(budi, 'It is a long one', 'Sending');
  await write(ani, 'Where are you');
  await expectMark(ani, 'Where are you', 'Sent');
  await budi.getByRole('button', { name: 'Back' }).click();
  const notice = budi.getByText('Not connected to the server.');
  await expect(notice).toBeVisible();

  await budi.context().setOffline(false);
  await budi.getByRole('button', { name: 'Try again' }).click();
  await expect(notice).toBeHidden();
  await row(budi, /^Ani, /).click();
  talk.push('Where are you', 'I am in a tunnel', 'It is a long one');
  await expectTalk(ani, talk);
  await expectTalk(budi, talk);
  await expectMark(ani, 'Where are you', 'Read');
  await expectMark(budi, 'It is a long one', 'Read');
  // Left open, they would go on asking the server during the next journey.
  await Promise.all([ani.close(), budi.close()]);
});
