/** A month in a cash book, typed into the forms and checked against sums worked out by hand. */
import { afterEach, describe, expect, test } from 'vitest';
import { type LocaleCode, setLocale } from '#/i18n/locale';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import { stateOf } from '#test/spaceSeed';
import { accountFormOf, buildAccountOps } from './accounts/accountForm';
import { debtLines, positions } from './debts/debtLines';
import { buildSettleOps, debtToSettle, settleFormOf } from './debts/settleForm';
import { buildVoidOps } from './detail/buildVoidOps';
import { buildTxnOps } from './form/buildTxnOps';
import type { FormResult } from './form/formResult';
import { emptyForm, formOf, type SplitForm, type TxnForm } from './form/txnForm';
import { ledgerCsv } from './ledgerCsv';
import { moneyText, typedAmount } from './money/moneyText';
import { seedOps } from './overview/seedOps';
import { balanceGroups, netBars, summaryByCurrency, topCategories } from './overview/summaries';
import { listAccounts } from './records';

/**
 * Runs the same month through the real form builders for two currencies and two languages.
 * `keepBook` types the amounts, collects the resulting operations and derives the state from them,
 * and each test starts from a fresh book. The minor units are equal in all cases, so the sums are
 * written once and only the formatted texts differ.
 */
const MARCH = { from: '2026-03-01', to: '2026-03-31' };

/**
 * Each case types the same minor units: an opening balance of 50,000, a salary of 1,000,010, a
 * transfer of 200,000, a dinner of 100,000, a taxi of 30,020 of which Ani owes 12,010, a lunch of
 * 1,999 that is corrected to 2,999, and a mistake of 7.
 */
const CASES = [
  {
    currency: 'IDR',
    lang: 'en',
    keys: '50000 1,000,010 200000 0100000 30020 12010 1999 2999 7',
    cash: 'Rp 116,981',
    cells: '1000010 200000 100000 30020 2999 7',
  },
  {
    currency: 'IDR',
    lang: 'id',
    keys: '50.000 1.000.010 200000 100000 30020 12.010 1999 2999 7',
    cash: 'Rp 116.981',
    cells: '1000010 200000 100000 30020 2999 7',
  },
  {
    currency: 'USD',
    lang: 'en',
    keys: '500 10,000.1 2,000 1000.00 300.2 120.10 19.99 29.99 .07',
    cash: 'US$ 1,169.81',
    cells: '10000.10 2000.00 1000.00 300.20 29.99 0.07',
  },
  {
    currency: 'USD',
    lang: 'id',
    keys: '500 10.000,1 2.000 1000,00 300,2 120,10 19,99 29,99 0,07',
    cash: 'US$ 1.169,81',
    cells: '10000.10 2000.00 1000.00 300.20 29.99 0.07',
  },
] as const;

/**
 * The export test takes these apart by position, so both lists must keep the same order. `Bank`
 * isn't among them because it reads the same in both languages.
 */
const WORDS = {
  en: ['Income', 'Expense', 'transfer out', 'transfer in', 'Cash', 'Food', 'yes', 'no'],
  id: [
    'Pemasukan',
    'Pengeluaran',
    'transfer keluar',
    'transfer masuk',
    'Kas',
    'Makanan',
    'ya',
    'tidak',
  ],
};

/**
 * The locale is set before the seed operations are built, because the names of the seeded accounts
 * and categories depend on it.
 */
function keepBook(currency: string, lang: LocaleCode, keys: string) {
  setLocale(lang);
  const ops: BuiltOp[] = seedOps(currency);
  // Works out the state from all operations so far. A state taken earlier doesn't see later ones,
  // so callers ask again after each save.
  const state = () => stateOf('ledger', ops);
  // Relies on the order of the seed: cash first, bank second and the food category sixth.
  const [cash, bank, food] = [0, 1, 5].map((index) => ops[index]!.id);
  // The nine texts of `keys` are taken by position, in the order in which the comment on the cases
  // tells the month.
  const [opening, salary, moved, dinner, taxi, myFare, lunch, corrected, mistake] = keys
    .split(' ')
    .map((text) => typedAmount(text, currency, lang));
  // A rejected form throws with its errors, so the test stops at the faulty entry. There must be
  // at least one operation, as its id is used to look up the transaction. For the account edit
  // that finds nothing, and the result isn't used.
  function save(result: FormResult) {
    if (!result.ok) throw new Error(JSON.stringify(result.errors));
    ops.push(...result.ops);
    return state().txns.get(result.ops[0]!.id)!;
  }
  // Anything not given comes from the empty form: the cash account, and an expense unless a
  // direction is set.
  const record = (date: string, description: string, values: Partial<TxnForm>) =>
    save(buildTxnOps({ ...emptyForm(date, cash, 'ani'), description, ...values }, state(), 'ani'));
  const split = (values: Partial<SplitForm>) => ({
    ...emptyForm('', '', 'ani').split,
    on: true,
    ...values,
  });

  // The seeded cash account is edited instead of adding a new one, so its opening balance of
  // 50,000 counts towards the cash total.
  const account = listAccounts(state())[0];
  save(buildAccountOps({ ...accountFormOf(state(), lang, account), opening: opening! }, account));
  record('2026-03-01', 'Pay', { direction: 'in', amount: salary, accountId: bank });
  record('2026-03-02', 'ATM', {
    direction: 'transfer',
    amount: moved,
    accountId: bank,
    toAccountId: cash,
  });
  // No payer is given, so Ani has paid and the two others owe her their shares.
  const shared = record('2026-03-05', 'Dinner', {
    amount: dinner,
    categoryId: food,
    split: split({ people: ['budi', 'citra'] }),
  });
  // Budi is the payer here and Ani owes 12,010, yet the full 30,020 still leaves the cash account.
  record('2026-03-09', 'Taxi, airport', {
    amount: taxi,
    split: split({ mode: 'custom', payer: 'budi', people: ['ani'], custom: { ani: myFare! } }),
  });
  // The description and the second line of the note begin with characters that a spreadsheet would
  // read as a formula. The export test checks how they are written.
  const first = record('2026-03-31', '=SUM(A1)', {
    amount: lunch,
    categoryId: food,
    note: 'tip\n+5',
  });
  // Passing `first` makes this an edit of the stored lunch, so 2,999 replaces 1,999 instead of
  // adding to it.
  save(buildTxnOps({ ...formOf(first, 'ani', lang), amount: corrected! }, state(), 'ani', first));
  const wrong = record('2026-03-31', 'Oops', { amount: mistake });
  // A voided transaction stays in the book and in the export, but counts in no sum.
  save(buildVoidOps(state(), wrong, 'Twice'));
  return { state, save, shared };
}

// The locale is shared by the whole module, so a case in Indonesian would otherwise leak into what
// runs next.
afterEach(() => void setLocale('en'));

describe.each(CASES)(
  'a month in $currency, typed in $lang',
  ({ currency, lang, keys, ...expected }) => {
    test('balances and totals', () => {
      const state = keepBook(currency, lang, keys).state();
      const [group] = balanceGroups(state);
      // Cash: 50,000 + 200,000 - 100,000 - 30,020 - 2,999. Bank: 1,000,010 - 200,000.
      expect(group!.accounts.map(({ balance }) => balance)).toEqual([116_981, 800_010]);
      // 116,981 + 800,010. The transfer only moves money between the two and leaves the total
      // alone.
      expect(group!.total).toBe(916_991);
      expect(moneyText(group!.accounts[0]!.balance, currency, lang)).toBe(expected.cash);
      // The expense is 100,000 + 30,020 + 2,999. The four entries are the salary, the dinner, the
      // taxi and the lunch; neither the transfer nor the voided entry counts.
      expect(summaryByCurrency(state, MARCH)).toEqual([
        { currency, income: 1_000_010, expense: 133_019, net: 866_991, count: 4 },
      ]);
      // Food is 100,000 + 2,999, which is 77.4 percent of 133,019. The taxi has no category and
      // appears under the name passed as the last argument.
      expect(topCategories(state, MARCH, currency, 'expense', 'none')).toMatchObject([
        { amount: 102_999, percent: 77 },
        { amount: 30_020, percent: 23, name: 'none' },
      ]);
      // Days that come to zero are filtered out, so the transfer on 2 March must not show up here.
      expect(netBars(state, MARCH, currency).filter(({ net }) => net !== 0)).toEqual([
        { key: '2026-03-01', net: 1_000_010 },
        { key: '2026-03-05', net: -100_000 },
        { key: '2026-03-09', net: -30_020 },
        { key: '2026-03-31', net: -2999 },
      ]);
    });

    test('debts, and settling them', () => {
      const { state, save, shared } = keepBook(currency, lang, keys);
      // The payer's unlisted 33,334 makes it 100,000.
      expect(shared.splitWith).toEqual([
        { userId: 'budi', share: 33_333 },
        { userId: 'citra', share: 33_333 },
      ]);
      // Ani is owed 2 × 33,333 for the dinner and owes 12,010 for the taxi, which leaves 54,656.
      // Budi's 33,333 shrinks by the same 12,010. The three positions add up to zero.
      expect(positions(state())[0]!.rows).toEqual([
        { userId: 'ani', net: 54_656 },
        { userId: 'budi', net: -21_323 },
        { userId: 'citra', net: -33_333 },
      ]);
      // The debts are listed once, before the first is settled, but the ledger is built anew in
      // each round, so that each settlement sees the ones before it.
      for (const debt of debtLines(state(), 'ani', true)) {
        const ledger = {
          state: state(),
          meId: 'ani',
          today: '2026-04-01',
          lang,
          storedNameOf: String,
        };
        save(buildSettleOps(settleFormOf(debt, ledger), debtToSettle(debt, state()), ledger));
      }
      expect(debtLines(state(), 'ani', false)).toEqual([]);
      // Budi's 21,323 and Citra's 33,333 have come in.
      expect(balanceGroups(state())[0]!.total).toBe(916_991 + 54_656);
      // The money that was paid back doesn't raise the income of March.
      expect(summaryByCurrency(state(), MARCH)[0]!.income).toBe(1_000_010);
    });

    test('the export', () => {
      const csv = ledgerCsv(keepBook(currency, lang, keys).state(), MARCH);
      const [income, expense, out, into, cash, food, yes, no] = WORDS[lang];
      const [salary, moved, dinner, taxi, lunch, mistake] = expected.cells.split(' ');
      // Rows end in CRLF, so the plain line feed inside the quoted note doesn't split its row.
      const [header, ...rows] = csv.split('\r\n');
      // The text begins with a byte order mark, followed by a header in the language of the book.
      expect(header).toMatch(lang === 'en' ? /^\ufeffdate,Description,/ : /^\ufefftanggal,/);
      // The transfer fills two rows, one for each account. Amounts have no grouping and use a
      // decimal point in both languages. A comma or line break puts the cell in quotes, and an
      // apostrophe goes before `=` and before the `+` on the note's second line. The empty string
      // at the end comes from the final CRLF.
      expect(rows).toEqual([
        `2026-03-01,Pay,${income},${salary},${currency},Bank,,,,${no}`,
        `2026-03-02,ATM,${out},${moved},${currency},Bank,,,,${no}`,
        `2026-03-02,ATM,${into},${moved},${currency},${cash},,,,${no}`,
        `2026-03-05,Dinner,${expense},${dinner},${currency},${cash},${food},,,${no}`,
        `2026-03-09,"Taxi, airport",${expense},${taxi},${currency},${cash},,,,${no}`,
        `2026-03-31,'=SUM(A1),${expense},${lunch},${currency},${cash},${food},,"tip\n'+5",${no}`,
        `2026-03-31,Oops,${expense},${mistake},${currency},${cash},,,,${yes}`,
        '',
      ]);
    });
  },
);
