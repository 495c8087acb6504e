/** The body of a cash book: its tabs, the add button and the sheets of a transaction. */
import { type ReactNode, useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { noQuery } from '#/spaces/core/ledger/transactionQueries';
import type { Transaction } from '#/spaces/core/types';
import { SpaceLoading } from '#/spaces/kit/SpaceLoading';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { FAB_ROOM, Fab } from '#/ui/controls/Fab';
import { Body } from '#/ui/frame/Body';
import { toast } from '#/ui/overlays/toast';
import { useRefreshControl } from '#/ui/state/useRefreshControl';
import { space as spacing } from '#/ui/theme/tokens';
import { Accounts } from './accounts/Accounts';
import { Debts } from './debts/Debts';
import { type LedgerTab, LedgerTabs } from './frame/LedgerTabs';
import { type TxnSheet, TxnSheets } from './frame/TxnSheets';
import { useLedgerContext } from './frame/useLedgerContext';
import { useLedgerMenu } from './frame/useLedgerMenu';
import { LedgerProvider } from './ledgerContext';
import { EmptyBook } from './overview/EmptyBook';
import { Overview } from './overview/Overview';
import type { LedgerPeriod } from './period/period';
import { activeAccounts, isBlank } from './records';
import { Transactions } from './transactions/Transactions';

/**
 * Keeps the tab, the period, the query and the open sheet in one component above the tabs, so they
 * survive a switch from one tab to another. Until the space is ready it draws only the tab bar and
 * a loading view. After that, LedgerProvider hands the value of `useLedgerContext` to the tabs and
 * the sheets. The transactions tab gets its state as props, while the other three tabs share
 * `TabPage`.
 */
type LedgerProps = SpaceBodyProps<'ledger'>;

export function LedgerSpace(props: LedgerProps) {
  const { space } = props;
  const t = useT();
  const ledger = useLedgerContext(props);
  const [tab, setTab] = useState<LedgerTab>('overview');
  // `today` only sets the starting month. A later change of `ledger.today` doesn't move the
  // period.
  const [period, onPeriod] = useState<LedgerPeriod>({ kind: 'month', anchor: ledger.today });
  const [query, onQuery] = useState(noQuery);
  const [sheet, setSheet] = useState<TxnSheet>();
  // Only the id goes into the sheet state, not the transaction itself.
  const onOpen = useCallback(({ id }: Transaction) => setSheet({ kind: 'detail', id }), []);
  useLedgerMenu(props, period);

  function add() {
    // A new transaction needs an account that isn't archived. Without one the press explains this
    // and leads to the accounts tab, where the add button is hidden.
    if (activeAccounts(space.state).length > 0) return setSheet({ kind: 'new' });
    toast(t('mob.ledger.needAccount'));
    setTab('accounts');
  }

  // The beginning of a long log would pass for a whole book with other balances.
  if (!space.ready) {
    // Hooks must stay above this return, because their order may not change once the space becomes
    // ready.
    return (
      <>
        <LedgerTabs tab={tab} onTab={setTab} />
        <SpaceLoading space={space} label={t('mob.ledger.loading')} />
      </>
    );
  }
  // This only creates the element. It is rendered inside the LedgerProvider below, so its
  // components can read the ledger context.
  const overview = isBlank(space.state) ? (
    <EmptyBook />
  ) : (
    <Overview
      period={period}
      onPeriod={onPeriod}
      onOpenTxns={() => setTab('txns')}
      onOpenAccounts={() => setTab('accounts')}
    />
  );
  return (
    <LedgerProvider value={ledger}>
      <LedgerTabs tab={tab} onTab={setTab} />
      {tab === 'txns' ? (
        <Transactions {...{ space, period, onPeriod, query, onQuery, onOpen }} />
      ) : (
        <TabPage key={tab} space={space} flush={tab === 'overview'}>
          {tab === 'overview' && overview}
          {tab === 'debts' && <Debts />}
          {tab === 'accounts' && <Accounts />}
        </TabPage>
      )}
      {space.canWrite && tab !== 'accounts' && (
        <Fab
          label={t('mob.ledger.add')}
          accessibilityLabel={t('mob.ledger.addTxn')}
          onPress={add}
        />
      )}
      {sheet && <TxnSheets sheet={sheet} onSheet={setSheet} />}
    </LedgerProvider>
  );
}

interface TabPageProps extends Pick<LedgerProps, 'space'> {
  flush: boolean;
  children: ReactNode;
}

/**
 * The caller sets `key` to the tab, so each switch mounts a new page instead of carrying over the
 * scroll position of the last one.
 */
function TabPage({ space, flush, children }: TabPageProps) {
  const refreshControl = useRefreshControl(space.refresh);
  return (
    <Body
      gap="md"
      flush={flush}
      refreshControl={refreshControl}
      contentContainerStyle={styles.page}
    >
      {children}
    </Body>
  );
}

/**
 * The bottom padding lets the last row scroll clear of the floating add button.
 */
const styles = StyleSheet.create({ page: { paddingTop: spacing.sm, paddingBottom: FAB_ROOM } });
