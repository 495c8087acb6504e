/** The accounts and categories that a new cash book starts with, named in the app's language. */
import { keyIn, storedText } from '#/i18n/t';
import { type BuiltOp, createAccount, createCategory } from '#/spaces/core/ops/builders';
import type { CategoryKind } from '#/spaces/core/values/kinds';

/**
 * Each entry serves both as the account's kind and as the key of its name.
 */
const ACCOUNTS = ['cash', 'bank'] as const;
const CATEGORIES: [CategoryKind, string[]][] = [
  ['income', ['salary', 'sales', 'otherIncome']],
  ['expense', ['food', 'transport', 'shopping', 'bills', 'otherExpense']],
  ['capital', ['capital']],
  ['asset', ['asset']],
];

/**
 * Runs when seedOps is called, not when the module loads, so the language of that moment applies.
 */
const nameOf = (key: string) => storedText(keyIn('mob.ledger.seed', key));

/**
 * Gives two accounts, then ten categories in the order of the table. Only the accounts carry a
 * currency.
 */
export const seedOps = (currency: string): BuiltOp[] => [
  ...ACCOUNTS.map((kind) => createAccount({ name: nameOf(kind), kind, currency })),
  ...CATEGORIES.flatMap(([kind, keys]) =>
    keys.map((key) => createCategory({ name: nameOf(key), kind })),
  ),
];
