/** Who recorded, changed and voided a transaction, and what each change was. */
import { StyleSheet, View } from 'react-native';
import { formatDateTime } from '#/i18n/formats';
import { isolate } from '#/i18n/isolate';
import { keyIn, t } from '#/i18n/t';
import { Invalid, shares } from '#/spaces/core/ops/fieldRules';
import type { Transaction } from '#/spaces/core/types';
import { type LedgerContext, useLedger } from '#/spaces/ledger/ledgerContext';
import { inlineMoneyText } from '#/spaces/ledger/money/moneyText';
import { accountName, categoryName } from '#/spaces/ledger/records';
import { AppText } from '#/ui/controls/AppText';
import { Heading, Muted } from '#/ui/controls/texts';
import { dayText } from '#/ui/fields/calendar';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { auditTrail, type FieldChange } from './auditTrail';

/**
 * `at` is in milliseconds, as `Date` takes it. The transaction's details use this too, so times
 * read alike throughout the sheet.
 */
export const whenText = (at: number) => formatDateTime(new Date(at), { year: true });

/** A field without a label of its own goes by its name. */
function fieldLabel(field: string): string {
  const key = keyIn('mob.ledger.f', field);
  // A key that comes back unchanged is taken to have no text.
  return t(key) === key ? field : t(key);
}

/** Earlier values can come from another member's snapshot, so their types are not trusted. */
function valueText(field: string, value: unknown, currency: string, ledger: LedgerContext) {
  const { state, lang, nameOf } = ledger;
  const money = (amount: number) => inlineMoneyText(amount, currency, lang);
  // Empty values are caught before anything is converted, or null would be shown as the word
  // "null". A zero passes on and is shown as a value.
  if (value === undefined || value === null || value === '') return t('mob.ledger.none');
  // Values of an unexpected type are shown as JSON, which gives every case below a string to work
  // with.
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  switch (field) {
    case 'amount':
      // Only a real number can be formatted as money. Anything else is shown as it was stored.
      return typeof value === 'number' ? money(value) : text;
    case 'date':
      return dayText(text, lang);
    case 'accountId':
      return accountName(state, text);
    case 'categoryId':
      // Unlike an account, a category can come back without a name, which then reads the same as
      // having none.
      return categoryName(state, text) ?? t('mob.ledger.none');
    case 'direction':
      return t(value === 'in' ? 'mob.ledger.income' : 'mob.ledger.expense');
    case 'paidBy':
    case 'payTo':
      return nameOf(text);
    case 'splitWith': {
      const list = shares(value);
      // `shares` reports a malformed list by returning an `Invalid`, so this check has to come
      // before the list is mapped. Such a list is shown as raw JSON.
      if (list instanceof Invalid) return text;
      return list
        .map(({ userId, share }) => `${isolate(nameOf(userId))} ${money(share)}`)
        .join(', ');
    }
    default:
      return text;
  }
}

/**
 * `auditTrail` returns the entries in the order of `txn.history` and works out the value after
 * each change, which the history itself doesn't hold.
 */
export function History({ txn }: { txn: Transaction }) {
  const { c } = useTheme();
  const ledger = useLedger();
  // Both sides go through the same formatting, so an amount changed from 20 to 30 reads as the
  // label followed by 20 → 30, each as money in the transaction's currency.
  const changeText = ({ field, before, after }: FieldChange) => {
    const shown = (value: unknown) => isolate(valueText(field, value, txn.currency, ledger));
    return `${fieldLabel(field)}: ${shown(before)} → ${shown(after)}`;
  };
  return (
    <>
      <Heading size="small">{t('mob.ledger.history')}</Heading>
      {auditTrail(txn).map(({ seq, kind, by, at, changes, reason }) => (
        <View key={seq} style={[styles.entry, { borderColor: c.divider }]}>
          <AppText size="small" cap="none">
            {t(`mob.ledger.h.${kind}`, { name: ledger.nameOf(by), when: whenText(at) })}
          </AppText>
          {changes.map((change) => (
            <Muted key={change.field}>{changeText(change)}</Muted>
          ))}
          {!!reason && <Muted>{t('mob.ledger.voidedReason', { reason })}</Muted>}
        </View>
      ))}
    </>
  );
}

const styles = StyleSheet.create({
  entry: { gap: space.xxs, paddingLeft: space.md, borderLeftWidth: 2 },
});
