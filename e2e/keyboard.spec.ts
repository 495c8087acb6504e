/*
 * Drives the app by key presses and checks after them which element holds the focus. A locator's
 * `press` focuses its element first, while `page.keyboard` sends the key to whatever has the focus
 * at that moment. The focus checks in between are therefore also waits: they keep the next key
 * from landing before the app has moved the focus. People, messages and Spaces are seeded through
 * the server before the keys that need them.
 */
import { seedSpace } from '#test/spaceSeed';
import { expect, PHONE, test, WIDE } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { spaceMenu, spacesTab } from './support/spaceSteps';
import { button, chatRow, composer } from './support/steps';

test('a conversation beside the list works without a mouse', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const page = await openApp(ani, { viewport: WIDE });
  await server.say(budi, ani, 'First');
  await server.say(budi, ani, 'Second');

  const row = chatRow(page, 'Budi');
  await row.press('Enter');
  const field = page.getByLabel('Write a message');
  await expect(field).toBeFocused();
  await expect(row).toHaveAttribute('aria-current', 'true');

  const attach = page.getByRole('button', { name: 'Attach' });
  const bubble = (text: string) => page.getByRole('group', { name: text });
  // Both messages must be on the page before Shift+Tab, or the focus could land on something else.
  for (const text of ['First', 'Second']) await expect(bubble(text)).toBeVisible();
  // The messages act as one Tab stop. Coming backwards from Attach reaches the newest, ArrowUp
  // goes to the one before it, and Tab then leaves the messages instead of stopping at Second.
  await attach.focus();
  await page.keyboard.press('Shift+Tab');
  await expect(bubble('Second')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(bubble('First')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(page.getByRole('button', { name: 'Today' })).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(attach).toBeFocused();

  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Reply' })).toBeVisible();
  await checkScreen(page, 'message-menu');
  await page.getByRole('button', { name: 'Reply' }).press('Enter');
  await expect(page.getByText('Replying to Budi')).toBeVisible();
  await checkScreen(page, 'chat-replying');
  await expect(field).toBeFocused();
  // The first Escape cancels the reply, the second closes the conversation.
  await page.keyboard.press('Escape');
  await expect(page.getByText('Replying to Budi')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(field).toHaveCount(0);
});

test('the focus follows pages as they open and close', async ({ server, openApp }) => {
  await server.seed(ANI);
  await seedSpace(await server.clientOf(ANI), { type: 'notes', title: 'Ideas' });
  const page = await openApp(ANI);
  const { keyboard } = page;

  await page.getByRole('tab', { name: 'Settings' }).press('Enter');
  const privacy = button(page, /^Privacy/);
  await privacy.press('Enter');
  const back = button(page, 'Back to Settings');
  // Which of its controls comes first depends on how fast the page loads.
  await expect(back).toBeVisible();
  // With no control focused, `:focus` matches nothing, so this fails if opening the page loses the
  // focus.
  await expect(page.locator(':focus')).toBeVisible();
  await keyboard.press('Escape');
  await expect(privacy).toBeFocused();
  // The card around the row would cut off a ring outside it.
  await expect(privacy).toHaveCSS('outline-offset', '-2px');

  await spacesTab(page).press('Enter');
  const row = chatRow(page, 'Ideas');
  // Both rounds share one page, so the second starts from the list and the focused row that the
  // first has restored.
  for (const viewport of [PHONE, WIDE]) {
    await page.setViewportSize(viewport);
    await row.press('Enter');
    await expect(spaceMenu(page)).toBeVisible();
    await expect(button(page, 'Back')).toBeFocused();
    // Leaves through the browser's history and not through the focused Back button, so returning
    // the focus to the row has to work on this way out too.
    await page.evaluate(() => history.back());
    await expect(row).toBeFocused();
  }
});

test('the focus stays in place when its control goes away', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'See https://example.org/menu');
  await server.say(budi, ani, 'Hungry?');
  const page = await openApp(ani);
  const { keyboard } = page;
  await chatRow(page, 'Budi').press('Enter');
  await expect(composer(page)).toBeFocused();

  // One press asks once, and the answer returns to the link, not to the newest message.
  const link = page.getByRole('link', { name: /example\.org/ });
  await link.press('Enter');
  await button(page, 'Cancel').press('Enter');
  await expect(link).toBeFocused();
  await keyboard.press('ContextMenu');
  await button(page, 'Copy link').focus();
  await keyboard.press('Escape');
  await expect(link).toBeFocused();

  await composer(page).fill('Yes');
  // Selects from the end of the text back to its start. The selection has to outlast the focus
  // leaving the field, because Bold wraps what was selected: Yes becomes **Yes**.
  await keyboard.press('Shift+Home');
  await expect(button(page, 'Bold')).toBeVisible();
  await keyboard.press('Tab');
  await button(page, 'Bold').press('Enter');
  await expect(composer(page)).toBeFocused();
  await expect(composer(page)).toHaveValue('**Yes**');

  await button(page, 'Attach').press('Enter');
  await button(page, 'Poll').press('Enter');
  const add = button(page, 'Add an option');
  await add.press('Enter');
  await expect(page.getByLabel('Option 3', { exact: true })).toBeFocused();
  await button(page, 'Remove option 3').focus();
  // Held down, not pressed: the option goes away while the key is still down, and the focus passes
  // to the add button under the same key.
  await keyboard.down('Enter');
  await expect(add).toBeFocused();
  // The key is still held, and repeats.
  await keyboard.down('Enter');
  await keyboard.up('Enter');
  // The poll starts with two options, a third is added and removed, and two remain. If the
  // repeated Enter counted as a press of the add button, there would be three.
  await expect(page.getByLabel(/^Option \d$/)).toHaveCount(2);
});
