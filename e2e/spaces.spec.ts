import { seedSpace } from '#test/spaceSeed';
import { expect, test } from './support/fixtures';
import { ANI } from './support/people';
import { checkScreen } from './support/screens';
import { openSpace, spaceMenu } from './support/spaceSteps';

test('a space is created and opened', async ({ server, openApp }) => {
  await server.seed(ANI);
  await seedSpace(await server.clientOf(ANI), { type: 'ledger', title: 'Cash' });
  const page = await openApp(ANI);
  await openSpace(page, 'Cash');
  await checkScreen(page, 'space');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await checkScreen(page, 'spaces-tab');
  await page.getByRole('button', { name: 'New Space' }).click();
  await page.getByLabel('Space name').fill('Trip');
  await checkScreen(page, 'new-space');
  await page.getByRole('button', { name: /^Create/ }).click();
  await expect(spaceMenu(page)).toBeVisible();
});
