/** The largest categories of expense or income in the period, as bars. */
import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { YmdRange } from '#/spaces/core/values/dates';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Figure, FigureRow, Spoken } from '#/spaces/ledger/money/figures';
import { moneyText } from '#/spaces/ledger/money/moneyText';
import { Segmented } from '#/ui/choices/Segmented';
import { AppText } from '#/ui/controls/AppText';
import { Heading, Label, Muted } from '#/ui/controls/texts';
import { ProgressBar } from '#/ui/feedback/ProgressBar';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { type CurrencySummary, type Flow, type TopCategory, topCategories } from './summaries';

/**
 * Sets the order of the segments. Each value is also the end of a text key, so a flow added here
 * needs a text under that key.
 */
const FLOWS: Flow[] = ['expense', 'income'];
/** Keeps the bar of a tiny category visible. */
const MIN_FRACTION = 0.02;
/** Fits "100%" at the largest text size, and makes all bars equally long. */
const PERCENT_WIDTH = 48;

/**
 * One choice of flow applies to all currencies. It is held here rather than by the parent, so it
 * survives a change of period for as long as this component stays mounted.
 */
export function TopCategories({ range, summary }: { range: YmdRange; summary: CurrencySummary[] }) {
  const t = useT();
  const { state } = useLedger();
  const [flow, setFlow] = useState<Flow>('expense');
  // Resolved outside the memo and listed among its dependencies, so a change of language also
  // renews the rows that use this name.
  const none = t('mob.ledger.noCategory');
  // Keeps the currency order of the summary and drops currencies without rows for the chosen flow.
  // A book with expenses only therefore ends up with no cards under income, and the note is shown
  // instead.
  const cards = useMemo(
    () =>
      summary
        .map(({ currency }) => ({
          currency,
          rows: topCategories(state, range, currency, flow, none),
        }))
        .filter(({ rows }) => rows.length > 0),
    [state, range, summary, flow, none],
  );
  // Whether a card names its currency depends on the summary, not on the cards left. With two
  // currencies of which only one has income, the single card is still labelled.
  return (
    <>
      <Heading>{t('mob.ledger.topCategories')}</Heading>
      <Segmented
        label={t('mob.ledger.topCategories')}
        options={FLOWS.map((value) => ({ value, label: t(`mob.ledger.${value}`) }))}
        value={flow}
        onChange={setFlow}
      />
      {cards.length === 0 && <Muted>{t('mob.ledger.noneInPeriod')}</Muted>}
      {cards.map(({ currency, rows }) => (
        <Card key={currency}>
          {summary.length > 1 && <Label>{currency}</Label>}
          {rows.map((row) => (
            <CategoryBar key={row.categoryId} row={row} currency={currency} flow={flow} />
          ))}
        </Card>
      ))}
    </>
  );
}

/**
 * The bar and the printed share have different bases. Amounts of 60, 30 and 10 give bars of 1, 0.5
 * and about 0.17, next to shares of 60%, 30% and 10%.
 */
function CategoryBar({ row, currency, flow }: { row: TopCategory; currency: string; flow: Flow }) {
  const { lang } = useLedger();
  const { name, fraction, percent } = row;
  const share = `${percent}%`;
  const amount = moneyText(row.amount, currency, lang);
  // The label already speaks the name, amount and share. The bar is hidden from screen readers, as
  // its value is relative to the largest category and would disagree with the share.
  return (
    <Spoken label={`${name}: ${amount}, ${share}`}>
      <FigureRow figure={<Figure>{amount}</Figure>}>
        <AppText size="input" numberOfLines={2}>
          {name}
        </AppText>
      </FigureRow>
      <Row>
        <View aria-hidden style={{ flex: 1 }}>
          <ProgressBar
            label={name}
            height={8}
            value={Math.max(MIN_FRACTION, fraction)}
            tone={flow === 'income' ? 'success' : 'danger'}
          />
        </View>
        <AppText size="small" tone="fg-3" cap="chrome" style={styles.share}>
          {share}
        </AppText>
      </Row>
    </Spoken>
  );
}

const styles = StyleSheet.create({
  share: { width: PERCENT_WIDTH, fontVariant: ['tabular-nums'], textAlign: 'right' },
});
