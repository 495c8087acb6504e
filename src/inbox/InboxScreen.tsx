/**
 * The list of conversations. It owns only what the user looks for in it; every change to a chat
 * goes through a callback.
 */

import { useEffect, useMemo, useRef, useState } from 'react';
import { Keyboard, StyleSheet, type TextInput, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { IconButton } from '#/ui/controls/IconButton';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import { SearchField } from '#/ui/fields/SearchField';
import { type BackHolder, inboxBack, useBackHolder } from '#/ui/frame/backHolder';
import { aboveList } from '#/ui/frame/listLayout';
import { Screen } from '#/ui/frame/Screen';
import { usePaneShown } from '#/ui/frame/TabPane';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { ChatList } from './ChatList';
import { CreateMenu } from './CreateMenu';
import { type Filter, listedChats } from './chatLists';
import { DemoBar } from './DemoBar';
import { FilterChips } from './FilterChips';
import { InboxEmpty } from './InboxEmpty';
import type { InboxScreenProps } from './types';

export function InboxScreen(props: InboxScreenProps) {
  const { chats, openId, rowActions, create, sync, onRetry, notice, demo, spacesOnly } = props;
  const t = useT();
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<Filter>('all');
  const menus = useMenus();
  const field = useSearchField(search, () => setSearch(''), spacesOnly);
  const rows = useRowCalls(props, menus.openRow);
  const listed = useMemo(() => listedChats(chats, filter, search), [chats, filter, search]);
  const reset = () => {
    setSearch('');
    setFilter('all');
  };
  return (
    <Screen
      title={t(spacesOnly ? 'shared.space.navigation' : 'mob.inbox.title')}
      right={
        (create || sync) && (
          <IconButton
            icon={spacesOnly ? 'plus' : 'compose'}
            label={t(spacesOnly ? 'mob.space.new' : 'mob.inbox.menu')}
            disabled={!create}
            onPress={() => {
              Keyboard.dismiss();
              if (spacesOnly) create?.onNewSpace?.();
              else menus.openCreate();
            }}
          />
        )
      }
    >
      {demo && <DemoBar onExit={demo.onExit} />}
      <View style={aboveList}>
        <SearchField
          ref={field}
          value={search}
          onChange={setSearch}
          placeholder={t(
            spacesOnly ? 'shared.space.navigationSearch' : 'mob.inbox.searchPlaceholder',
          )}
          label={t(spacesOnly ? 'shared.space.navigationSearch' : 'mob.inbox.searchLabel')}
          clearLabel={t('mob.inbox.clearSearch')}
        />
      </View>
      {(sync === 'offline' || (sync && chats.length > 0)) && (
        <OfflineNotice key={sync} state={sync} onRetry={onRetry} />
      )}
      {notice && <NoticeBar {...notice} />}
      <FilterChips spacesOnly={spacesOnly} chats={chats} selected={filter} onSelect={setFilter} />
      <View style={styles.list}>
        {listed.length > 0 ? (
          <ChatList chats={listed} openId={openId} {...rows} />
        ) : (
          <InboxEmpty {...{ filter, search, sync, create, spacesOnly }} onReset={reset} />
        )}
      </View>
      <RowMenu
        chat={chats.find(({ id }) => id === menus.rowId)}
        actionsOf={rowActions}
        onClose={menus.close}
      />
      <CreateMenu visible={menus.isCreateOpen} create={create} onClose={menus.close} />
    </Screen>
  );
}

/** At most one menu is open, and none while another tab or a chat covers the list. */
function useMenus() {
  const [open, setOpen] = useState<{ rowId?: string }>();
  const isShown = usePaneShown();
  useEffect(() => {
    if (!isShown) setOpen(undefined);
  }, [isShown]);
  return {
    rowId: open?.rowId,
    isCreateOpen: open !== undefined && open.rowId === undefined,
    openRow: (rowId: string) => setOpen({ rowId }),
    openCreate: () => setOpen({}),
    close: () => setOpen(undefined),
  };
}

/** On the spaces tab, back leads to the chats tab, so nobody asks this holder. */
const spacesBack: BackHolder = { current: null };

/** Back empties the search first; a covered list lets go of the keyboard but keeps the search. */
function useSearchField(search: string, clear: () => void, spacesOnly?: boolean) {
  const field = useRef<TextInput>(null);
  const isShown = usePaneShown();
  useEffect(() => {
    if (!isShown) field.current?.blur();
  }, [isShown]);
  useBackHolder(spacesOnly ? spacesBack : inboxBack, () => {
    if (!search || !isShown) return false;
    clear();
    Keyboard.dismiss();
    return true;
  });
  return field;
}

/** The same functions for the screen's whole life, so that no row is drawn again because of them. */
function useRowCalls(props: InboxScreenProps, openMenu: (chatId: string) => void) {
  const latest = useRef({ props, openMenu });
  latest.current = { props, openMenu };
  const hasMenu = props.rowActions !== undefined;
  return useMemo(
    () => ({
      onOpen: (chatId: string) => latest.current.props.onOpen(chatId),
      ...(hasMenu && {
        onMenu: (chatId: string) => latest.current.openMenu(chatId),
        actionsOf: (chat: ChatRow) => latest.current.props.rowActions?.(chat) ?? [],
      }),
    }),
    [hasMenu],
  );
}

interface RowMenuProps {
  chat?: ChatRow;
  actionsOf: InboxScreenProps['rowActions'];
  onClose(): void;
}

function RowMenu({ chat, actionsOf, onClose }: RowMenuProps) {
  const t = useT();
  return (
    <MessageSheet
      visible={chat !== undefined}
      onClose={onClose}
      actions={(chat && actionsOf?.(chat)) ?? []}
      showReactions={false}
      title={chat?.name}
      closeLabel={t('mob.rowMenu.close')}
    />
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
});
