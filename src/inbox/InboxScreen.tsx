/**
 * The list of conversations. It owns only its search text, filter and menus; every change to a
 * chat goes through a callback.
 */

import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import type { ChatId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { IconButton } from '#/ui/controls/IconButton';
import { Screen } from '#/ui/frame/Screen';
import { usePaneShown } from '#/ui/frame/TabPane';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { ChatList } from './ChatList';
import { CreateMenu } from './CreateMenu';
import { emptyReason, type Filter, listedChats } from './chatLists';
import { DemoBar } from './DemoBar';
import { FilterChips } from './FilterChips';
import { InboxEmpty } from './InboxEmpty';
import { InboxNotices } from './InboxNotices';
import { InboxSearch } from './InboxSearch';
import { hitsIn, MessageHits } from './MessageHits';
import { useMessageSearch } from './messageSearch';
import { StarredList } from './StarredList';
import type { InboxScreenProps } from './types';

/**
 * Search text, filter and menu state live here because sibling parts share them: the chips and the
 * field set them, and the results and the empty state read them. While "starred" is selected and
 * the starred props exist, StarredList takes the place of Results, so the search text has no
 * effect on what is listed.
 */
export function InboxScreen(props: InboxScreenProps) {
  const { chats, rowActions, create, starred, demo, spacesOnly } = props;
  const t = useT();
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<Filter>('all');
  const menus = useMenus();
  const isLow = useIsWindowLow();
  // With no chats, "newcomer" also needs the filter "all", a blank search and a sync state other
  // than "first". During the first load emptyReason gives "loading" instead, so a low window keeps
  // its tools until that is over.
  const isNewcomer = chats.length === 0 && emptyReason(filter, search, props.sync) === 'newcomer';
  // Without chats there is nothing to find, and the first steps need the room.
  const hasTools = !(isLow && isNewcomer);
  // The filter changes at once; onShow additionally tells the owner of the stars that they are
  // about to be seen.
  function select(next: Filter) {
    setFilter(next);
    if (next === 'starred') starred?.onShow();
  }
  // Both are cleared together, because either one alone could still leave the list empty.
  function reset() {
    setSearch('');
    setFilter('all');
  }
  return (
    <Screen
      title={t(spacesOnly ? 'shared.space.navigation' : 'mob.inbox.title')}
      right={<CreateButton {...props} onMenu={menus.openCreate} />}
    >
      {demo && <DemoBar onExit={demo.onExit} />}
      <AboveList
        isLow={isLow}
        search={
          hasTools && <InboxSearch value={search} onChange={setSearch} spacesOnly={spacesOnly} />
        }
        notices={<InboxNotices {...props} />}
        filters={
          hasTools && (
            <FilterChips
              chats={chats}
              spacesOnly={spacesOnly}
              hasStars={Boolean(starred?.stars.length)}
              selected={filter}
              onSelect={select}
            />
          )
        }
      />
      <View style={styles.list}>
        {filter === 'starred' && starred ? (
          <StarredList {...starred} />
        ) : (
          <Results {...props} {...{ filter, search }} onMenu={menus.openRow} onReset={reset} />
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

interface AboveListProps extends Record<'search' | 'notices' | 'filters', ReactNode> {
  isLow: boolean;
}

/** A phone held sideways shows the search and the filters on one line, to have room for chats. */
function AboveList({ isLow, search, notices, filters }: AboveListProps) {
  // In both layouts the search and the filters keep their place in the tree, as the false between
  // them holds the slot of the notices. Turning the phone therefore changes styles without
  // mounting the field anew. The notices do change parents: between the two in a tall window,
  // below both in a low one.
  return (
    <>
      <View style={isLow && styles.line}>
        <View style={isLow && styles.half}>{search}</View>
        {!isLow && notices}
        <View style={isLow && styles.half}>{filters}</View>
      </View>
      {isLow && notices}
    </>
  );
}

/**
 * Without create, a known sync state still shows the button, but disabled, so the header keeps its
 * place for it. With neither, there is no button.
 */
function CreateButton({ create, sync, spacesOnly, onMenu }: InboxScreenProps & { onMenu(): void }) {
  const t = useT();
  if (!create && !sync) return null;
  return (
    <IconButton
      icon={spacesOnly ? 'plus' : 'compose'}
      label={t(spacesOnly ? 'mob.space.new' : 'mob.inbox.menu')}
      disabled={!create}
      onPress={() => {
        Keyboard.dismiss();
        // A space is created directly, while the chats tab first offers a choice in CreateMenu.
        if (spacesOnly) create?.onNewSpace?.();
        else onMenu();
      }}
    />
  );
}

/**
 * onMenu takes an id, not a row, so that the open menu follows later changes to its chat.
 */
interface ResultsProps extends InboxScreenProps {
  filter: Filter;
  search: string;
  onMenu(chatId: ChatId): void;
  onReset(): void;
}

/** The chats that pass the filter and the search, followed by the messages that were found. */
function Results(props: ResultsProps) {
  const { chats, filter, search, openId, findMore, onOpen } = props;
  const rowCallbacks = useRowCallbacks(props);
  // listedChats filters and sorts into a new array on each call. The memo hands ChatList the same
  // array until one of the four inputs changes.
  const listed = useMemo(
    () => listedChats(chats, filter, search, openId),
    [chats, filter, search, openId],
  );
  // The hits come from an earlier answer and may be out of date. hitsIn checks them against the
  // current chats whenever those change, so a deleted message goes without a new search.
  const { hits, isPending } = useMessageSearch(findMore, search, chats, openId);
  const found = useMemo(() => hitsIn(chats, hits), [chats, hits]);
  // The empty state needs both lists to be empty: two hits and no matching chat still show the
  // list, with the hits as its footer.
  if (listed.length + found.length === 0) return <InboxEmpty {...props} isSearching={isPending} />;
  const footer = found.length > 0 ? <MessageHits found={found} onOpen={onOpen} /> : undefined;
  return <ChatList chats={listed} openId={openId} footer={footer} {...rowCallbacks} />;
}

/** At most one menu is open, and none while another tab or a chat covers the list. */
function useMenus() {
  // One value holds both menus: undefined is closed, an empty object is the create menu, and an
  // object with a rowId is the menu of that row. Opening one thereby replaces the other.
  const [open, setOpen] = useState<{ rowId?: ChatId }>();
  const isShown = usePaneShown();
  useEffect(() => {
    // Clearing the state, rather than just hiding the menu, keeps it from reappearing when the
    // user comes back to the list.
    if (!isShown) setOpen(undefined);
  }, [isShown]);
  return {
    rowId: open?.rowId,
    isCreateOpen: open !== undefined && open.rowId === undefined,
    openRow: (rowId: ChatId) => setOpen({ rowId }),
    openCreate: () => setOpen({}),
    close: () => setOpen(undefined),
  };
}

/** Callbacks that never change, so that they cause no row to render again. */
function useRowCallbacks(props: ResultsProps) {
  // The ref is renewed on each render and read when a callback runs, so callbacks that keep their
  // identity still reach the current props.
  const latest = useRef(props);
  latest.current = props;
  // Whether there are row actions is the one thing that rebuilds the callbacks. Without them,
  // onMenu and actionsOf are left out altogether instead of being passed as functions that do
  // nothing.
  const hasMenu = props.rowActions !== undefined;
  return useMemo(
    () => ({
      onOpen: (chatId: ChatId) => latest.current.onOpen(chatId),
      ...(hasMenu && {
        onMenu: (chatId: ChatId) => latest.current.onMenu(chatId),
        actionsOf: (chat: ChatRow) => latest.current.rowActions?.(chat) ?? [],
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

/**
 * The chat is looked up by id on each render of the screen. If it leaves the list while its menu
 * is open, chat becomes undefined and the sheet hides.
 */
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

/**
 * Each half asks for 240 and grows to fill its line. A window 600 wide gives both 300 side by
 * side; at 400 they don't fit, so they wrap and take 400 each.
 */
const styles = StyleSheet.create({
  list: { flex: 1 },
  // In half of a split screen, which is low but narrow, they stay below each other.
  line: { flexDirection: 'row', flexWrap: 'wrap' },
  half: { flexGrow: 1, flexBasis: 240 },
});
