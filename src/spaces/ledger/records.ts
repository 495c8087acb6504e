/** Lookups in a cash book's accounts and categories that several tabs share. */
import { t } from '#/i18n/t';
import type { LedgerAccount, LedgerState } from '#/spaces/core/types';
import type { AccountKind } from '#/spaces/core/values/kinds';
import { byId, compareText, recordsWhere } from '#/spaces/core/values/order';
import type { IconName } from '#/ui/controls/Icon';

export const KIND_ICONS: Record<AccountKind, IconName> = {
  cash: 'banknote',
  bank: 'bank',
  ewallet: 'mobile',
  receivable: 'handCoins',
  payable: 'handshake',
  asset: 'package',
  other: 'shapes',
};

export const isBlank = ({ accounts, categories, txns }: LedgerState) =>
  accounts.size + categories.size + txns.size === 0;

/** Oldest first, archived ones included. Those of the same moment keep the order of the log. */
export const listAccounts = ({ accounts }: LedgerState) =>
  [...accounts.values()].sort((a, b) => a.createdAt - b.createdAt);

export const activeAccounts = (state: LedgerState, currency?: string) =>
  listAccounts(state).filter((one) => !one.archived && (!currency || one.currency === currency));

export const listCategories = ({ categories }: LedgerState) =>
  [...categories.values()].sort((a, b) => compareText(a.name, b.name) || byId(a, b));

export const defaultCurrency = (state: LedgerState) => listAccounts(state)[0]?.currency ?? 'IDR';

/** Voided transactions count too, because they stay in the book. */
export const accountHasTxns = ({ txns }: LedgerState, id: string) =>
  recordsWhere(txns, ({ accountId }) => accountId === id).length > 0;

export const accountName = ({ accounts }: LedgerState, id: string) =>
  accounts.get(id)?.name ?? t('mob.ledger.unknownAccount');

/** Undefined without a category, and for a deleted one. */
export const categoryName = ({ categories }: LedgerState, id = '') => categories.get(id)?.name;

export const kindText = ({ kind }: Pick<LedgerAccount, 'kind'>) => t(`mob.ledger.kind.${kind}`);

/** The fields of `next` that differ from `old`; undefined when none does. */
export function changedFields<F extends object>(old: F, next: F): Partial<F> | undefined {
  const changed = Object.entries(next).filter(([name, value]) => value !== old[name as keyof F]);
  return changed.length > 0 ? (Object.fromEntries(changed) as Partial<F>) : undefined;
}
