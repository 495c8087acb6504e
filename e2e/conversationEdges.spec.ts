/*
 * Drives the chat screen through rare cases: long unread lists, failed loads and edits, deletion
 * during a reply, hostile text, focus, touch input and slow loading. Each test seeds people and
 * messages on the server before it opens a page, then acts through the page or changes the server
 * behind it. Faults and listeners are put in place before the action that meets them, since the
 * page reacts without waiting for the test. Checks go by visible text, roles and focus, so most
 * steps need the one before to have shown on the page.
 */
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen, screenshot } from './support/screens';
import { bubble, button, chatRow, composer, openChat, sendText } from './support/steps';

test('with 200 unread messages the divider only ever stands above the first', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  for (let n = 1; n <= 60; n++) await server.say(budi, ani, `Old ${n}.`);
  // The 60 old messages are marked as read before the new ones are said, so exactly 200 stay
  // unread and the divider belongs between Old 60 and New 1.
  await server.control('/person', { id: ani.id, do: 'read', to: budi.id });
  for (let n = 1; n <= 200; n++) await server.say(budi, ani, `New ${n}.`);
  const page = await openApp(ani);
  // The observer starts before the chat is opened, so it also catches a divider that stands in a
  // wrong place for a moment. The handle keeps the set inside the page, where it goes on filling
  // until it is read at the end.
  const placesSeen = await page.evaluateHandle(() => {
    const seen = new Set<string | undefined>();
    new MutationObserver(() => {
      const row = document.querySelector('[data-message-row]:has([role=separator])');
      // The dot in the pattern makes the number complete, so New 1. and New 10. stay different
      // entries. A divider above a row without such a text adds undefined, which fails the final
      // comparison too.
      if (row) seen.add(row.textContent.match(/New \d+\./)?.[0]);
    }).observe(document.body, { childList: true, subtree: true });
    return seen;
  });
  await openChat(page, 'Budi');
  await expect(page.getByRole('separator', { name: '200 unread messages' })).toBeInViewport();
  await expect(bubble(page, 'New 1.')).toBeInViewport();
  // A set keeps one entry for each place, so a single entry means that the divider never moved.
  expect(await placesSeen.evaluate((seen) => [...seen])).toEqual(['New 1.']);
});

test('when older pages fail, the divider stands above the oldest loaded message', async ({
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/500/);
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Old');
  await server.control('/person', { id: ani.id, do: 'read', to: budi.id });
  for (let n = 1; n <= 200; n++) await server.say(budi, ani, `New ${n}.`);
  const page = await openApp(ani);
  // Only requests whose before value starts with 1 to 9 are refused. A request without it goes on
  // to the server, so the newest messages still load.
  await page.route(/\/messages\?before=[1-9]/, (route) => route.fulfill({ status: 500 }));
  await openChat(page, 'Budi');
  await expect(page.getByRole('separator', { name: '200 unread messages' })).toBeInViewport();
  // The first unread message must be absent. Otherwise the older pages did load and the divider
  // had its normal place.
  await expect(bubble(page, 'New 1.')).toHaveCount(0);
});

test('a failed edit is taken back and reopened with its text', async ({
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/500/);
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(ani, budi, 'At six');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await bubble(page, 'At six').click({ button: 'right' });
  await button(page, 'Edit').click();
  await expect(composer(page)).toHaveValue('At six');
  // The fault is set once the edit is open and covers only PATCH requests to a message, so loading
  // the chat is not affected.
  await server.fault({
    method: 'PATCH',
    path: '/v1/conversations/*/messages/*',
    status: 500,
    times: 9,
  });
  // Listening starts before the text is sent, because a quick answer would otherwise be missed and
  // the wait would never end.
  const refused = page.waitForResponse((response) => response.status() === 500);
  await sendText(page, 'At seven');
  // The edit bar was already visible before sending. Without this wait, the checks below could
  // pass on that earlier state.
  await refused;
  await expect(page.getByText('Edit message')).toBeVisible();
  await expect(composer(page)).toHaveValue('At seven');
  // The bubble shows the old text again while the composer keeps the new one, so the user can
  // retry.
  await expect(bubble(page, 'At six')).toBeVisible();
  await checkScreen(page, 'chat-editing');
});

test('an edit is not lost when its chat becomes device-kept or encrypted', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const { conversationId } = await server.say(ani, budi, 'At six');
  const page = await openApp(ani);
  await openApp(budi);
  await server.keysPublished(ani, budi);
  const client = await server.clientOf(ani);
  // The verb is part of the address given to the client, so the calls below are PUT requests
  // although the method is called get.
  const address = `PUT /v1/conversations/${conversationId}`;
  await openChat(page, 'Budi');
  // The draft is written before any edit starts. Editing replaces the composer's text, and the
  // last line of the test expects this draft back.
  await composer(page).fill('A draft');

  async function startEditing(text: string) {
    await bubble(page, text).click({ button: 'right' });
    await button(page, 'Edit').click();
    await expect(composer(page)).toHaveValue(text);
  }
  await startEditing('At six');
  const isKept = page.waitForResponse('**/ack');
  await client.get(`${address}/settings`, { storage: 'device', retention: null });
  // The edit is sent only after an ack response, which follows the change to device storage. Sent
  // earlier, it could still run under the server storage rules.
  await isKept;
  await sendText(page, 'At seven');
  await expect(bubble(page, 'At seven')).toBeVisible();

  await client.get(`${address}/settings`, { storage: 'server', retention: null });
  await startEditing('At seven');
  await client.get(`${address}/e2ee`, { on: true });
  // The page must know about the encryption before the edit is sent, or the test would cover an
  // ordinary edit.
  await expect(button(page, /^Budi, Encrypted/)).toBeVisible();
  await sendText(page, 'At eight');
  await expect(page.getByRole('dialog')).toContainText('encrypted');
  await button(page, 'OK').click();
  // After the refusal the edit is still open with its new text, so nothing typed is lost.
  await expect(page.getByText('Edit message')).toBeVisible();
  await expect(composer(page)).toHaveValue('At eight');
  await button(page, 'Cancel edit').click();
  await expect(composer(page)).toHaveValue('A draft');
});

test('a message deleted for everyone leaves the reply bar and closes its menu', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const { id: message } = await server.say(budi, ani, 'My password');
  const page = await openApp(ani);
  await openChat(page, 'Budi');
  await bubble(page, 'My password').click({ button: 'right' });
  await button(page, 'Reply').click();
  await expect(page.getByText('Replying to Budi')).toBeVisible();
  await bubble(page, 'My password').click({ button: 'right' });
  // The open menu is confirmed first. Without this, the later check for no dialog could pass
  // because none had ever opened.
  await expect(button(page, 'Copy text')).toBeVisible();
  await server.control('/person', { id: budi.id, do: 'delete', to: ani.id, message });
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page.getByText('Replying to Budi')).toHaveCount(0);
});

test('foreign text stays clear of its time and inside its bubble', async ({ server, openApp }) => {
  const [ani, evil, arabic] = await server.seed(
    ANI,
    { ...BUDI, name: '\u202eBudi' },
    { name: 'سلمى', phone: '+628144444444' },
  );
  const group = { kind: 'group', title: 'Walks', memberIds: [ani.id, evil.id] };
  const { id: chat } = await (await server.clientOf(arabic)).get('POST /v1/conversations', group);
  await server.control('/person', { id: evil.id, do: 'leave', chat });
  await server.control('/person', {
    id: arabic.id,
    do: 'say',
    chat,
    text: 'Meet at the gate, then walk to the lake',
  });
  // The character U+202E makes the text after it run from right to left, so fdp.exe is drawn as
  // exe.pdf.
  await server.say(evil, ani, 'invoice\u202efdp.exe');
  // One letter carries 240 combining marks, 3 times 80, which can pile up far beyond the height of
  // a line.
  await server.say(evil, ani, `Z${'\u0301\u0308\u030a'.repeat(80)}`);
  const page = await openApp(ani, { viewport: WIDE });
  await openChat(page, 'Walks');
  await expect(bubble(page, 'Meet at the gate')).toBeVisible();
  await screenshot(page, 'foreign-group');
  await page.getByRole('button', { name: /Budi.*Z/ }).click();

  const invoice = bubble(page, 'invoice');
  const time = await invoice.getByText(/^\d\d:\d\d$/).elementHandle();
  // Both are measured at once, because the list may still be moving.
  const gap = await invoice
    .getByText('invoice')
    .evaluate(
      (text, time) => time!.getBoundingClientRect().top - text.getBoundingClientRect().bottom,
      time,
    );
  // The gap is the top of the time minus the bottom of the text. With a text that ends at 120 and
  // a time that starts at 124 it is 4; a negative gap means that they overlap in height.
  expect(gap).toBeGreaterThanOrEqual(0);
  await expect(bubble(page, /^Z/)).toHaveCSS('overflow', 'hidden');
  await screenshot(page, 'foreign-bubbles');
  await button(page, 'Conversation menu').click();
  await button(page, 'Block').click();
  // The isolate characters around the name end the effect of its override there, so the rest of
  // the alert keeps its direction.
  await expect(page.getByRole('alert')).toContainText('\u2068\u202eBudi\u2069');
  await screenshot(page, 'foreign-block');
});

test('the focus stays in the conversation, and the composer follows the width', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  const page = await openApp(ani, { viewport: WIDE });
  await openChat(page, 'Budi');
  await bubble(page, 'Hello').click({ button: 'right' });
  await button(page, 'Select').click();
  await page.getByRole('checkbox', { name: 'Hello' }).click();
  await page.keyboard.press('Escape');
  await expect(composer(page)).toBeFocused();

  await composer(page).fill('A sentence that fits on one line only in a wide window');
  const height = async () => (await composer(page).boundingBox())!.height;
  // The height is taken before the window shrinks. The later one is polled, because the text wraps
  // again only after the new layout.
  const wide = await height();
  await page.setViewportSize(NARROW);
  await expect.poll(height).toBeGreaterThan(wide);

  await button(page, 'Conversation menu').click();
  await button(page, 'Block').click();
  // The search is limited to the alert, because the menu uses the same word for its own button.
  await page.getByRole('alert').getByRole('button', { name: 'Block' }).click();
  await expect(button(page, 'Unblock')).toBeVisible();
  await expect(page.getByRole('alert')).toHaveCount(0);
  // The browser falls back to the body when a focused element disappears, so the body here would
  // mean that the focus was lost.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).not.toBe('BODY');
});

test('on a touch device Enter starts a new line', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  await server.say(budi, ani, 'Hello');
  const page = await openApp(ani, { hasTouch: true, isMobile: true });
  await chatRow(page, 'Budi').tap();
  // Playwright types the line break as a press of Enter. If Enter sent the message, the composer
  // would not hold both lines.
  await composer(page).pressSequentially('One\nTwo');
  await expect(composer(page)).toHaveValue('One\nTwo');
});

test('whoever leaves a chat before its messages have come finds them unread', async ({
  server,
  openApp,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  for (let n = 1; n <= 21; n++) await server.say(budi, ani, `News ${n}`);
  const page = await openApp(ani);
  const row = chatRow(page, 'Budi');
  await expect(row).toHaveAccessibleName(/21 unread/);
  // The delay is set after the chat list has loaded, and it holds back the next two message
  // requests for three seconds each.
  await server.fault({
    method: 'GET',
    path: '/v1/conversations/*/messages',
    delayMs: 3000,
    times: 2,
  });
  await row.click();
  await expect(bubble(page, 'News 21')).toBeVisible();
  await button(page, /^Back/).click();
  // Opening the chat and leaving it early must not mark anything as read, so the count is still 21
  // and the divider shows the same number on the second visit.
  await expect(row).toHaveAccessibleName(/21 unread/);
  await row.click();
  await expect(page.getByRole('separator', { name: '21 unread messages' })).toBeInViewport();
});
