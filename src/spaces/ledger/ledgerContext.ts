/** What every tab and sheet of a cash book reads, and its one way to change the book. */
import { createContext, useContext } from 'react';
import type { UserId } from '#/base/ids';
import type { LocaleCode } from '#/i18n/locale';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import type { LedgerState } from '#/spaces/core/types';

export interface LedgerContext {
  /** Includes this device's operations that the server hasn't confirmed yet. */
  state: LedgerState;
  canWrite: boolean;
  meId: UserId;
  lang: LocaleCode;
  today: string;
  /** Ids of the transactions that differ from the server's version. */
  unconfirmed: ReadonlySet<string>;
  /** For display: the signed-in user is "You". */
  nameOf(userId: UserId): string;
  /** For text that other members will read. */
  storedNameOf(userId: UserId): string;
  /** The members other than the signed-in user. */
  others: readonly { id: string; name: string }[];
  /** Queues the operations in order. A refusal is reported in a toast. */
  submit(ops: readonly BuiltOp[]): void;
}

export const LedgerProvider = createContext<LedgerContext | undefined>(undefined);

export function useLedger(): LedgerContext {
  const ledger = useContext(LedgerProvider);
  if (!ledger) throw new Error('useLedger was called outside a cash book');
  return ledger;
}
