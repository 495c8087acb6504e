/** A transaction while it is being typed, and the shares of a split bill. */
import type { UserId } from '#/base/ids';
import type { LocaleCode } from '#/i18n/locale';
import { equalSplit } from '#/spaces/core/ledger/debts';
import { ledgerWebhookAuthor } from '#/spaces/core/ledger/webhookAuthor';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Direction, Share, Transaction } from '#/spaces/core/types';
import { amountText, readAmount } from '#/spaces/ledger/money/moneyText';

export interface SplitForm {
  on: boolean;
  mode: 'equal' | 'custom';
  payer: string;
  /** The payer takes part whether listed or not. */
  people: string[];
  /** The typed share of each user id. */
  custom: Record<string, string>;
}

/** An id is empty while nothing is chosen. */
export interface TxnForm {
  direction: Direction | 'transfer';
  amount: string;
  /** What arrives in a transfer between two currencies. */
  amountTo: string;
  date: string;
  description: string;
  accountId: string;
  toAccountId: string;
  categoryId: string;
  counterparty: string;
  note: string;
  split: SplitForm;
}

export const emptyForm = (date: string, accountId = '', payer = ''): TxnForm => ({
  direction: 'out',
  amount: '',
  amountTo: '',
  date,
  description: '',
  accountId,
  toAccountId: '',
  categoryId: '',
  counterparty: '',
  note: '',
  split: { on: false, mode: 'equal', payer, people: [], custom: {} },
});

/**
 * The people of an equal split; undefined for any other one. The first people got the odd units, so
 * the stored shares can depend on where the payer stood.
 */
function equalPeople(amount: number, shares: readonly Share[], payer: string) {
  const sharers = shares.map(({ userId }) => userId);
  return [...sharers, payer]
    .map((_, place) => [...sharers.slice(0, place), payer, ...sharers.slice(place)])
    .find((people) => JSON.stringify(equalSplit(amount, people, payer)) === JSON.stringify(shares));
}

/** Lists each field by itself, because an edit removes from the transaction what the form lacks. */
export function formOf(txn: Transaction, meId: UserId, lang: LocaleCode): TxnForm {
  const { direction, description, categoryId = '', counterparty = '', note = '' } = txn;
  const text = (amount: number) => amountText(amount, txn.currency, lang);
  const shares = txn.splitWith ?? [];
  // Nobody can owe a webhook money, so an expense that it recorded starts with the user as payer.
  const isFromWebhook = txn.createdBy === ledgerWebhookAuthor && shares.length === 0;
  const payer = txn.paidBy || (!isFromWebhook && txn.createdBy) || meId;
  const equal = shares.length > 0 ? equalPeople(txn.amount, shares, payer) : undefined;
  return {
    date: txn.date,
    accountId: txn.accountId,
    direction,
    description,
    // Only a new transaction can become a transfer.
    toAccountId: '',
    amountTo: '',
    categoryId,
    counterparty,
    note,
    amount: text(txn.amount),
    split: {
      on: shares.length > 0,
      // In custom mode the others would go on owing the same after the amount is corrected.
      mode: equal ? 'equal' : 'custom',
      payer,
      people: equal ?? [...new Set([payer, ...shares.map(({ userId }) => userId)])],
      custom: Object.fromEntries(shares.map(({ userId, share }) => [userId, text(share)])),
    },
  };
}

/** The former payer takes part from now on, and the new one is no longer among those who owe. */
export function withPayer(split: SplitForm, payer: string): SplitForm {
  if (payer === split.payer) return split;
  const people = [...new Set([...split.people, split.payer])].filter((id) => id !== payer);
  return { ...split, payer, people };
}

export const sharersOf = ({ people, payer }: SplitForm) => people.filter((id) => id !== payer);

/** Other members choose these ids, so one may be named like a property of every object. */
export const shareText = ({ custom }: SplitForm, userId: UserId) =>
  Object.hasOwn(custom, userId) ? custom[userId]! : '';

export const sumOfShares = (shares: readonly Share[]) =>
  shares.reduce((sum, { share }) => sum + share, 0);

/** Empty when a share can't be read. */
function customShares(split: SplitForm, currency: string): Share[] {
  const shares = sharersOf(split).map((userId) => ({
    userId,
    share: readAmount(shareText(split, userId) || '0', currency) ?? -1,
  }));
  return shares.some(({ share }) => share < 0) ? [] : shares.filter(({ share }) => share > 0);
}

export type SplitResult = { shares: Share[] } | { error: 'bad_split' | 'split_over' };

/** What each of the others owes the payer, who carries the rest. */
export function splitShares(amount: number, currency: string, split: SplitForm): SplitResult {
  const shares =
    split.mode === 'equal'
      ? equalSplit(amount, split.people, split.payer)
      : customShares(split, currency);
  if (shares.length === 0 || sharersOf(split).length > LIMITS.split) return { error: 'bad_split' };
  return sumOfShares(shares) > amount ? { error: 'split_over' } : { shares };
}
