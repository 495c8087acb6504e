/** Handing a group over and ending it, long subscriber lists, and what a cleared chat leaves behind. */
import type { Page } from '@playwright/test';
import { deferred } from '#test/deferred';
import { expect, test } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { answer, closeSheet, openSettings, press, turnOnEncryption } from './support/settingsSteps';
import { bubble, button, chatRow, chatsHeading, openChat, sendText, signIn } from './support/steps';

/**
 * Matches the list and a single chat, but nothing deeper: "/v1/conversations/abc" fits,
 * "/v1/conversations/abc/clear" does not. A test can thus hold back the reads while the clearing
 * goes through.
 */
const CHAT_READS = /\/v1\/conversations(\/[^/]+)?$/;
const ONE_DAY = { expiresInHours: 24, maxUses: 0 };

async function chooseInMenu(page: Page, text: string, action: string) {
  await bubble(page, text).click({ button: 'right' });
  await press(page, action);
}

/** Writes the server list directly, because the settings accept only https addresses. */
async function useSelfHosted(page: Page, url: string) {
  const id = 'selfhosted';
  const text = JSON.stringify({ servers: [{ id, name: 'Home', url }], activeId: id });
  // The form shows that the app has started, which must come first because the code below expects
  // the app's database to exist.
  await expect(page.getByLabel('Phone number')).toBeVisible();
  await page.evaluate(async (text) => {
    // Opened without a version, the database is taken as it stands. If it did not exist yet, this
    // would create an empty one, and the transaction on its store would fail.
    const opening = indexedDB.open('quelmor');
    await new Promise((done) => opening.addEventListener('success', done));
    const writing = opening.result.transaction('fileIndex', 'readwrite');
    const file = { size: text.length, modified: Date.now(), folder: false, text };
    writing.objectStore('fileIndex').put(file, 'documents/servers.json');
    // Waits for the whole transaction and not just the put, so that the entry is stored before the
    // reload makes the app read it.
    await new Promise((done) => writing.addEventListener('complete', done));
  }, text);
  await page.reload();
}

test('a group is handed over, left by its founder and deleted by its new owner', async ({
  server,
  openApp,
}) => {
  const [, { id }] = await server.seed(ANI, BUDI);
  const group = { kind: 'group', title: 'Hiking', memberIds: [id] };
  await (await server.clientOf(ANI)).get('POST /v1/conversations', group);
  const [ani, budi] = await Promise.all([openApp(ANI), openApp(BUDI)]);
  await press(ani, /^Hiking/);
  await sendText(ani, 'Boots on');
  // Waits until the server has the message, because Budi looks for it later in his own window.
  await expect(bubble(ani, 'Boots on').getByLabel('Sent')).toBeVisible();
  await press(ani, /^Hiking/);
  await press(ani, 'Linked Spaces');
  await expect(button(ani, 'New Space')).toBeVisible();
  await closeSheet(ani);
  await openSettings(ani);
  await press(ani, 'Media, files, and links');
  await expect(ani.getByRole('tab', { name: /^Links/ })).toBeVisible();
  await closeSheet(ani);

  await openSettings(ani);
  await press(ani, 'Members · 2');
  await press(ani, 'Make owner: Budi');
  await answer(ani, 'Make Budi the owner', 'Make owner');
  // The buttons that act on Budi belong to the owner. Once he has that role, Ani must have none
  // left, nor a way to delete the group.
  await expect(button(ani, /: Budi$/)).toHaveCount(0);
  await press(ani, 'Back');
  await expect(button(ani, 'Delete group')).toHaveCount(0);
  await press(ani, 'Leave group');
  await answer(ani, 'Leave the group', 'Leave group');
  await expect(chatsHeading(ani)).toBeVisible();

  await openChat(budi, 'Hiking');
  // The star is set so that there is something to lose: deleting the group must also take away the
  // starred message, and with it the tab.
  await chooseInMenu(budi, 'Boots on', 'Star');
  await openSettings(budi);
  await press(budi, 'Delete group');
  await answer(budi, 'for everyone?', 'Delete');
  await expect(budi.getByRole('heading', { name: 'No conversations yet' })).toBeVisible();
  await expect(budi.getByRole('tab', { name: 'Starred' })).toHaveCount(0);
});

test('subscribers load page by page, and a failed page can be asked for again', async ({
  server,
  openApp,
  pageErrors,
}) => {
  // Two more than a page of 50, so a second page exists. Counting from 100 keeps the phone numbers
  // equally long, from 100 to 151.
  const readers = Array.from({ length: 52 }, (_, n) => ({
    name: `Reader ${n}`,
    phone: `+6281500000${100 + n}`,
  }));
  const [, ...people] = await server.seed(ANI, ...readers);
  const channel = { kind: 'channel', title: 'News', memberIds: people.map(({ id }) => id) };
  await (await server.clientOf(ANI)).get('POST /v1/conversations', channel);
  const ani = await openApp(ANI);
  await press(ani, /^News/);
  await openSettings(ani);
  const rows = button(ani, /^Remove: Reader/);
  await expect(rows).toHaveCount(50);

  pageErrors.allow(/400/);
  // Set after the first 50 rows have come, or it would hit that read instead of the one behind
  // "Show more".
  await server.fault({ method: 'GET', path: '/v1/conversations/*/subscribers', status: 400 });
  // The user has scrolled just far enough to reach the button.
  await expect(button(ani, 'Show more')).toBeEnabled();
  await button(ani, 'Show more').evaluate((more) => more.scrollIntoView({ block: 'end' }));
  // If Playwright has to repeat the click, it would scroll first, and so move the error out of sight.
  await button(ani, 'Show more').click({ scroll: 'none' });
  // Being visible is not enough, as that also holds for text scrolled out of sight. The message
  // must appear where the user is looking.
  await expect(ani.getByText('The list could not be loaded.')).toBeInViewport();
  await press(ani, 'Show more');
  await expect(rows).toHaveCount(52);
  // Readers count from 0, so number 51 is the last of the 52 and came with the second page.
  await press(ani, 'Remove: Reader 51');
  await answer(ani, 'from this channel?', 'Remove');
  await expect(ani.getByRole('heading', { name: 'Subscribers · 51' })).toBeVisible();
  // After the removal the list is back to its first page: 51 subscribers remain, of which 50 are
  // shown.
  await expect(rows).toHaveCount(50);
});

test('an encrypted chat is searched on the device, until its messages are removed', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [me, other] = await server.seed(ANI, BUDI);
  const [ani, budi] = await Promise.all([openApp(ANI), openApp(BUDI)]);
  await server.say(other, me, 'Hello');
  await openChat(ani, 'Budi');
  // Encryption needs the other side's keys, so Budi's must be on the server before Ani turns it
  // on.
  await server.keysPublished(BUDI);
  await turnOnEncryption(ani);
  await closeSheet(ani);
  await openChat(budi, 'Ani');
  await sendText(budi, 'Secret one');
  await sendText(budi, 'Secret two');
  await chooseInMenu(ani, 'Secret two', 'Star');
  await press(ani, /^Back/);
  await ani.getByLabel('Search conversations').fill('secret');
  await press(ani, /^Secret one/);
  await chooseInMenu(ani, 'Secret one', 'Delete from this device');
  await answer(ani, 'Delete from this device?', 'Delete from this device');
  await expect(bubble(ani, 'Secret one')).toHaveCount(0);
  await press(ani, /^Back/);
  // The message deleted from the device must be gone from the search as well, while its neighbour
  // is still found.
  await expect(button(ani, /^Secret /)).toHaveText([/Secret two/]);
  await press(ani, 'Clear search');

  // Makes sure the tab is there now, so that its absence after the clearing means something.
  await expect(ani.getByRole('tab', { name: 'Starred' })).toBeVisible();
  await chatRow(ani, 'Budi').click({ button: 'right' });
  await press(ani, 'Clear conversation…');
  await ani.getByRole('radio', { name: /^For everyone/ }).click();
  pageErrors.allow(/403/);
  // The first attempt is refused. The sheet must stay open with its choice kept, because the same
  // button is pressed again below.
  await server.fault({ method: 'POST', path: '/v1/conversations/*/clear', status: 403 });
  await press(ani, 'Delete for everyone');
  await expect(ani.getByText(/^The conversation could not be cleared/)).toBeVisible();
  // The device removes its copies once it has read the chat again. That read waits for the search.
  const searched = deferred();
  await ani.route(CHAT_READS, (route) => searched.promise.then(() => route.continue()));
  // The wait starts together with the drop, so the request cannot slip past. Losing the stream
  // makes the app read its chats again, and that read is held until `searched` resolves.
  await Promise.all([ani.waitForRequest(CHAT_READS), server.control('/stream', { do: 'drop' })]);
  await press(ani, 'Delete for everyone');
  await expect(ani.getByRole('dialog')).toHaveCount(0);
  await expect(ani.getByRole('tab', { name: 'Starred' })).toHaveCount(0);
  await ani.getByLabel('Search conversations').fill('secret');
  // With the read held back, the old copy can still be found. Releasing it must then empty the
  // results that are already on screen, without a new search.
  await expect(button(ani, /^Secret two/)).toBeVisible();
  searched.resolve();
  await expect(ani.getByRole('heading', { name: 'No results' })).toBeVisible();
});

test('a self-hosted server gets an invite code only after the user agrees', async ({
  server,
  openApp,
}) => {
  await server.seed(ANI, BUDI);
  const { token } = await (await server.clientOf(BUDI)).get('POST /v1/me/invites', ONE_DAY);
  const ani = await openApp();
  await useSelfHosted(ani, server.address.slice(0, -1));
  await signIn(ani, ANI);
  await press(ani, 'Invite friends');
  // The link names a different host from the server in use, so the app must say so and name that
  // host.
  await ani.getByLabel('Paste the link here').fill(`https://other.example/#/join/${token}`);
  await press(ani, 'Open');
  await expect(ani.getByText(/another server \(other\.example\)/)).toBeVisible();

  // A bare code names no server, so the app has to ask before sending it to the one in use.
  await ani.getByLabel('Paste the link here').fill(token);
  await press(ani, 'Open');
  await expect(ani.getByText(/^This invite code will be sent to 127/)).toBeVisible();
  // The requests are collected before the user agrees. Taken later, the list would rightly contain
  // the preview.
  const paths = (await server.requests()).map(({ path }) => path);
  expect(paths).not.toContain('/v1/invites/preview');
  await press(ani, 'Send to this server');
  await expect(ani.getByText('Budi invites you to chat.')).toBeVisible();
});

test('an invite link waits until the call has ended', async ({ server, openApp }) => {
  const [me, caller] = await server.seed(ANI, BUDI);
  const { token } = await (await server.clientOf(BUDI)).get('POST /v1/me/invites', ONE_DAY);
  await server.say(caller, me, 'Hello');
  const ani = await openApp(ANI);
  // Ten minutes of ringing keep the call from timing out before the test declines it. The limit is
  // set after seeding, which would reset it.
  await server.control('/limits', { callRingSeconds: 600 });
  await server.control('/person', { id: caller.id, do: 'call', to: me.id });
  await expect(button(ani, 'Answer call')).toBeVisible();
  await ani.goto(`/#/join/${token}`);
  // Once the address has lost the link, the app has taken it in. Checked sooner, the hidden
  // invitation would prove nothing.
  await expect(ani).not.toHaveURL(/join/);
  await expect(ani.getByText('Budi invites you to chat.')).toBeHidden();
  // Declining ends the call, and the invitation that was held back must then appear without the
  // link being opened again.
  await press(ani, /^Decline/);
  await expect(ani.getByText('Budi invites you to chat.')).toBeVisible();
});
