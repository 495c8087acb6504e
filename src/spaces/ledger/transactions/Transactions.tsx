/** The second tab: the period's transactions by day, newest first. Only nearby rows are rendered. */
import { useMemo } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import {
  noQuery,
  queryActive,
  queryTransactions,
  type TxnQuery,
} from '#/spaces/core/ledger/transactionQueries';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { LedgerState, Transaction } from '#/spaces/core/types';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { PeriodBar, type PeriodProps } from '#/spaces/ledger/period/PeriodBar';
import { periodOf } from '#/spaces/ledger/period/period';
import { Button } from '#/ui/controls/Button';
import { FAB_ROOM } from '#/ui/controls/Fab';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { bodyColumn } from '#/ui/frame/Body';
import { useRefreshControl } from '#/ui/state/useRefreshControl';
import { space as spacing } from '#/ui/theme/tokens';
import { Filters, type QueryProps } from './Filters';
import { DayHeading, TxnRow } from './TxnRow';
import { groupByDay, indexTransfers } from './txnGroups';

/** In screen heights, the visible one included. */
const RENDERED_SCREENS = 5;

interface TransactionsProps extends PeriodProps, QueryProps {
  space: Pick<SpaceHandle, 'refresh'>;
  onOpen(txn: Transaction): void;
}

/** A filter on a deleted account or category counts as no filter. */
const effectiveQuery = ({ accounts, categories }: LedgerState, query: TxnQuery): TxnQuery => ({
  ...query,
  accountId: accounts.get(query.accountId ?? '')?.id,
  categoryId: categories.get(query.categoryId ?? '')?.id,
});

/**
 * The ledger state, the period and the query become one flat array, because the list takes a
 * single run of rows, and each row is then either a day or a transaction. The period bar and the
 * filters are the list's header, so they scroll with the rows and stay reachable when nothing
 * matches.
 */
export function Transactions(props: TransactionsProps) {
  const { period, onPeriod, onQuery, onOpen, space } = props;
  const { state } = useLedger();
  // The rows, the filter bar and the empty state must all get this query and not `props.query`.
  // Otherwise a filter on a deleted account would still look active while the list ignores it.
  const query = useMemo(() => effectiveQuery(state, props.query), [state, props.query]);
  // Each day is placed before its own transactions: days with two and one transactions give five
  // items. Equal dates must arrive side by side, since a date that came back later would start a
  // second group with the same `day` key.
  const items = useMemo(
    () =>
      groupByDay(queryTransactions(state, periodOf(period), query)).flatMap((day) => [
        day,
        ...day.items,
      ]),
    [state, period, query],
  );
  // Built from the whole state and not from the filtered rows, so a transfer shows both accounts
  // even when the filter or the period leaves out its other side. The memo also keeps the function
  // identical between renders, which `TxnRow` needs to skip its own.
  const sidesOf = useMemo(() => indexTransfers(state), [state]);
  return (
    <FlatList
      data={items}
      keyExtractor={(item) => ('items' in item ? `day ${item.date}` : item.id)}
      renderItem={({ item }) =>
        'items' in item ? (
          <DayHeading day={item} />
        ) : (
          <TxnRow txn={item} sidesOf={sidesOf} onOpen={onOpen} />
        )
      }
      windowSize={RENDERED_SCREENS}
      keyboardShouldPersistTaps="handled"
      refreshControl={useRefreshControl(space.refresh)}
      contentContainerStyle={[bodyColumn, styles.content]}
      ListHeaderComponent={
        <>
          <PeriodBar period={period} onPeriod={onPeriod} />
          <Filters query={query} onQuery={onQuery} />
        </>
      }
      ListEmptyComponent={<NoRows query={query} onQuery={onQuery} />}
    />
  );
}

function NoRows({ query, onQuery }: QueryProps) {
  const t = useT();
  const { canWrite } = useLedger();
  if (queryActive(query)) {
    return (
      <EmptyState icon="receipt" title={t('mob.ledger.noMatch')} hint={t('mob.ledger.noMatchHint')}>
        <Button
          variant="secondary"
          label={t('mob.ledger.clearFilters')}
          onPress={() => onQuery(noQuery)}
        />
      </EmptyState>
    );
  }
  // Somebody who may not write gets another hint.
  const hint = t(canWrite ? 'mob.ledger.noTxnsHint' : 'mob.ledger.noTxnsHintViewer');
  return <EmptyState icon="receipt" title={t('mob.ledger.noTxns')} hint={hint} />;
}

/**
 * `flexGrow` lets the content fill the screen when there are few rows, and the bottom padding
 * keeps room below the last one.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1, paddingTop: spacing.sm, paddingBottom: FAB_ROOM },
});
