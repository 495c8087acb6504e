/*
 * Takes the modules of a space through their life in the browser: installing a form, filling and
 * approving it, arranging a dashboard, receiving webhook deliveries, sharing with a group,
 * upgrading and detaching. Each test seeds its own accounts and space through the API, then works
 * on the screens, often with a second member's page to see changes arrive live. The small helpers
 * find controls by their visible labels, and `sender` posts deliveries from outside the page.
 * Amounts entered early in a test return in later sums and exports, so the order of the steps
 * matters.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { createAccount } from '#/spaces/core/ops/builders';
import { todayYmd } from '#/spaces/core/values/dates';
import { deferred } from '#test/deferred';
import { seedLinkedGroup, seedOutlets } from '#test/moduleSeed';
import { seedSpace } from '#test/spaceSeed';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { openSpace, spaceMenu } from './support/spaceSteps';
import { chatRow } from './support/steps';

/** High enough that a screenshot shows a whole form. */
const TALL = { width: NARROW.width, height: 1600 };

/**
 * Takes the last match, so a sheet or question that comes later in the DOM wins over a button of
 * the same name beneath it. `exact` has no effect when the name is a pattern.
 */
const button = (scope: Page | Locator, name: string | RegExp) =>
  scope.getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string | RegExp) => button(page, name).click();
const choose = (page: Page, name: string | RegExp) =>
  page.getByRole('radio', { name, exact: true }).last().click();
/**
 * Goes from the heading two elements up to the whole block, so it depends on that nesting. The
 * block's text then holds its title and its values.
 */
const block = (page: Page, title: string) =>
  page.getByRole('heading', { name: title, exact: true, level: 2 }).locator('../..');

/**
 * Such a button is named after its label and current value, as in "Budi: No access", so the
 * pattern fixes just the part before the colon. The label enters the pattern unescaped and should
 * be plain words.
 */
async function pick(page: Page, label: string, option: string | RegExp) {
  await press(page, new RegExp(`^${label}: `));
  await choose(page, option);
}

async function openFromMenu(page: Page, title: string, entry: string) {
  await openSpace(page, title);
  await spaceMenu(page).click();
  await press(page, entry);
}

/** Presses a button whose question has a button of the same name. */
async function confirm(page: Page, name: string, question: RegExp) {
  await press(page, name);
  await expect(page.getByText(question)).toBeVisible();
  await press(page, name);
}

async function exported(page: Page, label: string) {
  // Waits for the download and presses at the same time, so a quick download isn't missed.
  // `path()` resolves when the file is complete.
  const [file] = await Promise.all([page.waitForEvent('download'), press(page, label)]);
  return { name: file.suggestedFilename(), text: await readFile(await file.path(), 'utf8') };
}

/** Sends a delivery over HTTP, to the address and with the key that the screen shows. */
async function sender(page: Page) {
  // Reads the value from the element right after its label. URL and key are read once, here, so
  // call `sender` while the key is on the screen; the function it returns works after the key is
  // gone.
  const shown = (label: string) =>
    page.getByText(label, { exact: true }).locator('xpath=following-sibling::*[1]').innerText();
  const url = await shown('Single delivery URL');
  const headers = { Authorization: `Bearer ${await shown('Webhook key')}` };
  // Posts from the test process, not from the page, and returns the parsed answer without looking
  // at the HTTP status. Callers check the `status` field in the body.
  return async (payload: object) =>
    (await fetch(url, { method: 'POST', headers, body: JSON.stringify(payload) })).json();
}

test('a module is installed, filled, reviewed, arranged and shown to a group', async ({
  server,
  openApp,
}) => {
  test.slow();
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  // Budi is a viewer of the space and also in its linked group. These are two separate ways to a
  // module, and the test later takes one away.
  const spaceId = await seedSpace(owner, {
    type: 'notes',
    title: 'Office',
    members: { [budi.id]: 'viewer' },
  });
  await seedLinkedGroup(owner, spaceId, [budi.id]);
  const ani = await openApp(ANI, { viewport: TALL });

  await openFromMenu(ani, 'Office', 'Manage modules');
  await expect(ani.getByText('There are no modules you can open yet.')).toBeVisible();
  await checkScreen(ani, 'modules-lists');
  await press(ani, /^Approval/);
  await ani.getByLabel('Module name').fill('Expenses');
  await press(ani, 'Back to modules');
  // The typed name counts as a change. Cancel stays in the form and keeps it, so the installation
  // goes on with "Expenses".
  await expect(ani.getByText('Discard changes?')).toBeVisible();
  await press(ani, 'Cancel');
  await ani.getByLabel('Question or instructions').fill('What did you pay for?');
  await press(ani, 'Add field');
  await ani.getByLabel('Field label').fill('Amount');
  await choose(ani, 'Number');
  await press(ani, 'Add field');
  await ani.getByLabel('Field label').last().fill('Purpose');
  await choose(ani, 'Single choice');
  // A choice field without choices blocks the activation. They are entered one to a line.
  await expect(button(ani, 'Activate')).toBeDisabled();
  await ani.getByLabel(/^Choices/).fill('Travel\nFood');
  await checkScreen(ani, 'modules-install');
  await press(ani, 'Activate');
  await press(ani, 'Member access');
  await pick(ani, 'Budi', 'Submit and see own entries');

  // The owner starts on the dashboard; neither the member's entry nor its approval may close it.
  await expect(button(ani, /^Budi: Submit/)).toBeEnabled();
  await press(ani, 'Edit dashboard');
  await press(ani, 'Add block');
  await ani.getByLabel('Block title').fill('Spent');
  const member = await openApp(BUDI, { viewport: NARROW, theme: 'dark' });
  await openFromMenu(member, 'Office', 'Space modules');
  await press(member, /^Expenses/);
  // Typed with a decimal comma; the export below has it as 1200.5.
  await member.getByLabel(/^Amount/).fill('1200,5');
  await choose(member, 'Travel');
  await press(member, 'Submit');
  await expect(member.getByText('Pending decision')).toBeVisible();
  // The entry arrives on the owner's page while the block builder is open, and the steps after it
  // carry on with that same block.
  await expect(ani.getByText('Pending decision')).toBeVisible();

  await pick(ani, 'Number column', 'Amount');
  await choose(ani, 'Sum all matching entries');
  await checkScreen(ani, 'modules-builder');
  await press(ani, 'Add to preview');
  await press(ani, 'Add block');
  await pick(ani, 'Visual type', 'Donut');
  await ani.getByLabel('Block title').fill('Purposes');
  await pick(ani, 'Category', 'Purpose');
  await press(ani, 'Add to preview');
  // Moves the block added last, Purposes, above Spent; the headings are checked in that order
  // after saving.
  await press(ani, 'Move up');
  await checkScreen(ani, 'modules-editor');
  // Approves in the middle of editing, before the layout is saved, so the entry's update mustn't
  // discard the draft.
  await press(ani, 'Approve');
  await expect(member.getByText('Approved')).toBeVisible();
  await press(ani, 'Save layout');
  await expect(button(ani, 'Edit dashboard')).toBeVisible();
  await expect(ani.getByRole('heading', { name: /^(Purposes|Spent)$/ })).toHaveText([
    'Purposes',
    'Spent',
  ]);

  await press(ani, 'Integrations');
  await press(ani, 'Map original JSON');
  // The sample just teaches the mapping where the amount and purpose are. Its 0.1 never becomes an
  // entry, as the sum of 1,200.7 further down shows.
  await ani.getByLabel(/^Paste a sample/).fill('{"id":7,"bill":{"amount":0.1,"purpose":"Food"}}');
  await press(ani, 'Preview form values');
  await expect(ani.getByText('Form preview')).toBeVisible();
  await checkScreen(ani, 'modules-mapping');
  await press(ani, 'Save mapping');
  // The new key, which is shown only once, and the edited layout outlast a failed reload.
  await press(ani, 'Edit dashboard');
  // The mapping is saved, and the module was read again.
  await expect(button(ani, 'Create webhook key')).toBeEnabled();
  // Matches reads of a single module, whose id is followed by a query. The route fails them until
  // it is removed.
  const moduleReads = /\/modules\/\w+\?/;
  await ani.route(moduleReads, (route) => route.fulfill({ status: 400 }));
  await press(ani, 'Create webhook key');
  await expect(button(ani, 'Try again')).toBeVisible();
  await ani.unroute(moduleReads);
  // Not "Try again", because the space's next revision may have reloaded the module already.
  await press(ani, 'Reload');
  // Cancel is there to be pressed because the dashboard is still being edited after the failed and
  // the repeated reload.
  await press(ani, 'Cancel');
  await press(ani, 'Member access');
  // Reads the key after the reload, which works because the page has kept it.
  const send = await sender(ani);
  expect(await send({ id: 8, bill: { amount: 0.2, purpose: 'Food' } })).toMatchObject({
    status: 'accepted',
  });
  // 1200.5 from Budi's form plus 0.2 from the delivery.
  await expect(block(ani, 'Spent')).toContainText('1,200.7');
  await press(ani, 'Delivery history');
  await ani.getByText('Saved to the form.').scrollIntoViewIfNeeded();
  await checkScreen(ani, 'modules-webhook');

  const entries = await exported(ani, 'Export all entries as CSV');
  // The dot doesn't match line breaks, so each `.*` stays within its row. With the closing `$`
  // this means exactly two entries after the header: the delivery first, then Budi's approved one.
  expect(entries.text).toMatch(
    /Status,Amount,Purpose\r\n.*,0\.2,Food\r\nBudi,.*,Approved,1200\.5,Travel\r\n$/,
  );

  await pick(ani, 'View access for a linked group', 'Team');
  await expect(ani.getByText(/^Give all members/)).toBeVisible();
  await press(ani, 'Team');
  await expect(button(ani, /^View access.*Team/)).toBeEnabled();
  // Leaves an unsent draft in Budi's form. Losing access hides the field, but going back must
  // still ask before the draft is dropped.
  await member.getByLabel(/^Amount/).fill('3');
  await pick(ani, 'Budi', 'No access');
  await expect(member.getByLabel(/^Amount/)).toBeHidden();
  await press(member, 'Back to modules');
  await expect(member.getByText('Discard changes?')).toBeVisible();

  // Reloading passes over the open question. From here on Budi gets to the module through the
  // group's view access, since his own is gone.
  await member.reload();
  await chatRow(member, 'Team').click();
  await expect(button(member, 'Expenses')).toBeVisible();
  await checkScreen(member, 'modules-shortcuts');
  await press(member, 'Expenses');
  await expect(block(member, 'Spent')).toContainText('1,200.7');
  const dashboard = await exported(member, 'Export CSV');
  expect(dashboard.name).toBe('dashboard-expenses-today.csv');
  // The export carries the plain number 1200.7, without the thousands separator of the screen.
  expect(dashboard.text).toContain(',Spent,1200.7,,\r\n');

  // An outage leaves the open dashboard alone; only the end of access closes it.
  await server.fault({ method: 'GET', path: '*/dashboards', status: 503 });
  // Starts to listen before the delivery that makes the dashboard reload, so the 503 can't be
  // missed.
  const outage = member.waitForResponse((response) => response.status() === 503);
  await send({ id: 9, bill: { amount: 0.3, purpose: 'Food' } });
  await outage;
  // 1200.5 + 0.2 + 0.3 = 1201. The total also shows that the dashboard got over the failed read
  // and fetched the new entry.
  await expect(block(member, 'Spent')).toContainText('1,201');

  await press(ani, 'Manage');
  await confirm(ani, 'Detach module', /^Member access is revoked/);
  // Detaching ends the access but keeps the entries; deleting them is a step of its own.
  await expect(button(ani, 'Delete module entries')).toBeVisible();
  await expect(member.getByRole('heading', { name: 'Expenses' })).toBeHidden();
  await expect(button(member, 'Expenses')).toBeHidden();
});

for (const theme of ['light', 'dark'] as const) {
  test(`every kind of block is drawn, and a picked value filters the rest (${theme})`, async ({
    server,
    openApp,
  }) => {
    test.slow();
    const [, budi] = await server.seed(ANI, BUDI);
    const owner = await server.clientOf(ANI);
    // No members are listed, so Budi sees the dashboard through the linked group alone.
    const spaceId = await seedSpace(owner, { type: 'notes', title: 'Office' });
    const groupId = await seedLinkedGroup(owner, spaceId, [budi.id]);
    await owner.get(`PUT ${await seedOutlets(owner, spaceId, 12)}/group-view`, { groupId });
    // High enough to have the blocks of the dashboard in one screenshot.
    const page = await openApp(BUDI, { viewport: { ...NARROW, height: 4200 }, theme });
    await chatRow(page, 'Team').click();
    await press(page, 'Outlets');
    // The period chosen at first has no entries, which shows as a dash and not as 0. All time then
    // counts the 12 seeded reports.
    await expect(block(page, 'Total revenue')).toContainText('—');
    await choose(page, 'All time');
    await expect(block(page, 'Reports')).toContainText('12');
    // The drawing is there a moment after the numbers, so the screenshot waits for it.
    await expect(block(page, 'Outlets').locator('path[transform]')).toBeAttached();
    await checkScreen(page, `dashboard-${theme}`);

    // Picks the second bar of the chart; its exact value must appear in the block.
    await block(page, 'Profit by day').locator('rect').nth(1).click();
    await expect(block(page, 'Profit by day')).toContainText('-179,999.5');
    await press(page, /^Shop · /);
    await checkScreen(page, `dashboard-picked-${theme}`);
    await press(page, 'Use as dashboard filter');
    // Seven of the 12 reports belong to Shop. With the others filtered out, Shop makes up 100.0%
    // of the revenue.
    await expect(block(page, 'Reports')).toContainText('7');
    await expect(block(page, 'Revenue by channel')).toContainText('100.0%');
    await press(page, /^Shop · /);
    await checkScreen(page, `dashboard-filtered-${theme}`);
  });
}

test('the owner drags a room of a floor plan, starting from the group', async ({
  server,
  openApp,
}) => {
  const [, budi] = await server.seed(ANI, BUDI);
  const owner = await server.clientOf(ANI);
  const spaceId = await seedSpace(owner, { type: 'notes', title: 'Office' });
  const groupId = await seedLinkedGroup(owner, spaceId, [budi.id]);
  const path = await seedOutlets(owner, spaceId, 5);
  await owner.get(`PUT ${path}/group-view`, { groupId });
  // The page is in Indonesian, so the buttons and labels below are looked up in that language.
  const page = await openApp(ANI, { viewport: TALL, language: 'id', theme: 'dark' });
  await chatRow(page, 'Team').click();
  await press(page, 'Menu chat');
  await press(page, 'Ruang');
  await expect(button(page, 'Atur Outlets')).toBeVisible();
  await checkScreen(page, 'group-spaces-dashboards');
  // Holds back the member list until `resolve` is called, which makes the loading state last long
  // enough to be checked. The route must be set before the module is opened.
  const members = deferred();
  await page.route('**/members', (route) => members.promise.then(() => route.continue()));
  await press(page, 'Atur Outlets');
  // Without the members the export can't name who made an entry, so it waits for them. Nor may the
  // page claim meanwhile that an account is unavailable.
  await expect(button(page, 'Ekspor semua entri ke CSV')).toBeDisabled();
  await expect(page.getByText('Akun tidak tersedia')).toBeHidden();
  members.resolve();
  await expect(button(page, 'Ekspor semua entri ke CSV')).toBeEnabled();
  await press(page, 'Edit dasbor');

  // The plan is the parent of the handle that resizes the room.
  const plan = page.getByLabel('Ubah ukuran ruangan').locator('..');
  await plan.scrollIntoViewIfNeeded();
  const { x, y, width } = (await plan.boundingBox())!;
  // Both coordinates are fractions of the plan's width. The drag goes a tenth of it to the right
  // and 0.24 of it down, in small steps so that the page sees a movement and not a jump.
  await page.mouse.move(x + width * 0.45, y + width * 0.75);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.55, y + width * 0.99, { steps: 4 });
  await page.mouse.up();
  await checkScreen(page, 'floor-editor');
  await press(page, 'Simpan tata letak');
  await expect(button(page, 'Edit dasbor')).toBeVisible();
  // Reads the layout back through the API, so it proves what was saved and not just what is drawn.
  // The room ends at 74 + 26 = 100 at the bottom and at 48 + 20 = 68 on the right.
  expect((await owner.get(`GET ${path}`)).dashboardLayout.rooms).toEqual([
    { blockId: 'floor', name: 'Lima', x: 48, y: 74, width: 20, height: 26 },
  ]);
  await block(page, 'Busy channels').scrollIntoViewIfNeeded();
  await checkScreen(page, 'dashboard-in-sheet');
});

test('a delivery to the cash book’s webhook becomes a transaction', async ({ server, openApp }) => {
  await server.seed(ANI);
  // Two accounts are needed to tell a mapped account from the default one: Till is the default,
  // while the sale's code "10" will stand for Bank.
  const ops = ['Till', 'Bank'].map((name) =>
    createAccount({ name, kind: 'cash', currency: 'IDR' }),
  );
  await seedSpace(await server.clientOf(ANI), { type: 'ledger', title: 'Shop', ops });
  const page = await openApp(ANI, { viewport: TALL });
  await openFromMenu(page, 'Shop', 'Ledger webhook');
  await pick(page, 'Default account', /^Till/);
  await press(page, 'JSON mapping');
  const sale = {
    id: 'r1',
    total_minor: 45000,
    date: todayYmd(),
    memo: 'Coffee',
    account_code: '10',
  };
  await page.getByLabel(/^Paste a sample/).fill(JSON.stringify(sale));
  await press(page, 'Suggest matches');

  // "10" can be typed although "1" is taken.
  await page.getByLabel('Till', { exact: true }).fill('1');
  // Types key by key instead of filling in the whole code. After "1" both accounts have the same
  // code and saving is blocked; the "0" makes it "10" and clears the clash.
  await page.getByLabel('Bank', { exact: true }).pressSequentially('1');
  await expect(button(page, 'Save settings')).toBeDisabled();
  await page.getByLabel('Bank', { exact: true }).pressSequentially('0');
  await checkScreen(page, 'ledger-webhook-settings');
  await press(page, 'Save settings');
  await press(page, 'Open connection');
  await press(page, 'Create webhook key');
  const send = await sender(page);
  await checkScreen(page, 'ledger-webhook-connection');
  expect(await send(sale)).toMatchObject({ status: 'accepted' });
  // The same id, r1, a second time is answered as a duplicate, and the list below still has a
  // single Coffee.
  expect(await send(sale)).toMatchObject({ status: 'duplicate' });
  await page.getByRole('tab', { name: 'History' }).click();
  await expect(page.getByText('Recorded in the cashbook.')).toBeVisible();
  await checkScreen(page, 'ledger-webhook-history');

  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Transactions' }).click();
  await expect(button(page, /Coffee/)).toHaveCount(1);
  await spaceMenu(page).click();
  // The sale went to Bank by its code and not to the default Till. The pattern allows either order
  // of the columns but wants both words in one row.
  expect((await exported(page, 'Export CSV')).text).toMatch(/Coffee.*Bank|Bank.*Coffee/);
});

test('a package is upgraded and given a formula; a business report receives a shift', async ({
  server,
  openApp,
}) => {
  await server.seed(ANI);
  const owner = await server.clientOf(ANI);
  const modules = `/v1/spaces/${await seedSpace(owner, { type: 'notes', title: 'Office' })}/modules`;
  // Installs an older package directly through the API, so that the screen has an upgrade to
  // offer.
  const older = { kind: 'form', catalogId: 'daily-sales-1', title: 'Sales', prompt: 'Sold today?' };
  const { id } = await owner.get(`POST ${modules}`, older);
  // No sales date is given, which matters when the dashboard is later dated by that column.
  const answers = { revenue: '0.3', cost: '0.1', channel: 'Shop' };
  await owner.get(`PUT ${modules}/${id}/entries/first`, { answers });
  const page = await openApp(ANI, { viewport: WIDE });
  await openFromMenu(page, 'Office', 'Manage modules');
  await press(page, /^Sales/);
  await button(page, 'Detach module').scrollIntoViewIfNeeded();
  await checkScreen(page, 'modules-upgrade');
  await confirm(page, 'Apply version', /^Apply this version/);
  await expect(page.getByText('Package version 2.0')).toBeVisible();

  await press(page, 'Edit dashboard');
  await press(page, 'Dashboard columns and dates');
  await press(page, 'Add formula column');
  // A formula column without a name blocks saving.
  await expect(button(page, 'Save layout')).toBeDisabled();
  await page.getByLabel('Formula column name').fill('Profit');
  await press(page, 'Add block');
  await page.getByLabel('Block title').fill('Last profit');
  await pick(page, 'Number column', 'Profit');
  await press(page, 'Add to preview');
  // Revenue 0.3 minus cost 0.1. Plain floating point would give 0.19999999999999998, so this is a
  // check on the rounding too. The text is compared whole, which is why title and value run
  // together.
  await expect(block(page, 'Last profit').last()).toHaveText('Last profit0.2');
  await pick(page, 'Date source', 'Sales date');
  // The one entry has no sales date, so it drops out and is counted as skipped.
  await expect(page.getByText('Entries without a valid date skipped: 1.')).toBeVisible();
  await checkScreen(page, 'modules-formulas');
  // Drops the unsaved formula, block and date source. The entry is therefore matched again by the
  // date range below.
  await press(page, 'Cancel');
  await choose(page, 'Date range');
  await press(page, /^End date/);
  await expect(page.getByText('Matching entries: 1')).toBeVisible();
  await checkScreen(page, 'modules-range');

  await press(page, 'Back to modules');
  await press(page, /^Business report/);
  await press(page, 'Activate');
  await press(page, 'Integrations');
  // The spaces around the ID mustn't keep the key from being created.
  await page.getByLabel('Outlet ID').fill(' north-1 ');
  await press(page, 'Create sync key');
  // Finds the key by its form, 43 letters, digits, underscores or hyphens, as it is needed for the
  // request below.
  const key = await page.getByText(/^[\w-]{43}$/).innerText();
  // The second installed module; Sales was the first.
  const report = (await owner.get(`GET ${modules}`)).installed[1];
  const shift = {
    shiftId: 'S1',
    closedAt: '2026-03-01T12:00:00Z',
    currency: 'USD',
    transactions: 3,
  };
  // Authorized with the sync key from the screen, as an outside system would be.
  await owner.ask(
    `POST /v1/space-business-reports/${report.id}`,
    { ...shift, grossMinor: 123_456, refundsMinor: 0 },
    { Authorization: `Bearer ${key}` },
  );
  // 123,456 minor units are $1,234.56, and the open page shows them without a reload.
  await expect(page.getByText('$1,234.56')).toBeVisible();
  await checkScreen(page, 'modules-report');
  await press(page, 'Hide key');
  await expect(page.getByText(key)).toBeHidden();
});
