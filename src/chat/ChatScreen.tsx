/**
 * One open conversation. The shell keys it by the chat's id, so that another chat starts afresh.
 * Its logic is in `chatView.ts`; the regions reach it through `chatContext.tsx`.
 */

import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { holdSecure } from '#/lock/appLock';
import { wallpaperColor } from '#/model/chats/chatLooks';
import { drafts } from '#/model/chats/drafts';
import { isProtected } from '#/model/chats/protection';
import type { ChatRow } from '#/model/records';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { chatBack, chatLeaving, useHolder } from '#/ui/frame/backHolder';
import { KeyboardSafe, useHasRoomForFieldOnly } from '#/ui/frame/KeyboardSafe';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { useWallpaperPref } from '#/ui/prefs/wallpaperPref';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { abilitiesIn } from './abilities';
import { ChatProvider, useChatProps, useChatState, useChatView } from './chatContext';
import { type ChatView, createChatView } from './chatView';
import { BottomArea } from './composer/BottomArea';
import { ChatHeader, HeaderBlock } from './header/ChatHeader';
import { PinnedBar } from './header/PinnedBar';
import { SelectionBar } from './header/SelectionBar';
import type { RowAbilities } from './list/MessageItem';
import { MessageList } from './list/MessageList';
import { SearchBar } from './search/SearchBar';
import { ChatSheets } from './sheets/ChatSheets';
import type { ChatScreenProps, RowSummary } from './types';
import { useGivesWay } from './useGivesWay';
import { useHasRoomForBars } from './useHasRoomForBars';

/**
 * One shared list for chats without members, so that no new array is made for them.
 */
const NOBODY: string[] = [];

/**
 * The view is created and given its newest inputs before the regions below render, and they reach
 * both through the provider. The part of the bottom inset beyond one medium space is passed as
 * coverable, and never less than zero. Without a wallpaper colour the theme's chat background is
 * used.
 */
export function ChatScreen(inputs: ChatScreenProps) {
  const view = useViewLifecycle(inputs);
  const { chat } = inputs;
  const { c, name } = useTheme();
  const wallpaper = wallpaperColor(useWallpaperPref(), name);
  const { bottom, left, right } = useSafeAreaInsets();
  return (
    <KeyboardSafe
      coverable={Math.max(bottom - space.md, 0)}
      style={[
        {
          paddingLeft: left,
          paddingRight: right,
          backgroundColor: wallpaper ?? c['chat-bg'],
        },
      ]}
    >
      <ChatProvider view={view} inputs={inputs}>
        <Top />
        <MessageList
          chat={chat}
          summary={useRowSummary(chat)}
          can={useRowAbilities(chat)}
          isStarred={inputs.isStarred}
          pollApi={inputs.pollApi}
        />
        <ChatSheets />
        <BottomArea />
      </ChatProvider>
    </KeyboardSafe>
  );
}

/**
 * Ties the view to the screen's life. The state initializer creates it once per mount, so later
 * inputs reach it only through update(), which runs in each render ahead of the effects.
 */
function useViewLifecycle(inputs: ChatScreenProps): ChatView {
  const [view] = useState(() => createChatView(inputs));
  view.update(inputs);
  // Does nothing on mount: the effect returns close itself, which React then calls as the cleanup
  // on unmount.
  useEffect(() => view.close, [view]);
  useHolder(chatBack, view.stepBack);
  useHolder(chatLeaving, view.leave);
  useJumpOnOpen(view, inputs);
  const { messages } = inputs.chat;
  useEffect(() => view.composing.followMessages(messages), [view, messages]);
  useEffect(() => drafts.subscribe(view.composing.followDraft), [view]);
  useSettingsOnOpen(view, inputs);
  const isSecure = isProtected(inputs.chat);
  // What holdSecure returns is the effect's cleanup, so the hold ends when the chat stops being
  // protected or the screen unmounts.
  useEffect(() => (isSecure ? holdSecure() : undefined), [isSecure]);
  return view;
}

/**
 * Reports the jump once reveal settles, even if it fails. The handler is read through props() at
 * that moment, so a new onJumped needn't run the effect, and the jump, again.
 */
function useJumpOnOpen({ reveal, props }: ChatView, { jumpToId }: ChatScreenProps) {
  useEffect(() => {
    if (jumpToId) void reveal(jumpToId).finally(() => props().onJumped());
  }, [jumpToId, reveal, props]);
}

/**
 * The request stays falsy until the settings are there, so a screen opened before they arrive
 * opens the sheet later. The value "members" opens it at the members.
 */
function useSettingsOnOpen({ openSheet, props }: ChatView, inputs: ChatScreenProps) {
  const request = inputs.settings && inputs.showSettingsOnOpen;
  useEffect(() => {
    if (!request) return;
    openSheet({ kind: 'settings', atMembers: request === 'members' });
    props().onSettingsOpened();
  }, [request, openSheet, props]);
}

function useRowSummary(chat: ChatRow): RowSummary {
  const { type, name, selfName } = chat;
  // Joined into one string so that useMemo compares the ids by value: a new array with the same
  // ids, such as u1 and u2, gives "u1 u2" again and keeps the old summary. This relies on ids
  // without spaces. The empty string is handled apart, because splitting it would give one empty
  // id.
  const memberIds = (type === 'group' ? chat.memberIds : NOBODY).join(' ');
  const locked = isProtected(chat);
  const canProfile = type === 'group' && abilitiesIn(chat).seeProfiles;
  return useMemo(
    () => ({
      type,
      name,
      selfName,
      memberIds: memberIds ? memberIds.split(' ') : NOBODY,
      locked,
      canProfile,
    }),
    [type, name, selfName, memberIds, locked, canProfile],
  );
}

/**
 * abilitiesIn returns a new object each time; memoizing on the three booleans gives the list the
 * same object until one of them changes.
 */
function useRowAbilities(chat: ChatRow): RowAbilities {
  const { write, retry, loadHistory } = abilitiesIn(chat);
  return useMemo(() => ({ write, retry, loadHistory }), [write, retry, loadHistory]);
}

/**
 * A selection takes the place of both the header and the search bar. The header's back button lets
 * the view step back first and calls onBack only when stepBack returns something falsy.
 */
function Top() {
  const view = useChatView();
  const inputs = useChatProps();
  const picked = useChatState((now) => now.picked);
  const isLow = useHasRoomForFieldOnly();
  const isSearchHidden = useGivesWay() === 'search';
  const hasRoomForBars = useHasRoomForBars();
  const { notice, banner, onBack } = inputs;
  return (
    <HeaderBlock>
      {picked && <SelectionBar picked={picked} />}
      {!picked && !isLow && (
        <ChatHeader
          onBack={() => view.stepBack() || onBack()}
          onMenu={() => view.openSheet({ kind: 'chatMenu' })}
        />
      )}
      {/* Hidden rather than removed, because its field takes the focus whenever it appears. */}
      <View style={isSearchHidden && styles.hidden}>{!picked && <SearchBar />}</View>
      <WhileRoomy>
        {hasRoomForBars && <PinnedBar />}
        {notice && (
          <CappedScroll>
            <NoticeBar text={notice.text} onDismiss={notice.onDismiss} />
          </CappedScroll>
        )}
        {banner}
      </WhileRoomy>
    </HeaderBlock>
  );
}

const styles = StyleSheet.create({ hidden: { display: 'none' } });
