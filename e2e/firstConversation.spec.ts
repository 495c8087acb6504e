/**
 * Two new users find each other and chat: unencrypted, then encrypted, then while one is offline.
 * Ani has a wide window and Budi a phone-sized one in the dark theme.
 */
import type { Page } from '@playwright/test';
import { expectBriefly } from './support/expectBriefly';
import { expect, test, WIDE } from './support/fixtures';
import { ANI, BUDI, type PersonSeed } from './support/people';
import { checkScreen } from './support/screens';
import { bubble, chatsHeading, composer, openChat, sendText, signUp } from './support/steps';

/**
 * Starts on any screen that shows the tabs and ends inside the chat with the person found. The
 * name is part of the screenshot's name, so the two searches do not share one.
 */
async function find(page: Page, { name, phone }: PersonSeed) {
  await page.getByRole('tab', { name: 'Contacts' }).click();
  await page.getByLabel("Friend's phone number").fill(phone);
  await page.keyboard.press('Enter');
  const found = page.getByRole('button', { name: `${name}, Start chat` });
  await expect(found).toBeVisible();
  await checkScreen(page, `contacts-found-${name}`);
  await found.click();
}

const row = (page: Page, label: RegExp) => page.getByRole('button', { name: label });
const typing = (page: Page) => page.getByText('typing…', { exact: true });

/** Waits for the delivery mark of an outgoing message. */
const expectMark = (page: Page, text: string, mark: 'Sending' | 'Sent' | 'Read') =>
  expect(bubble(page, text).getByLabel(mark)).toBeVisible();

/** Waits for exactly these messages, oldest first. The DOM holds them newest first. */
const expectMessages = (page: Page, texts: readonly string[]) =>
  expect(page.getByRole('group')).toHaveText(
    texts.toReversed().map((text) => new RegExp(`^${text}`)),
  );

/** Turns encryption on with the request that the chat's settings send. */
async function encrypt(page: Page, chatAddress: string, authorization: string) {
  // The request carries the authorization taken from one of the page's own requests, so the server
  // sees it as coming from that user.
  const options = { headers: { authorization }, data: { on: true } };
  await expect(await page.request.put(`${chatAddress}/e2ee`, options)).toBeOK();
}

test('two people chat, and no message is lost', async ({ server, openApp }) => {
  // This triples the time limit, since the test goes through two sign-ups, a reload and a
  // reconnection.
  test.slow();
  const [ani, budi] = await Promise.all([
    openApp(undefined, { viewport: WIDE }),
    openApp(undefined, { theme: 'dark' }),
  ]);
  await Promise.all([signUp(ani, ANI), signUp(budi, BUDI)]);
  // The body of each request from both pages is collected from here on, also after the reload.
  // Requests without a body add an empty string, and the sign-ups are over by now.
  const posted: string[] = [];
  for (const page of [ani, budi]) {
    page.on('request', (request) => posted.push(request.postData() ?? ''));
  }

  await find(ani, BUDI);
  // This waits for the request of the first message and must begin before it is sent. Its header
  // and address are used later to turn on the encryption.
  const firstPost = ani.waitForRequest('**/messages');
  await sendText(ani, 'Halo Budi');
  await sendText(ani, 'Is this you');
  await expectMark(ani, 'Is this you', 'Sent');
  await expect(row(ani, /^Budi, You: Is this you/)).toBeInViewport();
  await expect(composer(ani)).toBeInViewport();

  // The tab counts chats and the row counts messages, so two messages from one person give 1 here
  // and 2 there.
  await expect(budi.getByRole('tab', { name: 'Chats, 1 unread' })).toBeVisible();
  await expect(row(budi, /^Ani, Is this you, .*2 unread/)).toBeVisible();
  await checkScreen(budi, 'chats-unread-dark');
  await find(budi, ANI);
  await expect(budi.getByLabel('2 unread messages')).toBeVisible();
  await expect(chatsHeading(budi)).toBeHidden();
  await expectMark(ani, 'Is this you', 'Read');

  // Typing without Enter is enough for the notice to appear on the other side. The message itself
  // is sent by the next step.
  await expectBriefly(ani, 'typing…', () => composer(budi).pressSequentially('It is'));
  await composer(budi).press('Enter');
  const texts = ['Halo Budi', 'Is this you', 'It is'];
  await expectMessages(ani, texts);
  await expect(typing(ani)).toBeHidden();

  const { authorization } = await (await firstPost).allHeaders();
  // The keys of both people must be published before the encryption is turned on.
  await server.keysPublished(ANI, BUDI);
  // Cutting the ending from the address of the first message request leaves the address of the
  // chat itself.
  await encrypt(ani, (await firstPost).url().replace(/\/messages$/, ''), authorization!);
  await expect(ani.getByLabel('Budi, Encrypted')).toBeVisible();
  // Both pages must show the encryption before anything secret is typed, or a text could still go
  // out in plain form.
  await expect(budi.getByLabel('Ani, Encrypted')).toBeVisible();
  await sendText(ani, 'Only you can read this');
  await expectMessages(budi, [...texts, 'Only you can read this']);
  await sendText(budi, 'And only you this');
  texts.push('Only you can read this', 'And only you this');
  await expectMessages(ani, texts);
  await expectMark(budi, 'And only you this', 'Read');
  await checkScreen(ani, 'chat-wide');
  // Finding the unencrypted text proves that message bodies are really recorded. Without it, the
  // next check would also pass on an empty list.
  expect(posted.join()).toContain('Halo Budi');
  expect(posted.join()).not.toContain('only you');

  // After the reload the page has to bring back the whole conversation, including the encrypted
  // messages, and then receive a new one.
  await budi.reload();
  await openChat(budi, 'Ani');
  await expectMessages(budi, texts);
  await sendText(ani, 'Still there');
  texts.push('Still there');
  await expectMessages(budi, texts);
  await budi.getByRole('button', { name: 'Back' }).click();

  await budi.context().setOffline(true);
  // Going offline in the browser is joined by cutting the open stream on the server, so Budi's
  // page stops receiving messages.
  await server.control('/stream', { user: BUDI.phone, do: 'drop' });
  await openChat(budi, 'Ani');
  // The chat is opened without a network, so its messages must come from what the page already
  // has.
  await expectMessages(budi, texts);
  await sendText(budi, 'I am in a tunnel');
  await sendText(budi, 'It is a long one');
  await expectMark(budi, 'It is a long one', 'Sending');
  await checkScreen(budi, 'chat-dark');
  // This message reaches the server while Budi's two are still waiting on his device. It can be
  // sent but not read.
  await sendText(ani, 'Where are you');
  await expectMark(ani, 'Where are you', 'Sent');
  await budi.getByRole('button', { name: 'Back' }).click();
  const notice = budi.getByText('Not connected to the server.');
  await expect(notice).toBeVisible();
  await checkScreen(budi, 'chats-offline-dark');

  await budi.context().setOffline(false);
  // The button is gone if the app has already reconnected by itself.
  await budi
    .getByRole('button', { name: 'Try again' })
    .evaluateAll(([retry]: HTMLElement[]) => retry?.click());
  await expect(notice).toBeHidden();
  await openChat(budi, 'Ani');
  // The common order follows arrival at the server. Budi wrote his messages first, but they leave
  // his device only after the reconnection, so Ani's message stands before them on both pages.
  texts.push('Where are you', 'I am in a tunnel', 'It is a long one');
  await expectMessages(ani, texts);
  await expectMessages(budi, texts);
  await expectMark(ani, 'Where are you', 'Read');
  await expectMark(budi, 'It is a long one', 'Read');
});
