/** The screens in the README. `npm run pictures` saves them to `docs/`. */
import { createAccount, createCategory, createTransaction } from '#/spaces/core/ops/builders';
import { todayYmd } from '#/spaces/core/values/dates';
import { seedSpace } from '#test/spaceSeed';
import { enterDemo } from './support/enterDemo';
import { expect, test } from './support/fixtures';
import { ANI } from './support/people';
import { checkScreen } from './support/screens';
import { openSpace } from './support/spaceSteps';
import { openChat } from './support/steps';

const TABLET = { width: 1100, height: 680 };

test('the demo shows a group chat', async ({ server, openApp }) => {
  const page = await openApp(undefined, { viewport: TABLET });
  await enterDemo(page, server);
  await openChat(page, 'Jalan Pagi Minggu');
  // axe takes a clipped shape of the demo's drawn picture for the background of its caption.
  await checkScreen(page, 'chat', { skipRules: ['color-contrast'] });
});

/**
 * The order matters to whoever applies these operations: the account comes first and each category
 * directly before its transaction, because the transaction refers to the ids of both.
 */
function householdBook() {
  const bank = createAccount({ name: 'Bank', kind: 'bank', currency: 'IDR' });
  const entries = [
    ['Contributions', 'in', 6_000_000],
    ['Rent', 'out', 2_500_000],
    ['Groceries', 'out', 1_240_000],
    ['Electricity', 'out', 430_000],
  ] as const;
  return [
    bank,
    ...entries.flatMap(([name, direction, amount]) => {
      const category = createCategory({ name, kind: direction === 'in' ? 'income' : 'expense' });
      // Dated today, so the entries fall in the month that the book shows when it is opened.
      const fields = { date: todayYmd(), description: name, amount, direction, currency: 'IDR' };
      return [
        category,
        createTransaction({ ...fields, accountId: bank.id, categoryId: category.id }),
      ];
    }),
  ];
}

test('a cash book shows its month', async ({ server, openApp }) => {
  await server.seed(ANI);
  const owner = await server.clientOf(ANI);
  // These two spaces are not opened. They keep the cash book from being the only space.
  await seedSpace(owner, { type: 'notes', title: 'Shopping and chores' });
  await seedSpace(owner, { type: 'form', title: 'Reunion sign-up' });
  await seedSpace(owner, { type: 'ledger', title: 'Our house', ops: householdBook() });
  const page = await openApp(ANI, { viewport: TABLET, theme: 'dark' });
  await openSpace(page, 'Our house');
  // 6,000,000 in, less 2,500,000, 1,240,000 and 430,000 out, leaves 1,830,000. A change to an
  // amount in `householdBook` has to be carried over to this name.
  await expect(page.getByRole('group', { name: 'Net: +Rp 1,830,000' })).toBeVisible();
  await checkScreen(page, 'cash-book');
});
