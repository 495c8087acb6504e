/*
 * Follows the ways from a group or from the contacts to a person's profile, and on to what can be
 * done there, such as blocking, muting, writing, reporting and calling. Each test seeds its
 * accounts on the server, opens the app as one of them and finds things by their accessible names.
 * The steps of a test build on each other, since one starts on the screen that the last one left.
 * People in bulk serve to fill a long member list and a contact list of thousands.
 */
import type { Page } from '@playwright/test';
import { expect, NARROW, test } from './support/fixtures';
import { ANI, BUDI, CITRA } from './support/people';
import { checkScreen } from './support/screens';
import { composer } from './support/steps';

/**
 * With `exact` a string has to be the whole name. Without it `Block` would match `Unblock` too,
 * and the checks after blocking would prove nothing. Patterns are not affected by it.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
/**
 * Names count from 1 and phone numbers from 0, both padded to a fixed width: the first is `Person
 * 0001` with a number that ends in seven zeros.
 */
const numbered = (count: number) =>
  Array.from({ length: count }, (_, at) => ({
    name: `Person ${String(at + 1).padStart(4, '0')}`,
    phone: `+62813${String(at).padStart(7, '0')}`,
  }));

test('from a group to a member: block, unblock, add, mute and write', async ({
  server,
  openApp,
}) => {
  const citraSeed = { ...CITRA, username: 'citra_dewi', bio: 'Climbs on weekends' };
  const [ani, budi, citra, ...others] = await server.seed(ANI, BUDI, citraSeed, ...numbered(9));
  // Citra, Ani and nine others make 11, and Budi, who creates the group, is the twelfth. He is
  // missing from this list and is still expected first among the members, as its owner.
  const memberIds = [citra, ani, ...others].map(({ id }) => id);
  const owner = await server.clientOf(budi);
  await owner.get('POST /v1/conversations', { kind: 'group', title: 'Hiking', memberIds });
  const page = await openApp(ani, { theme: 'dark', viewport: NARROW });
  await button(page, 'Hiking').click();
  await expect(composer(page)).toBeVisible();
  await button(page, /^Hiking/).click();

  const members = button(page, /^View the profile of/);
  await expect(members).toHaveCount(10);
  await expect(members.first()).toHaveAccessibleName('View the profile of Budi, Owner');
  await checkScreen(page, 'profile-group');
  await button(page, 'See all 12 members').click();
  await expect(members).toHaveCount(11);

  await button(page, 'View the profile of Citra').click();
  await expect(button(page, 'Enlarge the picture of Citra')).toBeInViewport();
  await expect(page.getByText('Climbs on weekends')).toBeVisible();
  await expect(page.getByText('Role in Hiking')).toBeVisible();
  await checkScreen(page, 'profile-person');
  await button(page, 'Block').click();
  // The profile is a dialog with a `Block` button as well. The question mark at the end of the
  // name picks the one that asks for confirmation.
  await page.getByRole('dialog', { name: /\?$/ }).getByRole('button', { name: 'Block' }).click();
  await expect(button(page, 'Unblock')).toBeVisible();

  // She is not a contact, so the reopened profile has to ask the server.
  await page.keyboard.press('Escape');
  await button(page, 'View the profile of Citra').click();
  await expect(button(page, 'Unblock')).toBeVisible();
  await checkScreen(page, 'profile-blocked');
  await button(page, 'Voice').click();
  await expect(page.getByText('You blocked this person. Unblock them to call.')).toBeVisible();
  await button(page, 'OK').click();
  await button(page, 'Unblock').click();
  await expect(button(page, 'Block')).toBeVisible();

  await button(page, 'Add to Contacts').click();
  await expect(page.getByText('In your Contacts')).toBeVisible();
  await button(page, 'Mute').click();
  await expect(button(page, 'Unmute')).toBeVisible();
  await button(page, 'Message').click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(composer(page)).toBeVisible();
  await expect(button(page, /^Citra/)).toBeVisible();
});

test('a profile leads to its picture, a report and a call', async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const page = await openApp(ani, { permissions: ['microphone'] });
  await server.say(budi, ani, 'Hello');
  await page.getByRole('tab', { name: 'Contacts' }).click();
  // The letter stands where the contact's picture would be. Clicking it, and not the rest of the
  // row, is what opens the profile here.
  const picture = button(page, /^Budi/).getByText('B', { exact: true });
  await picture.waitFor();
  await checkScreen(page, 'contacts');
  await picture.click();
  await button(page, 'Enlarge the picture of Budi').click();
  await expect(page.getByRole('dialog', { name: /Budi/ })).toBeVisible();
  await page.keyboard.press('Escape');
  await button(page, 'Report').click();
  await expect(page.getByRole('radio', { name: 'Spam' })).toBeVisible();
  await page.keyboard.press('Escape');

  await picture.click();
  await button(page, 'Voice').click();
  const isCallStart = ({ method, path }: { method: string; path: string }) =>
    method === 'POST' && path.endsWith('/calls');
  // The click returns before the request has reached the server, so the server's log is polled
  // until the call shows up in it.
  await expect.poll(async () => (await server.requests()).some(isCallStart)).toBe(true);
  await expect(page.getByRole('dialog', { name: 'Profile' })).toHaveCount(0);
});

test('of 5,000 contacts only those near the visible area are rendered', async ({
  server,
  openApp,
}) => {
  test.slow();
  const [ani, ...others] = await server.seed(ANI, ...numbered(5000));
  for (const other of others) await server.say(other, ani, 'Hello');
  const page = await openApp(ani);
  await page.getByRole('tab', { name: 'Contacts' }).click({ timeout: 60_000 });
  // Leaves out buttons whose name goes on with the message, such as `Person 0001, Hello`, so that
  // rows of chats are not counted as contacts.
  const rows = button(page, /^Person \d{4}(, (?!Hello).*)?$/);
  await rows.first().hover({ timeout: 60_000 });

  await expect(async () => {
    await page.mouse.wheel(0, 4000);
    const names = await rows.allTextContents();
    // Matches 0300 to 4999, so the list must have moved well past its first rows. The count that
    // follows would mean little at the top.
    expect(names.join()).toMatch(/Person (0[3-9]|[1-4]\d)\d\d/);
  }).toPass({ intervals: [100] });
  expect(await rows.count()).toBeLessThan(150);
});

test("a group's overview leads its owner to the members page", async ({ server, openApp }) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const group = { kind: 'group', title: 'Hiking', memberIds: [budi.id] };
  await (await server.clientOf(ani)).get('POST /v1/conversations', group);
  const page = await openApp(ani);
  await button(page, 'Hiking').click();
  await expect(composer(page)).toBeVisible();
  await button(page, /^Hiking/).click();
  await button(page, 'Manage members').click();
  await expect(page.getByRole('dialog', { name: 'Group info' })).toHaveCount(0);
  await expect(page.getByRole('dialog').getByRole('button', { name: /^Add/ })).toBeVisible();
});
