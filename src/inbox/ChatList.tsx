/** The rows of the chat list: only those near the window exist, however many chats there are. */

import { useCallback } from 'react';
import { FlatList, type ListRenderItem } from 'react-native';
import { drafts, useDraftsVersion } from '#/model/chats/drafts';
import type { ChatRow } from '#/model/records';
import { useRowHeight } from '#/ui/frame/listLayout';
import { space } from '#/ui/theme/tokens';
import { ConversationRow, type ConversationRowProps } from './ConversationRow';

export interface ChatListProps
  extends Pick<ConversationRowProps, 'onOpen' | 'onMenu' | 'actionsOf'> {
  /** In the order to show. */
  chats: readonly ChatRow[];
  openId?: string;
}

const idOf = ({ id }: ChatRow) => id;

export function ChatList({ chats, openId, onOpen, onMenu, actionsOf }: ChatListProps) {
  const height = useRowHeight();
  const draftsVersion = useDraftsVersion();
  const renderItem: ListRenderItem<ChatRow> = useCallback(
    ({ item }) => (
      <ConversationRow
        chat={item}
        // Beside the list the user sees it being written.
        draft={item.id === openId ? '' : drafts.get(item.id)}
        height={height}
        isOpen={item.id === openId}
        onOpen={onOpen}
        onMenu={onMenu}
        actionsOf={actionsOf}
      />
    ),
    [height, openId, onOpen, onMenu, actionsOf],
  );
  return (
    <FlatList
      data={chats}
      extraData={draftsVersion}
      renderItem={renderItem}
      keyExtractor={idOf}
      getItemLayout={(_, index) => ({ index, length: height, offset: height * index })}
      initialNumToRender={14}
      windowSize={7}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
      contentContainerStyle={{ paddingBottom: space.sm }}
    />
  );
}
