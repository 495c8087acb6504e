/** A period's transactions as a file for spreadsheets, voided ones included. */
import { storedText } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { isTransfer, isVoided, listTransactions } from '#/spaces/core/ledger/transactionQueries';
import type { LedgerState, Transaction } from '#/spaces/core/types';
import { csvCell } from '#/spaces/core/values/csvCell';
import type { YmdRange } from '#/spaces/core/values/dates';
import { plainDecimal } from './money/moneyText';
import { categoryName } from './records';

/** Without it, spreadsheets don't read the file as UTF-8. */
const BYTE_ORDER_MARK = '\ufeff';

/**
 * Transfers are tested first, so that money moved between accounts isn't labelled as income or
 * expense. Any direction other than "in" counts as outgoing.
 */
function directionText(txn: Transaction): string {
  const isIn = txn.direction === 'in';
  if (isTransfer(txn))
    return storedText(isIn ? 'mob.ledger.csv.transferIn' : 'mob.ledger.csv.transferOut');
  return storedText(isIn ? 'mob.ledger.income' : 'mob.ledger.expense');
}

/**
 * Header and cell stand side by side in one table, so the two can't drift apart. The order here is
 * the order in the file. A cell may be undefined, as when the account isn't found, and then stays
 * empty while its comma keeps the later columns in place.
 */
const COLUMNS: [
  header: TextKey,
  cell: (txn: Transaction, state: LedgerState) => string | undefined,
][] = [
  ['mob.ledger.csv.date', (txn) => txn.date],
  ['mob.ledger.description', (txn) => txn.description],
  ['mob.ledger.csv.direction', directionText],
  ['mob.ledger.amount', (txn) => plainDecimal(txn.amount, txn.currency)],
  ['mob.ledger.currency', (txn) => txn.currency],
  ['mob.ledger.account', (txn, state) => state.accounts.get(txn.accountId)?.name],
  ['mob.ledger.category', (txn, state) => categoryName(state, txn.categoryId)],
  ['mob.ledger.counterparty', (txn) => txn.counterparty],
  ['mob.ledger.note', (txn) => txn.note],
  [
    'mob.ledger.csv.voided',
    (txn) => storedText(isVoided(txn) ? 'mob.ledger.csv.yes' : 'mob.ledger.csv.no'),
  ],
];

/** Amounts are never negative, so the guard against formulas leaves them as numbers. */
const line = (cells: (string | undefined)[]) =>
  `${cells.map((cell) => (cell ? csvCell(cell) : '')).join(',')}\r\n`;

/**
 * Every line brings its own line end, so the parts are joined without a separator. A period
 * without transactions gives the header alone. The byte order mark has to stay the very first
 * character.
 */
export function ledgerCsv(state: LedgerState, range: YmdRange): string {
  const header = line(COLUMNS.map(([key]) => storedText(key)));
  const rows = listTransactions(state, range, { voided: true }, false).map((txn) =>
    line(COLUMNS.map(([, cell]) => cell(txn, state))),
  );
  return BYTE_ORDER_MARK + header + rows.join('');
}

/**
 * Both ends of the range are in the name, which tells exports of different periods apart.
 */
export const csvName = ({ from, to }: YmdRange) => `ledger-${from}_${to}.csv`;
