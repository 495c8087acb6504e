/** The rows of the chat list. Only those near the visible area are rendered. */

import { type ReactElement, useCallback } from 'react';
import { FlatList, type ListRenderItem } from 'react-native';
import type { ChatId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { drafts, useDraftsVersion } from '#/model/chats/drafts';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { RowBoundary } from '#/ui/feedback/RowBoundary';
import { rowStyles, useRowHeight } from '#/ui/frame/listLayout';
import { onlyChangedRows } from '#/ui/layout/onlyChangedRows';
import { space } from '#/ui/theme/tokens';
import { ConversationRow, type ConversationRowProps } from './ConversationRow';

export interface ChatListProps
  extends Pick<ConversationRowProps, 'onOpen' | 'onMenu' | 'actionsOf'> {
  /** In the order to show. */
  chats: readonly ChatRow[];
  /**
   * The chat that is open, if there is one; its row is highlighted and shows no draft.
   */
  openId?: ChatId;
  /** Below the last row. */
  footer?: ReactElement;
}

/**
 * Defined outside the component, so the list gets the same function at each render.
 */
const idOf = ({ id }: ChatRow) => id;

export function ChatList({ chats, openId, footer, onOpen, onMenu, actionsOf }: ChatListProps) {
  const height = useRowHeight();
  // Drafts are kept apart from `chats`, so typing one leaves `data` the same. Passing this version
  // as `extraData` tells the list that its rows depend on something more.
  const draftsVersion = useDraftsVersion();
  // The draft is looked up when a row renders, not when this callback is created, so drafts are
  // not among its dependencies. A new `openId` does create a new callback, since the rows that
  // gain and lose the highlight must change.
  const renderItem: ListRenderItem<ChatRow> = useCallback(
    ({ item }) => (
      <RowBoundary
        item={item}
        failed={() => <UnreadableRow height={height} onPress={() => onOpen(item.id)} />}
      >
        <ConversationRow
          chat={item}
          // The open chat's draft is visible in its composer already.
          draft={item.id === openId ? '' : drafts.get(item.id)}
          height={height}
          isOpen={item.id === openId}
          onOpen={onOpen}
          onMenu={onMenu}
          actionsOf={actionsOf}
        />
      </RowBoundary>
    ),
    [height, openId, onOpen, onMenu, actionsOf],
  );
  // All rows have one height, so the list computes positions without measuring: at a height of 70,
  // row 10 starts at 700. A row of another height would put the ones after it in the wrong place.
  return (
    <FlatList
      {...onlyChangedRows}
      data={chats}
      extraData={draftsVersion}
      renderItem={renderItem}
      keyExtractor={idOf}
      getItemLayout={(_, index) => ({ index, length: height, offset: height * index })}
      ListFooterComponent={footer}
      initialNumToRender={14}
      windowSize={7}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
      contentContainerStyle={{ paddingBottom: space.sm }}
    />
  );
}

/**
 * Shown in place of a row that failed to render. It keeps the common height, which the computed
 * positions rely on, and can still open the chat.
 */
function UnreadableRow({ height, onPress }: { height: number; onPress(): void }) {
  const t = useT();
  return (
    <Tap role="button" onPress={onPress} style={[rowStyles.row, { height }]}>
      <AppText tone="fg-3">{t('shared.share.invalid')}</AppText>
    </Tap>
  );
}
