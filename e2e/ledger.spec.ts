/*
 * Plays through a shared cash book in the app: entries, transfers, split bills, debts,
 * corrections, export, roles, refused messages and lost connections. The helpers take the page as
 * their first argument because two people can be at work in one test, where one acts and the
 * figures on the other's page show that the change has arrived. In the first test the amounts
 * carry over from step to step, so its steps work only in the order written. The other tests post
 * a prepared book as ops and go straight to their subject.
 */
import { readFileSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { createAccount, deleteEntity } from '#/spaces/core/ops/builders';
import { todayYmd } from '#/spaces/core/values/dates';
import { cashBookOps, postOps, seedSpace } from '#test/spaceSeed';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, test, WIDE } from './support/fixtures';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { openSpace, spaceMenu } from './support/spaceSteps';

type Name = string | RegExp;

/**
 * Taking the last match keeps a name that occurs twice from failing as ambiguous, and picks the
 * one furthest down the document. A string has to match the whole name, case included; `exact` has
 * no effect on a regular expression. Since only one element is ever returned, this cannot be used
 * to count.
 */
const find = (page: Page, role: Parameters<Page['getByRole']>[0], name: Name) =>
  page.getByRole(role, { name, exact: true }).last();
const press = (page: Page, name: Name) => find(page, 'button', name).click();
const choose = (page: Page, name: Name) => find(page, 'radio', name).click();
const type = (page: Page, name: string, text: string) => find(page, 'textbox', name).fill(text);
const openTab = (page: Page, name: string) => find(page, 'tab', name).click();
/**
 * Label and amount are both part of the group's accessible name, so finding the group already
 * checks the figure, as in "Cash, Cash: Rp 249,999".
 */
const seeFigure = (page: Page, label: Name) => expect(find(page, 'group', label)).toBeVisible();

/** Two taps without a render between them, as a busy phone delivers them. */
const doubleTap = (button: Locator) =>
  button.evaluate((element: HTMLElement) => {
    element.click();
    element.click();
  });

/**
 * The button that opens the list has the field's label, a colon and more text as its name, so it
 * is found by how it begins, whatever is chosen at the time. The anchor keeps "Account" from
 * matching "From account". Both arguments go into a regular expression unescaped, so characters
 * with a special meaning there would change the match.
 */
async function pick(page: Page, list: string, option: string) {
  await press(page, new RegExp(`^${list}: `));
  await choose(page, new RegExp(`^${option}`));
}

/**
 * Leaves the form open: the caller still picks accounts or a category and presses Save.
 */
async function startEntry(page: Page, direction: string, amount: string, description: string) {
  await press(page, 'Add transaction');
  await choose(page, direction);
  await type(page, 'Amount', amount);
  await type(page, 'Description', description);
}

test('two members keep a cash book', async ({ server, openApp }) => {
  const [, { id: budiId }] = await server.seed(ANI, BUDI);
  const members = { [budiId]: 'editor' } as const;
  const client = await server.clientOf(ANI);
  const id = await seedSpace(client, { type: 'ledger', title: 'House', members });
  const ani = await openApp(ANI);
  const budi = await openApp(BUDI, { theme: 'dark', viewport: WIDE });
  await openSpace(ani, 'House');
  await openSpace(budi, 'House');

  await test.step('start the book', async () => {
    await checkScreen(ani, 'ledger-empty');
    await press(ani, 'Set up the ledger');
    await press(ani, 'Create');
    // Checked on Budi's page, although Ani created the book, so the step ends only when it has
    // reached him.
    await seeFigure(budi, 'Bank, Bank: Rp 0');
  });

  await test.step('record, transfer and split', async () => {
    await startEntry(ani, 'Income', '5000000', 'Pay');
    await pick(ani, 'Account', 'Bank');
    await press(ani, 'Save');
    await startEntry(ani, 'Transfer', '400000', 'ATM');
    await pick(ani, 'From account', 'Bank');
    // Saved without a destination on purpose. The form must refuse and keep what was entered,
    // since only the missing account is added before the next Save.
    await press(ani, 'Save');
    await expect(ani.getByText('This is required.')).toBeVisible();
    await checkScreen(ani, 'ledger-form');
    await pick(ani, 'To account', 'Cash');
    await press(ani, 'Save');
    await startEntry(ani, 'Expense', '150001', 'Dinner');
    await pick(ani, 'Category', 'Food');
    await find(ani, 'checkbox', 'Split bill').click();
    await find(ani, 'checkbox', 'Budi').click();
    // The amount is odd, so it cannot be halved evenly: of 150,001, Ani's own share is 75,001 and
    // Budi's 75,000. Scrolling also waits until the text is there.
    await ani.getByText('Own share of You: Rp 75,001').scrollIntoViewIfNeeded();
    await checkScreen(ani, 'ledger-split');
    await press(ani, 'Save');
    // 5,000,000 of income less the 150,001 spent gives 4,849,999; the transfer moves money between
    // accounts and does not change the net. Cash received 400,000 from it and paid for the dinner,
    // which leaves 249,999.
    await seeFigure(budi, 'Net: +Rp 4,849,999');
    await seeFigure(budi, 'Cash, Cash: Rp 249,999');
    await checkScreen(budi, 'ledger-overview');
  });

  await test.step('settle', async () => {
    await openTab(ani, 'Debts');
    await seeFigure(ani, 'Budi: owes Rp 75,000');
    await checkScreen(ani, 'ledger-debts');
    await openTab(budi, 'Debts');
    // Both open the form for the same debt before either records it, so that the second to record
    // works from an outdated state.
    await press(ani, 'Paid');
    await press(budi, 'Paid');
    await checkScreen(budi, 'ledger-settle');
    await press(budi, 'Record');
    // Waits until Budi's settlement has reached Ani's page. Without this, her Record could be sent
    // before her app knows of his, and the refusal below would depend on timing.
    await expect(ani.getByText('No debts')).toBeVisible();
    await press(ani, 'Record');
    await expect(ani.getByRole('alert')).toContainText('changed or deleted in the meantime');
    await checkScreen(ani, 'ledger-settled-meanwhile');
    await press(ani, 'Cancel');
  });

  await test.step('correct and void', async () => {
    // Both have the same transaction open for editing before either saves. Budi saves first, so
    // Ani's form then rests on an amount that is no longer current.
    for (const page of [ani, budi]) {
      await openTab(page, 'Transactions');
      await press(page, /^Dinner, /);
      await press(page, 'Edit');
    }
    await type(budi, 'Amount', '150000');
    await press(budi, 'Save');
    // Asks only that the new amount is in Ani's document, not that it is visible, as her edit form
    // is still open.
    await expect(ani.getByText('-Rp 150,000')).toBeAttached();
    await type(ani, 'Amount', '160000');
    await press(ani, 'Save');
    await expect(ani.getByRole('alert')).toContainText('changed or deleted in the meantime');
    await checkScreen(ani, 'ledger-corrected-meanwhile');
    await press(ani, 'Cancel');
    await press(ani, /^Pay, /);
    await press(ani, 'Edit');
    await type(ani, 'Amount', '5500000');
    await press(ani, 'Save');
    // Opened again after the correction, the entry lists the old and the new amount.
    await press(ani, /^Pay, /);
    await expect(ani.getByText('Amount: Rp 5,000,000 → Rp 5,500,000')).toBeVisible();
    await checkScreen(ani, 'ledger-detail');
    await ani.keyboard.press('Escape');
    await press(ani, 'ATM, Bank → Cash, Rp 400,000');
    // The first press asks for a reason, and the second, under the same name, carries out the
    // voiding.
    await press(ani, 'Void transaction');
    await type(ani, 'Reason for voiding', 'The machine was empty');
    await press(ani, 'Void transaction');
    await expect(ani.getByRole('alert')).toContainText('Reason: The machine was empty');
    await checkScreen(ani, 'ledger-voided');
    await ani.keyboard.press('Escape');
    // A voided entry leaves the list but is not erased: the checkbox brings it back, with "Voided"
    // at the end of its name.
    await expect(find(ani, 'button', /^ATM/)).toBeHidden();
    await find(ani, 'checkbox', 'Show voided').click();
    await expect(find(ani, 'button', /^ATM.*Voided$/)).toBeVisible();
    await checkScreen(ani, 'ledger-transactions');
    await openTab(budi, 'Overview');
    // With the transfer voided, Bank holds just the corrected income of 5,500,000. Cash has lost
    // its 400,000 and is left with the dinner of 150,000 and the settlement of 75,000, both booked
    // as expenses: -225,000.
    await seeFigure(budi, 'Bank, Bank: Rp 5,500,000');
    await seeFigure(budi, 'Cash, Cash: -Rp 225,000');
  });

  await test.step('export', async () => {
    // Starts listening before the click, since a download that began earlier would be missed. It
    // is awaited only afterwards, because awaiting it here would block the click that causes it.
    const downloading = budi.waitForEvent('download');
    await spaceMenu(budi).click();
    await budi.getByText('Export CSV').click();
    const file = await downloading;
    expect(file.suggestedFilename()).toMatch(/^ledger-.*-01_.*\.csv$/);
    // The slice drops the header and the empty piece after the final line break. The comparison
    // then cuts the first 11 characters, the date and its comma, which depend on the day of the
    // run. Both sides of the voided transfer are still exported, with "yes" in the last column,
    // although the balances leave them out.
    const rows = readFileSync(await file.path(), 'utf8')
      .split('\r\n')
      .slice(1, -1);
    // The two sides of a transfer can be stored in the same millisecond, in either order.
    expect(rows.map((row) => row.slice('YYYY-MM-DD,'.length)).sort()).toEqual([
      'ATM,transfer in,400000,IDR,Cash,,,,yes',
      'ATM,transfer out,400000,IDR,Bank,,,,yes',
      'Dinner,Expense,150000,IDR,Cash,Food,,,no',
      'Pay,Income,5500000,IDR,Bank,,,,no',
      'Settle up: Budi to Ani,Expense,75000,IDR,Cash,,,,no',
    ]);
  });

  await test.step('keep the name and the share of a former member', async () => {
    // The request string begins with its method, so this call removes Budi from the Space.
    await client.get(`DELETE /v1/spaces/${id}/members/${budiId}`);
    await ani.reload();
    await openSpace(ani, 'House');
    await expect(ani.getByText('Owner · 1 member')).toBeVisible();
    await openTab(ani, 'Transactions');
    // The dinner now stands at 150,000, so Budi's share is half of that. The `\W` in the pattern
    // accepts any kind of space between currency and number, a non-breaking one included.
    await press(ani, /^Dinner/);
    await expect(ani.getByRole('dialog', { name: 'Transaction' })).toContainText(
      /Budi\W+Rp\W75,000/,
    );
    await press(ani, 'Edit');
    await type(ani, 'Amount', '300000');
    // Budi is no longer a member but stays part of this split, so the new amount is still divided
    // by two.
    await expect(find(ani, 'checkbox', 'Budi')).toBeChecked();
    await ani.getByText('Own share of You: Rp 150,000').scrollIntoViewIfNeeded();
    await checkScreen(ani, 'ledger-split-corrected');
    await press(ani, 'Save');
    await openTab(ani, 'Debts');
    // His share of 300,000 is 150,000. The 75,000 he settled earlier still counts, so 75,000 is
    // left.
    await seeFigure(ani, 'Budi: owes Rp 75,000');
  });
});

test('a transfer of which the server refuses one side can be found and voided', async ({
  server,
  openApp,
  pageErrors,
}) => {
  // The refusal is expected here, so the error it causes in the page is allowed beforehand.
  pageErrors.allow(/status of 409/);
  await server.seed(ANI);
  // The order matters: the transfer below names only its destination, and Bank, created first, is
  // the account it leaves from.
  const ops = ['Bank', 'Cash'].map((name) =>
    createAccount({ name, kind: 'bank', currency: 'IDR' }),
  );
  const client = await server.clientOf(ANI);
  const id = await seedSpace(client, { type: 'ledger', title: 'House', ops });
  const ani = await openApp(ANI);
  await openSpace(ani, 'House');
  const sending = { method: 'POST', path: `/v1/conversations/${id}/messages` };
  // Both faults match the same request and are used up in turn. The first side of the transfer is
  // merely delayed by a millisecond and gets stored; the second meets the 409. Without the first
  // fault, the refusal would hit the first side.
  await server.fault({ ...sending, delayMs: 1 });
  await server.fault({ ...sending, status: 409, code: 'space_records_full' });
  await startEntry(ani, 'Transfer', '400000', 'ATM');
  await pick(ani, 'To account', 'Cash');
  await press(ani, 'Save');
  await expect(ani.getByRole('alert')).toContainText(
    /This Space has reached its record limit\.\s+Only one side of this transfer counts/,
  );
  await openTab(ani, 'Transactions');
  // A complete transfer is listed as "Bank → Cash" with no sign. Half of one names its single
  // account and direction, and counts as -400,000.
  await press(ani, 'ATM, Bank · transfer out, -Rp 400,000');
  await expect(ani.getByText(/^Only one side of this transfer counts/)).toBeVisible();
  await checkScreen(ani, 'ledger-half-transfer');
  await press(ani, 'Void transaction');
  await type(ani, 'Reason for voiding', 'Half of it is missing');
  await press(ani, 'Void transaction');
  await expect(ani.getByRole('dialog', { name: 'Transaction' })).toContainText('Voided by You');
  await ani.keyboard.press('Escape');
  await openTab(ani, 'Overview');
  // Once voided, the half no longer takes 400,000 from the total.
  await seeFigure(ani, 'Total IDR: Rp 0');
});

test('accounts and categories change, and a viewer only reads', async ({ server, openApp }) => {
  const [, { id: budiId }] = await server.seed(ANI, BUDI);
  // The book starts with one entry, dated today so that it falls into the current period, and with
  // Rp 1,000 in Cash. Later steps rely on both.
  await seedSpace(await server.clientOf(ANI), {
    type: 'ledger',
    title: 'Shop',
    members: { [budiId]: 'viewer' },
    ops: cashBookOps(1, todayYmd()),
  });
  const ani = await openApp(ANI, { viewport: NARROW });
  await openSpace(ani, 'Shop');
  await press(ani, 'Manage');
  await press(ani, 'Add account');
  await type(ani, 'Account name', 'Trip');
  await find(ani, 'radiogroup', 'Currency').getByRole('radio', { name: 'Other' }).click();
  // Typed in small letters, shown as THB in the figures further down.
  await type(ani, 'Currency code', 'thb');
  await type(ani, 'Opening balance', '1200.5');
  await checkScreen(ani, 'ledger-account');
  await press(ani, 'Save');
  await press(ani, 'Cash, Cash, IDR, Rp 1,000');
  // Cash has an entry, so it can be archived but not deleted. Spare, which is never used, can be
  // deleted below.
  await expect(find(ani, 'button', 'Delete')).toBeHidden();
  await press(ani, 'Archive account');

  await openTab(ani, 'Transactions');
  // No account is picked. With Cash archived the entry falls to Trip, which is why its amount is
  // in THB.
  await startEntry(ani, 'Expense', '0.5', 'Water');
  await press(ani, /^Category: /);
  await type(ani, 'New category', 'Drinks');
  // The second tap must not add the category again; the count of "Drinks, Expense" below verifies
  // it.
  await doubleTap(find(ani, 'button', 'Add category'));
  await press(ani, 'Save');
  await expect(find(ani, 'button', 'Water, Trip · Drinks, -THB 0.50')).toBeVisible();
  await press(ani, 'All categories');
  await choose(ani, /^Drinks/);
  await expect(find(ani, 'button', /^Entry 1/)).toBeHidden();
  await openTab(ani, 'Accounts');
  // Uses `getByRole` directly, because `find` narrows to one element and would hide a duplicate.
  await expect(ani.getByRole('button', { name: 'Drinks, Expense' })).toHaveCount(1);
  await checkScreen(ani, 'ledger-accounts');
  await press(ani, 'Add account');
  await type(ani, 'Account name', 'Spare');
  await press(ani, 'Save');
  await press(ani, /^Spare, /);
  await press(ani, 'Delete');
  await expect(ani.getByText('Delete account?')).toBeVisible();
  // Confirms the question that the first Delete has opened.
  await press(ani, 'Delete');
  await expect(find(ani, 'button', /^Spare, /)).toBeHidden();
  await press(ani, 'Drinks, Expense');
  await press(ani, 'Delete');
  // Unlike an account, a category in use can be deleted, after a notice of how many transactions
  // use it. The entry stays and merely loses the category from its name.
  await expect(ani.getByText('Transactions using the category "Drinks": 1.')).toBeVisible();
  await press(ani, 'Delete');
  await openTab(ani, 'Transactions');
  await expect(find(ani, 'button', 'Water, Trip, -THB 0.50')).toBeVisible();
  await choose(ani, 'Range');
  await checkScreen(ani, 'ledger-range');
  await press(ani, 'Apply');
  // All entries are dated today, so the period before has none.
  await press(ani, 'Previous period');
  await expect(ani.getByText('No transactions yet')).toBeVisible();

  const budi = await openApp(BUDI, { language: 'id', viewport: NARROW });
  await openSpace(budi, 'Shop');
  // The opening balance of 1,200.50 less 0.50 for the water, written the Indonesian way with a
  // point for thousands and a comma for decimals.
  await seeFigure(budi, 'Total THB: THB 1.200,00');
  await checkScreen(budi, 'ledger-viewer');
  await expect(find(budi, 'button', /^Tambah/)).toBeHidden();
  await openTab(budi, 'Akun');
  // Waits until the accounts are shown. Only then does the missing button below mean anything, as
  // an empty page would pass as well. To a viewer, Trip is a plain figure and not a button.
  await seeFigure(budi, /^Trip, /);
  await expect(find(budi, 'button', /^(Tambah|Trip)/)).toBeHidden();
});

test('an entry made without a connection is recorded once, or shown when it came too late', async ({
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/ERR_INTERNET_DISCONNECTED/);
  await server.seed(ANI);
  const client = await server.clientOf(ANI);
  // Kept apart from the other ops because its id is needed later to delete it.
  const trip = createAccount({ name: 'Trip', kind: 'cash', currency: 'IDR' });
  const ops = [...cashBookOps(0), trip];
  const id = await seedSpace(client, { type: 'ledger', title: 'Shop', ops });
  const ani = await openApp(ANI);
  await openSpace(ani, 'Shop');
  // The book must have loaded before the connection goes, or there would be no accounts to choose
  // from.
  await seeFigure(ani, 'Cash, Cash: Rp 0');
  await ani.context().setOffline(true);
  await startEntry(ani, 'Income', '7000', 'Sale');
  await pick(ani, 'Account', 'Cash');
  await doubleTap(find(ani, 'button', 'Save'));
  await startEntry(ani, 'Expense', '5000', 'Ticket');
  await pick(ani, 'Account', 'Trip');
  await press(ani, 'Save');
  // Two, not three: the double tap on Save has queued the sale once.
  await expect(ani.getByText('2 waiting to send, no connection')).toBeVisible();
  await checkScreen(ani, 'ledger-offline');
  await openTab(ani, 'Transactions');
  await expect(find(ani, 'button', 'Sale, Cash, +Rp 7,000, waiting to be sent')).toBeVisible();
  // Sent by a client outside the offline browser. The account has to be gone before Ani
  // reconnects, so that her waiting expense arrives for an account that no longer exists.
  await postOps(client, id, [deleteEntity('account', trip.id)]);
  await ani.context().setOffline(false);
  // The pause between two attempts grows with the time that was spent offline.
  await expect(find(ani, 'button', 'Sale, Cash, +Rp 7,000')).toBeVisible({ timeout: 60_000 });
  await expect(ani.getByRole('alert')).toContainText(/Rp 5,000 · Ticket.*changed or deleted/);
  await checkScreen(ani, 'ledger-too-late');
  // The notice about the refused entry has to survive a reload and stay until it is dismissed.
  await ani.reload();
  await openSpace(ani, 'Shop');
  await expectBriefly(ani, 'Copied', () => press(ani, 'Copy'));
  await press(ani, 'Dismiss notice');
  await expect(ani.getByRole('alert')).toBeHidden();
  // The sale counts once; recorded twice, it would show 14,000. The refused ticket changes nothing
  // here.
  await seeFigure(ani, 'Cash, Cash: Rp 7,000');
});

test('a book that has not loaded is neither exported nor added to', async ({
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/status of 500/);
  await server.seed(ANI);
  const book = { type: 'ledger', title: 'Shop', ops: cashBookOps(1, todayYmd()) } as const;
  const id = await seedSpace(await server.clientOf(ANI), book);
  const path = `/v1/conversations/${id}/messages`;
  // One failure would not do, since a retry could load the book. The high count keeps every
  // further attempt failing during the test, and only for reading.
  await server.fault({ method: 'GET', path, status: 500, times: 1000 });
  const ani = await openApp(ANI);
  await openSpace(ani, 'Shop');
  await expect(ani.getByText('This could not be loaded.')).toBeVisible();
  // It would ask for an account first, although the book may have some.
  await expect(find(ani, 'button', 'Add transaction')).toBeHidden();
  await spaceMenu(ani).click();
  await expectBriefly(ani, 'The export did not work. Try again.', () =>
    ani.getByText('Export CSV').click(),
  );
});
