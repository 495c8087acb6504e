/** One transaction in full, with its history and the ways to correct it. */
import { StyleSheet } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { isVoided, signedAmount } from '#/spaces/core/ledger/transactionQueries';
import type { Transaction } from '#/spaces/core/types';
import { type LedgerContext, useLedger } from '#/spaces/ledger/ledgerContext';
import { Spoken } from '#/spaces/ledger/money/figures';
import { inlineMoneyText, moneyText, signedMoneyText } from '#/spaces/ledger/money/moneyText';
import { accountName, categoryName } from '#/spaces/ledger/records';
import {
  isHalfTransfer,
  type TransferSides,
  transferSides,
} from '#/spaces/ledger/transactions/txnGroups';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Detail, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { dayText } from '#/ui/fields/calendar';
import { Sheet } from '#/ui/overlays/Sheet';
import { History, whenText } from './History';

interface TxnDetailProps {
  txn: Transaction;
  onEdit(): void;
  onVoid(): void;
  onClose(): void;
}

export function TxnDetail({ txn, onEdit, onVoid, onClose }: TxnDetailProps) {
  const ledger = useLedger();
  // Undefined for a transaction that isn't part of a complete transfer. Almost everything below
  // depends on it: the buttons, the hint, the amount and the rows.
  const sides = transferSides(ledger.state, txn);
  const isLive = !isVoided(txn);
  const hint = sides ? 'mob.ledger.transferHint' : 'mob.ledger.voidNever';
  // A voided transaction or a read-only ledger gets no buttons. A transfer can't be edited here,
  // only voided, and `buildVoidOps` then voids both of its sides.
  const actions = isLive && ledger.canWrite && (
    <ButtonRow>
      {!sides && <Button label={t('mob.ledger.edit')} onPress={onEdit} />}
      <Button variant="danger-ghost" label={t('mob.ledger.voidDo')} onPress={onVoid} />
    </ButtonRow>
  );
  // The closing hint is for live transactions only. Where the user can't write, it says so instead
  // of explaining corrections.
  return (
    <Sheet
      title={t('mob.ledger.txnDetail')}
      onClose={onClose}
      footer={actions}
      bodyProps={{ tabIndex: 0 }}
    >
      <VoidedNotice txn={txn} />
      {isHalfTransfer(txn, sides) && (
        <Notice tone="warn" icon="alert">
          {t('mob.ledger.halfTransfer')}
        </Notice>
      )}
      {ledger.unconfirmed.has(txn.id) && <Muted>{t('mob.ledger.waiting')}</Muted>}
      <Amount txn={txn} sides={sides} />
      {factsOf(txn, sides, ledger).map(
        ([key, value]) =>
          !!value && (
            <Spoken key={key} label={`${t(key)}: ${value}`}>
              <Detail label={t(key)} value={value} />
            </Spoken>
          ),
      )}
      <History txn={txn} />
      {isLive && <Muted>{t(ledger.canWrite ? hint : 'mob.space.readOnlyShort')}</Muted>}
    </Sheet>
  );
}

/**
 * `voidedBy` falls back to an empty string because it is optional on the transaction, while
 * `nameOf` is given a string.
 */
function VoidedNotice({
  txn: { voidedAt, voidedBy = '', voidReason: reason },
}: {
  txn: Transaction;
}) {
  const { nameOf } = useLedger();
  // The time of voiding decides whether there is a notice. This return has to stay below the hook,
  // which must run on every render.
  if (voidedAt === undefined) return null;
  const lines = [t('mob.ledger.voidedBy', { name: nameOf(voidedBy), when: whenText(voidedAt) })];
  // The reason gets a line of its own, and none at all when it is missing.
  if (reason) lines.push(t('mob.ledger.voidedReason', { reason }));
  return (
    <Notice tone="danger" title={t('mob.ledger.voided')}>
      {lines.join('\n')}
    </Notice>
  );
}

function Amount({ txn, sides }: { txn: Transaction; sides?: TransferSides }) {
  const { lang } = useLedger();
  // A transfer shows what left the source account, whichever of its two sides was opened. The
  // amount that arrived is in the rows below.
  const { amount, currency } = sides?.from ?? txn;
  // Only used without `sides`, since one side's direction says nothing about the transfer as a
  // whole.
  const flow = txn.direction === 'in' ? 'mob.ledger.income' : 'mob.ledger.expense';
  const label = t(sides ? 'mob.ledger.transfer' : flow);
  const text = moneyText(amount, currency, lang);
  return (
    <Spoken label={`${label}: ${text}`}>
      <Muted>{label}</Muted>
      <AppText size="display" weight="700" cap="chrome" style={isVoided(txn) && styles.struck}>
        {text}
      </AppText>
    </Spoken>
  );
}

/** The key of each row's label, and its value. A row without a value is not shown. */
function factsOf(
  txn: Transaction,
  sides: TransferSides | undefined,
  { state, lang, nameOf }: LedgerContext,
): [TextKey, string | undefined][] {
  // A transaction without an explicit payer counts as paid by whoever recorded it. `repaid` in the
  // settle form follows the same rule, so the two have to change together.
  const payer = nameOf(txn.paidBy ?? txn.createdBy);
  // Each side is written in its own currency, so a transfer between currencies shows both the
  // amount sent and the amount received.
  const sideText = (side: Transaction) =>
    `${isolate(accountName(state, side.accountId))} (${signedMoneyText(signedAmount(side), side.currency, lang)})`;
  // Stays undefined without a split, which removes the whole row. An empty list would still give a
  // row that names just the payer.
  const shares = txn.splitWith?.map(
    ({ userId, share }) =>
      `${isolate(nameOf(userId))}: ${inlineMoneyText(share, txn.currency, lang)}`,
  );
  // A transfer replaces the account and the category with its two accounts, the source first.
  const places: [TextKey, string][] = sides
    ? [
        ['mob.ledger.fromAccount', sideText(sides.from)],
        ['mob.ledger.toAccount', sideText(sides.to)],
      ]
    : [
        ['mob.ledger.account', accountName(state, txn.accountId)],
        ['mob.ledger.category', categoryName(state, txn.categoryId) ?? t('mob.ledger.noCategory')],
      ];
  // The rows appear in this order. The caller uses each label's key as the React key, so no key
  // may occur twice. Optional fields can be passed as they are, because the caller skips undefined
  // and empty values. The split row puts the payer first and then one share per line.
  return [
    ['mob.ledger.description', txn.description],
    ['mob.ledger.date', dayText(txn.date, lang, { weekday: true, year: true })],
    ...places,
    ['mob.ledger.counterparty', txn.counterparty],
    ['mob.ledger.note', txn.note],
    [
      'mob.ledger.split',
      shares && [t('mob.ledger.paidByName', { name: payer }), ...shares].join('\n'),
    ],
    [
      'mob.ledger.settleUp',
      txn.payTo && t('mob.ledger.settleLine', { from: payer, to: nameOf(txn.payTo) }),
    ],
    [
      'mob.ledger.recordedBy',
      t('mob.ledger.byWhen', { name: nameOf(txn.createdBy), when: whenText(txn.createdAt) }),
    ],
  ];
}

const styles = StyleSheet.create({ struck: { textDecorationLine: 'line-through' } });
