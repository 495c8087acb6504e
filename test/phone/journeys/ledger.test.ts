/*
 * Takes a shared cash book from its setup through a split expense, its settlement and a voided
 * payment to the export and the screen protection. It is one long test in which the later amounts
 * and names follow from the earlier entries.
 */
import { expect, test } from 'vitest';
import { keyboard } from '../native/keyboard';
import { sharing } from '../native/sharing';
import { createWorld } from '../world';

test('a cash book is set up, kept, exported and protected', async () => {
  const world = createWorld();
  const budi = await world.addUser('Budi');
  const ani = await world.signUp('Ani');
  const { id } = await budi.request('POST /v1/spaces', { type: 'ledger', title: 'House' });
  await budi.request(`POST /v1/spaces/${id}/members`, { userIds: [ani.id], role: 'editor' });
  const openBook = async () => {
    await ani.press(/^Spaces/);
    await ani.press(/^House/);
  };
  await openBook();
  await ani.press('Set up the ledger');
  await ani.press('USD');
  await ani.press('Create');

  await ani.press('Add transaction');
  // Nothing has pressed the field, so the form itself must focus Amount and bring up the keyboard.
  await ani.waitFor(() => ani.native(keyboard).openFor === 'Amount');
  await ani.type('Amount', '20.01');
  await ani.type('Description', 'Café');
  await ani.press('Split bill');
  await ani.press('Budi');
  await ani.press('Save');
  await ani.see('Net chart in USD, total -US$ 20.01');
  await ani.press('Range');
  await ani.press('Apply');

  await ani.press('Debts');
  await ani.press('Paid');
  await ani.press('Record');
  await ani.see('No debts');
  await ani.press('Accounts');
  // Ani paid 20.01 and got Budi's half back. The cent can't be split, so Budi pays 10.00 and
  // -20.01 + 10.00 leaves -10.01.
  await ani.press('Cash, Cash, USD, -US$ 10.01');
  await ani.press('Cancel');
  await ani.press('Add category');
  await ani.press('Cancel');

  await ani.press('Transactions');
  await ani.press(/^Settle up: Budi to Ani/);
  await ani.press('Void transaction');
  await ani.type('Reason for voiding', 'Not yet');
  await ani.press('Void transaction');
  await ani.see('Reason: Not yet');
  await ani.back();

  await ani.press('Space menu');
  await ani.press('Export CSV');
  await ani.waitFor(() => ani.native(sharing).shared.length > 0);
  expect(String(ani.native(sharing).shared[0]!.content)).toMatch(
    /^\ufeffdate,.*Café,Expense,20\.01,USD/s,
  );

  const blocks = () => ani.calls('ExpoScreenCapture.preventScreenCapture').length;
  // Compared with the count before, since earlier screens may have blocked captures already.
  const before = blocks();
  await ani.press('Space menu');
  await ani.press('Protect this screen');
  await ani.waitFor(() => blocks() > before);
  await ani.restart();
  await openBook();
  await ani.press('Space menu');
  // The menu offers to turn protection off, so the setting outlived the restart.
  await ani.see('Turn off screen protection');
});
