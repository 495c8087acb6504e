/*
 * Plays out the tools of a conversation: polls, stickers, link previews, cards, text formatting,
 * message info, search and jumping to a day. Where delivery matters, a second page is opened for
 * the other person, and what one page does is checked on the other. Changes by other people go
 * through the server's control calls instead. Most steps wait for a visible result before the next
 * one, because later counts and percentages build on earlier ones.
 */
import type { Page } from '@playwright/test';
import { encodeContact } from '#/model/bodies/contactBody';
import { encodeLocation } from '#/model/bodies/locationBody';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { bubble, button, composer, openChat, sendText } from './support/steps';

const DAY_MS = 86_400_000;

async function attach(page: Page, choice: string) {
  await button(page, 'Attach').click();
  await button(page, choice).click();
}

async function menuAction(page: Page, text: string, action: string) {
  // Playwright clicks the centre of an element by default. The fixed position near the top left
  // corner keeps the click off whatever lies in the middle of the bubble.
  await bubble(page, text).click({ button: 'right', position: { x: 6, y: 12 } });
  await button(page, action).click();
}

test('a poll is written, voted on and closed, and a sticker answers it', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hungry?');
  const page = await openApp(ani, { viewport: NARROW });
  const other = await openApp(budi, { theme: 'dark' });
  await openChat(page, 'Budi');
  await openChat(other, 'Ani');

  await attach(page, 'Poll');
  await button(page, 'Send poll').click();
  await expect(page.getByText('Write the question first.')).toBeVisible();
  await page.getByLabel('Question').fill('Where do we eat?');
  await button(page, 'Add an option').click();
  // The third option differs from the second by a leading space and a small letter only, and the
  // form must still treat the two as the same.
  for (const [index, option] of ['Noodles', 'Satay', ' satay'].entries()) {
    await page.getByRole('textbox', { name: `Option ${index + 1}` }).fill(option);
  }
  await button(page, 'Send poll').click();
  await expect(page.getByText('Two options cannot be the same.')).toBeVisible();
  await checkScreen(page, 'poll-form');
  await button(page, 'Remove option 3').click();

  // A poll that can't be sent now stays in its form.
  const blocked = page.getByText('You blocked this person');
  await server.control('/person', { id: ani.id, do: 'block', user: budi.id });
  // One notice shows that the block has reached the page. The refused poll adds a second, so the
  // count of two belongs to the attempt and not to the block itself.
  await expect(blocked).toHaveCount(1);
  await button(page, 'Send poll').click();
  await expect(blocked).toHaveCount(2);
  await button(page, 'OK').click();
  await server.control('/person', { id: ani.id, do: 'block', user: budi.id, on: false });
  // The poll is sent again only after the page knows that the block is gone. It goes out without
  // being filled in again, which proves that the form kept its content.
  await expect(blocked).toHaveCount(0);
  await button(page, 'Send poll').click();

  await other.getByRole('radio', { name: 'Satay, 0%' }).click();
  await expect(other.getByRole('radio', { name: 'Satay, 100%' })).toBeChecked();
  // Both pages show the same share, one vote of one, but the mark belongs to the person who voted,
  // so it is missing here.
  await expect(page.getByRole('radio', { name: 'Satay, 100%' })).not.toBeChecked();
  await page.getByRole('radio', { name: /^Noodles/ }).click();
  // A second vote for another option makes it one of two, hence 50%. The option stays enabled
  // because votes can still change while the poll is open.
  await expect(other.getByRole('radio', { name: 'Noodles, 50%' })).toBeEnabled();
  await checkScreen(page, 'poll-own');
  await button(page, 'Close poll').click();
  await page.getByRole('alert').getByRole('button', { name: 'Close poll' }).click();
  await expect(other.getByText('This poll is closed')).toBeVisible();
  await expect(other.getByRole('radio', { name: /^Noodles/ })).toBeDisabled();

  await attach(other, 'Stickers');
  await expect(button(other, 'Send sticker: On my way')).toBeVisible();
  await checkScreen(other, 'sticker-picker');
  await button(other, 'Send sticker: On my way').click();
  await expect(bubble(page, 'On my way')).toBeVisible();
  await checkScreen(other, 'poll-and-sticker');
});

test('a link gets a preview; places and contacts are cards', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(
    budi,
    ani,
    encodeLocation({ lat: -6.1754, lng: 106.8272, label: 'The square' })!,
  );
  await server.say(budi, ani, encodeContact({ name: 'Citra', phone: CITRA.phone })!);
  // The permissions let the test read the clipboard back after the contact has been copied.
  const page = await openApp(ani, { permissions: ['clipboard-read', 'clipboard-write'] });
  const other = await openApp(budi, { theme: 'dark', language: 'id', viewport: NARROW });
  // The page gets its answer from the test, so no real site is asked. The header is needed because
  // the browser hides an answer from another origin that does not allow reading. Only Ani's page
  // has this route, so Budi's card does not depend on it.
  await page.route('https://news.example.org/**', (route) =>
    route.fulfill({
      contentType: 'text/html',
      headers: { 'Access-Control-Allow-Origin': '*' },
      body: '<title>The market reopens</title><meta name="description" content="Stalls return on Monday.">',
    }),
  );
  await openChat(page, 'Budi');
  await openChat(other, 'Ani');

  // Coordinates are written with five decimals, so -6.1754 becomes -6.17540.
  await expect(page.getByRole('link', { name: /^Location, -6.17540, 106.82720/ })).toBeVisible();
  await expectBriefly(page, 'Copied', () => button(page, 'Contact, Citra. Copy').click());
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(`Citra\n${CITRA.phone}`);

  const card = (where: Page) =>
    where.getByRole('link', { name: 'The market reopens, news.example.org' });
  await composer(page).fill('Look https://news.example.org/market');
  // The preview must be there before Enter is pressed, since the message is meant to carry it.
  await expect(card(page)).toBeVisible();
  await checkScreen(page, 'link-preview-composer');
  await composer(page).press('Enter');
  await expect(card(other)).toBeVisible();
  await checkScreen(other, 'cards');

  await composer(page).fill('Again https://news.example.org/market');
  await button(page, 'Remove preview').click();
  await composer(page).press('Enter');
  // The second message is awaited first. Counting earlier would find one card simply because the
  // message had not arrived.
  await expect(bubble(other, 'Again')).toBeVisible();
  await expect(card(other)).toHaveCount(1);
});

test('formatting, mentions, selecting text and message info in a group', async ({
  server,
  openApp,
}) => {
  const [ani, budi, citra] = await server.seed(ANI, BUDI, CITRA);
  const group = { kind: 'group', title: 'Walks', memberIds: [ani.id, citra.id] };
  const { id: chat } = await (await server.clientOf(budi)).get('POST /v1/conversations', group);
  await server.control('/person', { id: budi.id, do: 'say', chat, text: 'When?' });
  const page = await openApp(ani);
  await openChat(page, 'Walks');

  await composer(page).pressSequentially('@Bu');
  // With a suggestion open, Enter completes the name and adds a space instead of sending the
  // message.
  await composer(page).press('Enter');
  await expect(composer(page)).toHaveValue('@Budi ');
  await composer(page).pressSequentially('go now');
  // One press for each letter of the word selects exactly its three letters, and the space before
  // it stays outside.
  for (const _ of 'now') await composer(page).press('Shift+ArrowLeft');
  await button(page, 'Bold').click();
  await button(page, 'Italic').click();
  // The pattern accepts an underscore or an asterisk as the italic mark, because both mean the
  // same inside the bold marks.
  await expect(composer(page)).toHaveValue(/^@Budi go \*\*[_*]now[_*]\*\*$/);
  await checkScreen(page, 'format-bar');
  await composer(page).press('Enter');
  await expect(page.getByRole('toolbar')).toHaveCount(0);
  await expect(page.getByRole('img', { name: /^(Sent|Delivered)$/ })).toBeVisible();

  await menuAction(page, 'go now', 'Message info');
  // The group has three members. The author is not counted, which leaves two, and one of them
  // moves to the other heading after reading.
  await expect(page.getByRole('heading', { name: 'Not read yet · 2' })).toBeVisible();
  await server.control('/person', { id: budi.id, do: 'read', chat });
  await expect(page.getByRole('heading', { name: 'Read by · 1' })).toBeVisible();
  await checkScreen(page, 'message-info');
  await page.keyboard.press('Escape');

  await menuAction(page, 'go now', 'Select text');
  // The dialog shows the text without its formatting marks, so that is what can be selected.
  await expect(page.getByRole('dialog').getByText('@Budi go now')).toBeVisible();
  await checkScreen(page, 'select-text');
});

test('the search and the day chips jump to messages', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const first = await server.say(budi, ani, 'The key is under the mat');
  for (let n = 1; n <= 30; n++) await server.say(budi, ani, `Filler ${n}`);
  const stored = server.service.state.chats.get(first.conversationId)!.messages;
  // The 31 messages stored so far are moved back by three days, directly in the server's state.
  // The next message is said afterwards and keeps today's date, which gives exactly two days to
  // choose from.
  for (const message of stored) message.createdAt = Date.now() - 3 * DAY_MS;
  const last = await server.say(budi, ani, 'Found the KEY');
  await server.control('/person', { id: ani.id, do: 'read', to: budi.id });
  const page = await openApp(ani, { viewport: NARROW });
  await openChat(page, 'Budi');
  await expect(bubble(page, 'Filler 30')).toBeVisible();

  await button(page, 'Today').click();
  // The pattern leaves out the button that closes the dialog, so only the days are counted.
  const days = page.getByRole('dialog').getByRole('button', { name: /^(?!Close)/ });
  await expect(days).toHaveCount(2);
  await checkScreen(page, 'jump-to-date');
  // The last entry is the older day, and choosing it brings its first message into view.
  await days.last().click();
  await expect(bubble(page, 'under the mat')).toBeInViewport();

  await button(page, 'Conversation menu').click();
  await button(page, 'Search in this conversation').click();
  const field = page.getByRole('textbox', { name: 'Search in this conversation' });
  await expect(field).toBeFocused();
  await field.fill('key');
  // The search starts at the newest match, number 2 of 2. Enter goes to the older one, and another
  // Enter wraps round to 2 of 2.
  await expect(page.getByText('2 of 2')).toBeVisible();
  await expect(bubble(page, 'Found the KEY')).toBeInViewport();
  await field.press('Enter');
  await expect(bubble(page, 'under the mat')).toBeInViewport();
  await checkScreen(page, 'chat-search');
  await page.keyboard.press('Enter');
  await expect(page.getByText('2 of 2')).toBeVisible();
  await server.control('/person', { id: budi.id, do: 'delete', to: ani.id, message: last.id });
  // Deleting the current match leaves one, so both the position and the total must drop to 1.
  await expect(page.getByText('1 of 1')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(field).toHaveCount(0);
  await sendText(page, 'Thanks');
  // The search had moved the list to older messages, and sending must bring the newest back into
  // view.
  await expect(bubble(page, 'Thanks')).toBeInViewport();
});
