/** The first tab: the period's totals, the balances, the largest categories and the net over time. */
import { useMemo } from 'react';
import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { AccountRow } from '#/spaces/ledger/accounts/AccountRow';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { balanceTone, Line, signTone } from '#/spaces/ledger/money/figures';
import { moneyText, signedMoneyText } from '#/spaces/ledger/money/moneyText';
import { PeriodBar, type PeriodProps } from '#/spaces/ledger/period/PeriodBar';
import { periodOf } from '#/spaces/ledger/period/period';
import { TextButton } from '#/ui/controls/TextButton';
import { Heading, Label, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { Divider, Stack } from '#/ui/layout/stacks';
import { GUTTER } from '#/ui/theme/tokens';
import { NetChart } from './NetChart';
import { balanceGroups, type CurrencySummary, summaryByCurrency } from './summaries';
import { TopCategories } from './TopCategories';

/**
 * The parent owns the period. It is passed on to PeriodBar together with onPeriod, and this screen
 * keeps no copy.
 */
interface OverviewProps extends PeriodProps {
  onOpenTxns(): void;
  onOpenAccounts(): void;
}

/**
 * One range feeds the totals, TopCategories and each NetChart, so these sections cover the same
 * days. Balances gets no range, because its figures do not follow the chosen period.
 */
export function Overview({ period, onPeriod, onOpenTxns, onOpenAccounts }: OverviewProps) {
  const t = useT();
  const { state } = useLedger();
  // Memoized so that the range stays the same object while the period is unchanged. The summary
  // below and the memos in TopCategories and NetChart depend on it, and a new object on each
  // render would make them all compute again.
  const range = useMemo(() => periodOf(period), [period]);
  // There is at least one row, so a period without transactions still shows a card of zero totals.
  // The order of the rows is also the order of the cards and charts.
  const summary = useMemo(() => summaryByCurrency(state, range), [state, range]);
  // With a single currency, the labels and the note on several currencies are left out.
  const hasSeveral = summary.length > 1;
  // Counts can be added across currencies, which amounts cannot.
  const n = summary.reduce((sum, { count }) => sum + count, 0);
  // The count, not the net, decides between chart and note: income of 100 on one day and an
  // expense of 100 on another give a net of 0, but still two bars to draw.
  return (
    <>
      <PeriodBar period={period} onPeriod={onPeriod} />
      <Stack style={styles.content}>
        {summary.map((row) => (
          <Card key={row.currency}>
            {hasSeveral && <Label>{row.currency}</Label>}
            <Totals {...row} />
          </Card>
        ))}
        {hasSeveral && <Muted>{t('mob.ledger.multiCurrency')}</Muted>}
        <Balances onOpenAccounts={onOpenAccounts} />
        <TopCategories range={range} summary={summary} />
        <Heading>{t('mob.ledger.dailyNet')}</Heading>
        {summary.map(({ currency, count }) => (
          <Card key={currency}>
            {hasSeveral && <Label>{currency}</Label>}
            {count > 0 ? (
              <NetChart range={range} currency={currency} />
            ) : (
              <Muted>{t('mob.ledger.noneInPeriod')}</Muted>
            )}
          </Card>
        ))}
        <Card flush>
          <ListRow
            title={t('mob.ledger.tabTxns')}
            subtitle={t('mob.ledger.countInPeriod', { n })}
            onPress={onOpenTxns}
          />
        </Card>
      </Stack>
    </>
  );
}

/**
 * Income and expense keep their tones whatever the amount. Only the net takes its tone from its
 * value, through signTone.
 */
function Totals({ currency, income, expense, net }: CurrencySummary) {
  const t = useT();
  const { lang } = useLedger();
  return (
    <>
      <Line
        label={t('mob.ledger.income')}
        value={moneyText(income, currency, lang)}
        tone="success"
      />
      <Line
        label={t('mob.ledger.expense')}
        value={moneyText(expense, currency, lang)}
        tone="danger"
      />
      <Divider />
      <Line
        bold
        label={t('mob.ledger.net')}
        value={signedMoneyText(net, currency, lang)}
        tone={signTone(net)}
      />
    </>
  );
}

function Balances({ onOpenAccounts }: Pick<OverviewProps, 'onOpenAccounts'>) {
  const t = useT();
  const { state, lang, canWrite } = useLedger();
  // Depends on the state alone, so stepping through periods does not compute the balances again.
  const groups = useMemo(() => balanceGroups(state), [state]);
  // Write access changes the wording only. The button calls onOpenAccounts in both cases.
  const manage = t(canWrite ? 'mob.ledger.manage' : 'mob.ledger.viewAccounts');
  // No groups means no active accounts, so the note also appears when each account in the book is
  // archived.
  return (
    <>
      <Heading right={<TextButton label={manage} onPress={onOpenAccounts} />}>
        {t('mob.ledger.balances')}
      </Heading>
      {groups.length === 0 && (
        <Muted>{t(canWrite ? 'mob.ledger.noAccounts' : 'mob.ledger.noAccountsViewer')}</Muted>
      )}
      {groups.map(({ currency, total, accounts }) => (
        <Card key={currency}>
          <Line
            bold
            label={t('mob.ledger.totalIn', { currency })}
            value={moneyText(total, currency, lang)}
            tone={balanceTone(total)}
          />
          <Divider />
          {accounts.map(({ account, balance }) => (
            <AccountRow compact key={account.id} account={account} balance={balance} />
          ))}
        </Card>
      ))}
    </>
  );
}

/**
 * Applies to the stack only. PeriodBar stays outside it, since inside it would be inset twice.
 */
const styles = StyleSheet.create({ content: { paddingHorizontal: GUTTER } });
