/**
 * The loaded messages, newest at the bottom. The list is inverted: offset 0 is the newest message,
 * so adding older pages at the other end doesn't move the visible rows.
 */

import { memo, useCallback, useEffect, useMemo, useRef } from 'react';
import {
  FlatList,
  type ListRenderItemInfo,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  StyleSheet,
  View,
  type ViewToken,
} from 'react-native';
import type { ChatId, MessageId } from '#/base/ids';
import { useChatState, useChatView } from '#/chat/chatContext';
import { useBubblePolls } from '#/chat/polls/useBubblePolls';
import type { RowSummary } from '#/chat/types';
import { useIsForeground } from '#/chat/useIsForeground';
import { useOlderMessages } from '#/engine/history/useOlderMessages';
import { useT } from '#/i18n/t';
import { loadFirst } from '#/media/usePicture';
import { type BubbleRow, messageRows } from '#/model/messages/messageRows';
import { nameChanges } from '#/model/people/people';
import type { ChatRow, MessageRow } from '#/model/records';
import type { ChatApi } from '#/net/types';
import { appLife } from '#/platform/appLife';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { RowBoundary } from '#/ui/feedback/RowBoundary';
import { useHasRoomForFieldOnly } from '#/ui/frame/KeyboardSafe';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { useIsLate } from '#/ui/state/useIsLate';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { EmptyChat } from './EmptyChat';
import { FIRST_ROWS } from './listPosition';
import { listTouch } from './listTouch';
import { MessageItem, type RowAbilities } from './MessageItem';
import { listKeys } from './messageKeys';
import { FirstPageFooter, OlderFooter } from './OlderFooter';
import { SystemNotice } from './rowMarks';
import { useRowLayout } from './useRowLayout';
import { useUnreadDivider } from './useUnreadDivider';

export interface MessageListProps {
  /**
   * The whole record, messages included. Rows get `summary` instead, so that a new message needn't
   * change a prop of every row.
   */
  chat: ChatRow;
  summary: RowSummary;
  can: RowAbilities;
  pollApi: ChatApi;
  /**
   * The list and renderItem are both memoised, so a changed star reaches the rows through a new
   * function here.
   */
  isStarred(chatId: ChatId, messageId: MessageId): boolean;
}

/**
 * Newer messages shift every index in a list that starts with the newest, so the key has to be the
 * id for a row to keep its view.
 */
const rowKey = ({ m }: BubbleRow) => m.id;
/**
 * A function, so that the state is read at the moment of the question and not at the last render.
 */
const isVisible = () => appLife.state() === 'active';
/**
 * Defined once outside the component, because FlatList doesn't allow onViewableItemsChanged to
 * change while it is mounted.
 */
const loadShownFirst = ({ viewableItems }: { viewableItems: ViewToken<BubbleRow>[] }) =>
  loadFirst(viewableItems.map(({ item }) => item.m));
/** The rows that the user sees stay where they are when newer ones arrive. */
const KEEP_PLACE = { minIndexForVisible: 0 };

/** Newest first; an unchanged row stays the same object. */
function useRows(messages: readonly MessageRow[]): readonly BubbleRow[] {
  // Holds the last result oldest first, the order in which messageRows gets it back to reuse
  // unchanged rows.
  const previous = useRef<BubbleRow[]>([]);
  const names = nameChanges();
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows carry the names of people.
  return useMemo(() => {
    // The stored array is copied before it is reversed, because reverse works in place and would
    // turn round what the next call compares with. Messages a, b, c are kept as a, b, c and
    // returned as c, b, a.
    previous.current = messageRows(messages, previous.current);
    return [...previous.current].reverse();
  }, [messages, names]);
}

/**
 * Connects the loader of older pages to this list. The row count serves as revision, so it changes
 * when a page adds rows. `load` reads onLoadOlder from the view when it runs, so it uses the
 * current callback, and it is undefined when the user may not load history.
 */
function useOlder({ chat, can }: MessageListProps, revision: number) {
  const view = useChatView();
  return useOlderMessages({
    chatId: chat.id,
    available: Boolean(chat.hasOlder),
    revision,
    load: can.loadHistory ? (signal) => view.props().onLoadOlder(signal) : undefined,
    nearOldest: view.position.isNearOldest,
    visible: isVisible,
    foreground: useIsForeground(),
  });
}

/**
 * Scroll events and row heights go to `position`, which writes flags such as isAway and isFarJump
 * to the chat state. The selectors below read them back, so the list renders when a flag changes
 * and not on each scroll event.
 */
export const MessageList = memo(function MessageList(props: MessageListProps) {
  const view = useChatView();
  const { chat, summary, can, isStarred } = props;
  const { position, act } = view;
  const rows = useRows(chat.messages);
  // Runs after the new rows have been rendered. `position` finds jump targets by their index in
  // these rows, so they must match the list's data, and a new message from the user may scroll the
  // list from here.
  useEffect(() => position.setRows(rows), [position, rows]);
  // A chat that isn't live has no first page to wait for. A live one counts as loaded once
  // loadedSeq is above 0.
  const isLoaded = !chat.live || chat.loadedSeq > 0;
  const divider = useUnreadDivider(chat, isLoaded);
  const pollOf = useBubblePolls(props.pollApi, chat);
  const older = useOlder(props, rows.length);
  const rowLayout = useRowLayout(position.measured);
  // Undefined outside selection mode. The optional call in renderItem then yields undefined as
  // well, which is how a row learns that it needs no check box.
  const picked = useChatState((now) => now.picked);
  const flashedId = useChatState((now) => now.flashedId);
  // During a far jump the list keeps 21 viewports rendered instead of 11, and adds up to 60 rows
  // per batch instead of 10. The rows before the target are then measured sooner, and the jump
  // lands on real heights.
  const isFarJump = useChatState((now) => now.isFarJump);
  const isLow = useHasRoomForFieldOnly();
  // The place is kept only while the user is away from the newest message. At the bottom, new
  // messages have to come into view instead.
  const isAway = useChatState((now) => now.isAway);
  const isSeeking = useChatState((now) => now.isSeeking);

  // Turns list-wide state into plain values for one row. When flashedId becomes 'm30', renderItem
  // is new, but only m30 sees isFlashed change, and the memo skips the other rows. The boundary
  // replaces a row that fails to render with a notice, so one bad message doesn't take the list
  // down.
  const renderItem = useCallback(
    ({ item: row }: ListRenderItemInfo<BubbleRow>) => (
      <RowBoundary item={row} failed={unreadable}>
        <MessageItem
          row={row}
          chat={summary}
          can={can}
          act={act}
          unreadCount={row.m.id === divider.id ? divider.count : 0}
          isStarred={isStarred(chat.id, row.m.id)}
          poll={pollOf(row.m)}
          isFlashed={row.m.id === flashedId}
          isPicked={picked?.includes(row.m.id)}
        />
      </RowBoundary>
    ),
    [summary, can, act, divider.id, divider.count, isStarred, chat.id, flashedId, picked, pollOf],
  );

  // Also called when a drag or a glide ends, because scroll events are throttled to one per 100 ms
  // and could miss the final offset.
  const moved = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    position.moved({
      offset: nativeEvent.contentOffset.y,
      content: nativeEvent.contentSize.height,
      viewport: nativeEvent.layoutMeasurement.height,
    });
    // Must follow position.moved, whose numbers isNearOldest reads. With content 5000 and viewport
    // 800, offset 3100 leaves 1100, which is below 1.5 viewports (1200), so a page is requested.
    // Offset 3000 leaves exactly 1200 and requests none.
    if (position.isNearOldest()) older.loadOlder();
  };

  // Comes after all hooks, whose order must not depend on whether there are rows.
  if (rows.length === 0) {
    return (
      <View style={styles.fill}>
        <EmptyChat />
      </View>
    );
  }
  // Inversion puts the footer at the top, above the oldest message. It offers older pages if there
  // are some and the user may load them, otherwise it waits for the first page, and it is absent
  // once that is loaded or the chat was removed. The button to the newest message gives way to
  // selection mode and to a screen with little height.
  return (
    <View style={styles.fill} {...listTouch(position.touched, position.dragged)} {...listKeys}>
      <FlatList
        {...onlyChangedRows}
        ref={position.attach}
        data={rows}
        renderItem={renderItem}
        keyExtractor={rowKey}
        {...rowLayout}
        inverted
        style={styles.fill}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
        maintainVisibleContentPosition={isAway ? KEEP_PLACE : undefined}
        initialNumToRender={FIRST_ROWS}
        windowSize={isFarJump ? 21 : 11}
        maxToRenderPerBatch={isFarJump ? 60 : 10}
        updateCellsBatchingPeriod={50}
        removeClippedSubviews={false}
        scrollEventThrottle={100}
        onViewableItemsChanged={loadShownFirst}
        onScroll={moved}
        onMomentumScrollEnd={moved}
        onScrollEndDrag={moved}
        onScrollBeginDrag={position.dragged}
        onContentSizeChange={(_width, content) => position.moved({ content })}
        onLayout={({ nativeEvent }) => position.moved({ viewport: nativeEvent.layout.height })}
        onScrollToIndexFailed={({ index, averageItemLength }) =>
          position.missed(index, averageItemLength)
        }
        ListFooterComponent={
          chat.hasOlder && can.loadHistory ? (
            <OlderFooter
              loading={older.loading}
              needsRetry={older.needsRetry}
              onRetry={older.retry}
            />
          ) : isLoaded || chat.removed ? null : (
            <FirstPageFooter />
          )
        }
      />
      {isAway && !picked && !isLow && <ToLatest onPress={position.glideToBottom} />}
      {isSeeking && <Seeking />}
    </View>
  );
});

/** A jump or a search loads older messages, which takes a while in a long conversation. */
function Seeking() {
  const t = useT();
  const { c } = useTheme();
  // Nothing is drawn until the wait has become long, so a quick search doesn't make the label
  // flash.
  if (!useIsLate()) return null;
  return (
    <View
      accessible
      role="progressbar"
      aria-label={t('mob.chat.loadingOlder')}
      style={[styles.seeking, { backgroundColor: c.raised, borderColor: c.divider }]}
    >
      <Spinner size={16} />
      <AppText size="small" tone="fg-2">
        {t('mob.chat.loadingOlder')}
      </AppText>
    </View>
  );
}

/**
 * A component of its own because it uses a hook, which `unreadable` as a plain render function
 * could not safely do.
 */
function UnreadableMessage() {
  const t = useT();
  return <SystemNotice text={t('shared.share.invalid')} />;
}

const unreadable = () => <UnreadableMessage />;

/**
 * With reduced motion switched on, glideToBottom goes to the newest message without animation.
 */
function ToLatest({ onPress }: { onPress(): void }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      aria-label={t('web.chat.scrollLatest')}
      onPress={onPress}
      style={[styles.latest, { backgroundColor: c.raised, borderColor: c.divider }]}
    >
      <Icon name="arrowDown" size={20} color={c['fg-2']} />
    </Tap>
  );
}

/**
 * The two floating parts are positioned absolutely, so showing them doesn't change the list's
 * height, which would move the rows.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { width: '100%', maxWidth: 920, alignSelf: 'center', paddingVertical: space.sm },
  seeking: {
    position: 'absolute',
    top: 12,
    alignSelf: 'center',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    boxShadow: '0 2px 8px #0000001f',
  },
  latest: {
    position: 'absolute',
    right: 16,
    bottom: 12,
    width: 40,
    height: 40,
    borderRadius: radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0 2px 8px #0000001f',
  },
});
