/** The rows of the list of transactions: a day's heading, and one transaction. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { t } from '#/i18n/t';
import { isTransfer, isVoided, signedAmount } from '#/spaces/core/ledger/transactionQueries';
import type { LedgerState, Transaction } from '#/spaces/core/types';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Figure, FigureRow, signTone } from '#/spaces/ledger/money/figures';
import { moneyText, signedMoneyText } from '#/spaces/ledger/money/moneyText';
import { accountName, categoryName } from '#/spaces/ledger/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Label, Muted } from '#/ui/controls/texts';
import { dayText } from '#/ui/fields/calendar';
import { rowStyles } from '#/ui/frame/listLayout';
import { useTheme } from '#/ui/theme/theme';
import { alpha, GUTTER, radius, space } from '#/ui/theme/tokens';
import type { DayGroup, TransferSides } from './txnGroups';

/**
 * The memo compares `day` by identity, and `groupByDay` makes new groups each time it runs, so a
 * heading renders again when the list is regrouped.
 */
export const DayHeading = memo(function DayHeading({ day }: { day: DayGroup }) {
  const { lang } = useLedger();
  // Currencies are not added together: each one in the map gets its own figure. A day of nothing
  // but transfers and voided transactions has an empty map and shows just the date, while a day of
  // 500 in and 500 out shows a zero.
  const nets = Array.from(day.net, ([currency, net]) => (
    <Figure key={currency} size="small" weight="500" tone="fg-2">
      {signedMoneyText(net, currency, lang)}
    </Figure>
  ));
  // `accessible` makes the heading one element for a screen reader, so the date and its figures
  // are read together.
  return (
    <View accessible role="heading" aria-level={2} style={styles.day}>
      <FigureRow figure={<View style={styles.nets}>{nets}</View>}>
        <Label weight="600">{dayText(day.date, lang, { weekday: true, year: true })}</Label>
      </FigureRow>
    </View>
  );
});

/**
 * The second line of a row. Each part is isolated by itself and joined afterwards, so the
 * separators stay outside the isolated texts.
 */
function subtitleOf(state: LedgerState, txn: Transaction, sides?: TransferSides): string {
  const account = ({ accountId }: Transaction) => accountName(state, accountId);
  // With both sides known, either row of the transfer reads the same, from the paying account to
  // the receiving one. Category, counterparty and split are left out here.
  if (sides) return [sides.from, sides.to].map(account).map(isolate).join(' → ');
  const split = txn.splitWith && t('mob.ledger.split');
  // Worked out for every transaction that gets this far, but shown just for a transfer whose other
  // side wasn't found. Without that label such a row would look like plain income or spending.
  const side = txn.direction === 'in' ? 'mob.ledger.csv.transferIn' : 'mob.ledger.csv.transferOut';
  const loneSide = isTransfer(txn) && t(side);
  // Missing parts drop out before the join, so no separator is left dangling: an account and a
  // counterparty without a category give two parts and one dot.
  return [account(txn), loneSide, categoryName(state, txn.categoryId), txn.counterparty, split]
    .flatMap((text) => (text ? isolate(text) : []))
    .join(' · ');
}

interface TxnRowProps {
  txn: Transaction;
  sidesOf(txn: Transaction): TransferSides | undefined;
  onOpen(txn: Transaction): void;
}

export const TxnRow = memo(function TxnRow({ txn, sidesOf, onOpen }: TxnRowProps) {
  const { c } = useTheme();
  const { state, lang, unconfirmed } = useLedger();
  // Undefined for anything but a transfer with both sides in the book. The amount, the tone and
  // the icon below all depend on it.
  const sides = sidesOf(txn);
  const subtitle = subtitleOf(state, txn, sides);
  // A complete transfer shows what left the first account, without a sign and in that account's
  // currency, on both of its rows. Everything else, a lone side included, shows its own signed
  // amount.
  const amount = sides
    ? moneyText(sides.from.amount, sides.from.currency, lang)
    : signedMoneyText(signedAmount(txn), txn.currency, lang);
  // Either the translated word or false, so it serves both as the condition for the styling and as
  // the text to show. `waiting` works the same way.
  const voided = isVoided(txn) && t('mob.ledger.voided');
  const waiting = unconfirmed.has(txn.id) && t('mob.ledger.waitingShort');
  // The order matters: voided comes first, so a voided transfer is muted too. An intact transfer
  // is neutral because it neither earns nor spends, and the rest is coloured by sign.
  const tone = voided ? 'fg-3' : sides ? 'fg' : signTone(signedAmount(txn));
  const icon = sides ? 'transfer' : txn.direction === 'in' ? 'arrowDownLeft' : 'arrowUpRight';
  const struck = !!voided && styles.struck;
  const figure = (
    <>
      {!!waiting && <Icon name="clock" size={14} color={c['fg-3']} />}
      <Figure tone={tone} style={struck}>
        {amount}
      </Figure>
    </>
  );
  // The label spells out what the row otherwise tells by a clock or a struck-out line. The filter
  // removes the false and empty parts, so a plain confirmed transaction reads as description,
  // subtitle and amount.
  return (
    <Tap
      role="button"
      aria-label={[txn.description, subtitle, amount, voided, waiting].filter(Boolean).join(', ')}
      onPress={() => onOpen(txn)}
      style={[rowStyles.row, styles.row]}
    >
      <View style={[styles.badge, { backgroundColor: alpha(c[tone], 0.12) }]}>
        <Icon name={icon} size={18} stroke={2} color={c[tone]} />
      </View>
      <View style={rowStyles.texts}>
        <FigureRow figure={figure}>
          <AppText
            size="input"
            weight="600"
            tone={voided ? 'fg-3' : 'fg'}
            numberOfLines={1}
            style={struck}
          >
            {txn.description}
          </AppText>
        </FigureRow>
        <Muted cap="ui" numberOfLines={1}>
          {voided ? `${voided} · ${subtitle}` : subtitle}
        </Muted>
      </View>
    </Tap>
  );
});

const styles = StyleSheet.create({
  day: { paddingHorizontal: GUTTER, paddingTop: space.lg, paddingBottom: space.xs },
  nets: { flexShrink: 1 },
  row: { paddingVertical: space.sm },
  badge: {
    width: 36,
    height: 36,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  struck: { textDecorationLine: 'line-through' },
});
