/** A sign-in can end at any moment. Whatever was open then, the next person must not see it. */
import type { Page } from '@playwright/test';
import { seedSpace } from '#test/spaceSeed';
import { enterDemo } from './support/enterDemo';
import { expect, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { openPage, openSettings } from './support/settingsSteps';
import { openSpace, spaceMenu } from './support/spaceSteps';
import { bubble, button, chatRow, composer, openChat, signIn } from './support/steps';

/**
 * Each entry becomes one test, with its key completing the title "the sign-in ends with … open".
 * An entry has to wait until its last step shows on the page, or the tokens could expire before
 * anything is open. Text it adds should contain "Secret", because the test searches for that word
 * afterwards.
 */
const OPEN: Record<string, (page: Page) => Promise<void>> = {
  async 'a question'(page) {
    await chatRow(page, 'Secret plans').click({ button: 'right' });
    await button(page, 'Leave group').click();
    // The question is left unanswered, so the group still exists when the sign-in ends.
    await expect(page.getByText(/^Leave the group "Secret plans"/)).toBeVisible();
  },
  async 'a draft and a message menu'(page) {
    await openChat(page, 'Budi');
    await composer(page).fill('Secret draft');
    await bubble(page, 'Secret words').click({ button: 'right' });
    await expect(button(page, 'Reply')).toBeVisible();
  },
  async "a chat's settings"(page) {
    await openChat(page, 'Secret plans');
    await openSettings(page);
  },
  async "a space's menu"(page) {
    await openSpace(page, 'Secret book');
    await spaceMenu(page).click();
    await expect(page.getByRole('dialog')).toBeVisible();
  },
};

for (const [what, open] of Object.entries(OPEN)) {
  test(`the sign-in ends with ${what} open`, async ({ server, openApp }) => {
    // The third person is seeded too, since she signs in later on the same page.
    const [ani, budi] = await server.seed(ANI, BUDI, CITRA);
    await server.say(budi, ani, 'Secret words');
    const client = await server.clientOf(ANI);
    const group = { kind: 'group', title: 'Secret plans', memberIds: [budi.id] };
    const { id } = await client.get('POST /v1/conversations', group);
    await client.get(`POST /v1/conversations/${id}/messages`, { id: 'm1', body: 'Secret place' });
    await seedSpace(client, { type: 'ledger', title: 'Secret book' });
    const page = await openApp(ANI);
    await open(page);

    // The refresh token goes first. In the other order the app could meet an expired access token
    // while the refresh token still worked, and quietly renew its sign-in.
    await server.control('/tokens', { user: ani.id, expire: 'refresh' });
    await server.control('/tokens', { user: ani.id, expire: 'access' });
    // Expired tokens only show when the app next makes a request, and this message prompts one.
    await server.say(budi, ani, 'Makes the app ask the server');
    await expect(page.getByLabel('Phone number')).toBeVisible({ timeout: 60_000 });
    // Checked before anyone else signs in: the sign-in page itself must not show the old content.
    await expect(page.locator('body')).not.toContainText(/Secret|Budi/);

    await signIn(page, CITRA);
    await expect(page.getByRole('dialog')).toHaveCount(0);
    // The heading is awaited on each tab before the search for old text, which would otherwise
    // pass on a tab not drawn yet.
    for (const tab of ['Calls', 'Spaces', 'Contacts', 'Chats']) {
      await page.getByRole('tab', { name: tab }).click();
      await expect(page.getByRole('heading', { name: tab, exact: true })).toBeVisible();
      await expect(page.locator('body')).not.toContainText(/Secret|Budi/);
    }
  });
}

test('the demo outlasts a change of language, and leaves nothing for an account', async ({
  server,
  openApp,
}) => {
  // Only the later account is seeded; the demo's chats come from elsewhere.
  await server.seed(CITRA);
  const page = await openApp();
  await enterDemo(page, server);
  await expect(chatRow(page, 'Arisan RT 05')).toContainText('Yesterday');
  await page.getByRole('tab', { name: 'Contacts' }).click();
  await expect(page.getByText('last seen yesterday at 18:05')).toBeVisible();
  await openPage(page, /^Appearance/);
  await page.getByRole('radio', { name: 'Bahasa Indonesia' }).click();
  await button(page, 'Kembali ke Pengaturan').click();
  await page.getByRole('tab', { name: /^Chat/ }).click();
  // The same row now says "Kemarin" where it said "Yesterday": the demo's data survived and its
  // words were made anew. From here on, buttons and tabs are found by their Indonesian names.
  await expect(chatRow(page, 'Arisan RT 05')).toContainText('Kemarin');

  await openChat(page, 'Sari Wulandari');
  // Leaves something behind in the demo that the account must not find.
  await composer(page).fill('Secret draft');
  await button(page, 'Kembali').click();
  await button(page, 'Keluar dari demo').click();
  await signIn(page, CITRA);
  await page.getByRole('tab', { name: 'Pengaturan' }).click();
  // Waits for the account's own entry, so the search below runs on a filled page.
  await expect(button(page, /^Citra, /)).toBeVisible();
  await expect(page.locator('body')).not.toContainText(/Secret|Sari|Rani/);
});
