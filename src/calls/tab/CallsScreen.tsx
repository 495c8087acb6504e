/** The calls tab: the call log in the server's order, and the way to a new call. */
import { useCallback, useMemo, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import type { ChatId } from '#/base/ids';
import { type CallLogRow, callLogRows, demoLogRows } from '#/calls/rules/callLogRows';
import type { StartCall } from '#/calls/types';
import { formatDateTime } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import type { CallLogEntry } from '#/net/records';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { OfflineNotice, type SyncState } from '#/ui/feedback/OfflineNotice';
import { Skeleton, SkeletonBlock } from '#/ui/feedback/Skeleton';
import { aboveList } from '#/ui/frame/listLayout';
import { Screen } from '#/ui/frame/Screen';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useStableRows } from '#/ui/state/useStable';
import { GUTTER, space } from '#/ui/theme/tokens';
import { CallRow } from './CallRow';
import { NewCallSheet } from './NewCallSheet';

export interface CallsScreenProps {
  chats: readonly ChatRow[];
  /** Undefined in the demo, null while it loads. */
  log: readonly CallLogEntry[] | null | undefined;
  /** Given while the log comes from this phone's cache. */
  savedAt?: number;
  /**
   * Replaces the empty state and the skeleton with nothing, and shows the retry notice if onRetry
   * is given and sync is not.
   */
  failed?: boolean;
  onRetry?(): void;
  sync?: SyncState;
  onReconnect?(): void;
  onCall: StartCall;
  onOpen(chatId: ChatId): void;
  onForget?(callId: string): void;
  onClear?(): void;
}

/**
 * The log's three states lead to different screens: undefined builds demo rows from the chats,
 * null counts as an empty log whose place a skeleton takes, and an array gives the real rows. The
 * notices and the empty state get all the props, since they choose for themselves what to show.
 */
export function CallsScreen(props: CallsScreenProps) {
  const { chats, log, onCall, onOpen, onForget, onClear } = props;
  const t = useT();
  // The sheet is mounted only while this is true, so its search starts empty each time it opens.
  const [isPicking, setPicking] = useState(false);
  // The rows depend on the chats as well as the log, so a change to either builds them again;
  // other renders reuse the memoized result.
  const rows = useStableRows(
    useMemo(
      () => (log === undefined ? demoLogRows(chats) : callLogRows(log ?? [], chats)),
      [log, chats],
    ),
  );
  // Keeps its identity until a handler changes. The handlers are passed on as they are, because
  // wrapping them in new functions here would make every memoized CallRow render again.
  const renderItem = useCallback(
    ({ item }: { item: CallLogRow }) => <CallRow row={item} {...{ onCall, onOpen, onForget }} />,
    [onCall, onOpen, onForget],
  );
  const clearLabel = t('shared.callLog.clear');

  // The log is cleared only after the question is confirmed. The button that leads here is offered
  // only with onClear and at least one row.
  async function clear() {
    const question = t('shared.callLog.clearConfirm');
    if (await confirmAsk(clearLabel, question, clearLabel, { destructive: true })) onClear?.();
  }

  const buttons = (
    <>
      {onClear && rows.length > 0 && <IconButton icon="trash" label={clearLabel} onPress={clear} />}
      <IconButton icon="phone" label={t('mob.calls.newCall')} onPress={() => setPicking(true)} />
    </>
  );
  return (
    <Screen title={t('mob.calls.title')} right={buttons}>
      <FlatList
        {...onlyChangedRows}
        data={rows}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        ListHeaderComponent={<Notices {...props} />}
        ListEmptyComponent={<NoCalls {...props} />}
        contentContainerStyle={styles.list}
      />
      {isPicking && (
        <NewCallSheet chats={chats} onCall={onCall} onClose={() => setPicking(false)} />
      )}
    </Screen>
  );
}

/**
 * A sync notice takes precedence over the failed load, so the two never show together. The saved
 * time is compared with undefined rather than tested for truth, so a time of 0 would still show.
 */
function Notices({ savedAt, sync, onReconnect, failed, onRetry }: CallsScreenProps) {
  const t = useT();
  return (
    <>
      {savedAt !== undefined && (
        <AppText size="meta" tone="fg-3" style={aboveList}>
          {t('mob.calls.savedAt', { time: formatDateTime(new Date(savedAt), { year: true }) })}
        </AppText>
      )}
      {sync && <OfflineNotice state={sync} onRetry={onReconnect} />}
      {!sync && failed && onRetry && <LoadFailed onRetry={onRetry} />}
    </>
  );
}

/**
 * The order matters: a load that failed may leave the log null, and testing for null first would
 * show a skeleton that suggests loading is still going on.
 */
function NoCalls({ log, failed }: CallsScreenProps) {
  const t = useT();
  if (failed) return null;
  if (log === null) return <RowsSkeleton />;
  return (
    <EmptyState icon="phone" title={t('shared.callLog.empty')} hint={t('mob.calls.emptyHint')} />
  );
}

/**
 * The percentages double as React keys, so they must differ from each other. The second bar gets
 * what is left of 95: 52 gives bars of 52% and 43%, and 61 gives 61% and 34%.
 */
function RowsSkeleton() {
  const t = useT();
  return (
    <Skeleton label={t('mob.common.loading')}>
      {[52, 38, 61, 44, 57, 35].map((percent) => (
        <View key={percent} style={styles.placeholder}>
          <SkeletonBlock width={40} height={40} />
          <View style={styles.bars}>
            <SkeletonBlock width={`${percent}%`} />
            <SkeletonBlock width={`${95 - percent}%`} height={10} />
          </View>
          <SkeletonBlock width={28} height={28} />
        </View>
      ))}
    </Skeleton>
  );
}

/**
 * With flexGrow the content fills the list's height even when there are few rows or none.
 */
const styles = StyleSheet.create({
  list: { flexGrow: 1, paddingBottom: space.lg },
  placeholder: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: GUTTER,
    paddingVertical: space.sm,
  },
  bars: { flex: 1, gap: space.sm },
});
