/**
 * One open conversation. The shell keys it by the chat's id, so that another chat starts afresh;
 * what isn't drawing lives in `chatView.ts`.
 */

import { useEffect, useMemo, useState } from 'react';
import { Keyboard } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { holdSecure } from '#/lock/appLock';
import { wallpaperColor } from '#/model/chats/chatLooks';
import { isProtected } from '#/model/chats/protection';
import { NoticeBar } from '#/ui/feedback/NoticeBar';
import { chatBack, useBackHolder } from '#/ui/frame/backHolder';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { useWallpaperPref } from '#/ui/prefs/wallpaperPref';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { useChatState } from './chatState';
import { type ChatView, createChatView } from './chatView';
import { BottomArea } from './composer/BottomArea';
import { ChatHeader, HeaderBlock } from './header/ChatHeader';
import { PinnedBar } from './header/PinnedBar';
import { SelectionBar } from './header/SelectionBar';
import type { RowAbilities } from './list/MessageItem';
import { MessageList } from './list/MessageList';
import { ChatSheets } from './menus/ChatSheets';
import { chatMenuActions } from './menus/chatMenu';
import type { ChatScreenProps, RowSummary } from './types';

/** Until the rows that brought the message are drawn. */
const JUMP_AFTER_MS = 300;
const NOBODY: string[] = [];

export function ChatScreen(inputs: ChatScreenProps) {
  const view = useChatView(inputs);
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
      <Top view={view} inputs={inputs} />
      <MessageList
        view={view}
        chat={chat}
        summary={useRowSummary(inputs)}
        can={useRowAbilities(inputs)}
        isStarred={inputs.isStarred}
        onLoadOlder={inputs.onLoadOlder}
        onGetHistory={inputs.onGetHistory}
      />
      <ChatSheets view={view} inputs={inputs} />
      <BottomArea view={view} inputs={inputs} />
    </KeyboardSafe>
  );
}

function useChatView(inputs: ChatScreenProps): ChatView {
  const [view] = useState(() => createChatView(inputs));
  view.update(inputs);
  useEffect(() => view.close, [view]);
  useBackHolder(chatBack, view.stepBack);
  useJumpOnOpen(view, inputs);
  const isSecure = isProtected(inputs.chat);
  useEffect(() => (isSecure ? holdSecure() : undefined), [isSecure]);
  return view;
}

function useJumpOnOpen({ position, props }: ChatView, { chat, jumpToId }: ChatScreenProps) {
  const isLoaded = Boolean(jumpToId && chat.messages.some(({ id }) => id === jumpToId));
  useEffect(() => {
    if (!jumpToId || !isLoaded) return;
    const timer = setTimeout(() => {
      position.jumpTo(jumpToId);
      props().onJumped?.();
    }, JUMP_AFTER_MS);
    return () => clearTimeout(timer);
  }, [jumpToId, isLoaded, position, props]);
}

function useRowSummary({ chat, onProfile }: ChatScreenProps): RowSummary {
  const { type, name, selfName } = chat;
  const memberIds = (type === 'group' ? chat.memberIds : NOBODY).join(' ');
  const locked = isProtected(chat);
  const canProfile = Boolean(onProfile && chat.live && type === 'group');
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

function useRowAbilities({ closed, onRetry, onReveal }: ChatScreenProps): RowAbilities {
  const isClosed = closed !== undefined;
  const canRetry = onRetry !== undefined;
  const canReveal = onReveal !== undefined;
  return useMemo(() => ({ isClosed, canRetry, canReveal }), [isClosed, canRetry, canReveal]);
}

function Top({ view, inputs }: { view: ChatView; inputs: ChatScreenProps }) {
  const picked = useChatState(view.state, (now) => now.picked);
  const { notice, banner, onBack } = inputs;
  const openMenu = () => {
    Keyboard.dismiss();
    view.state.patch({ isChatMenuOpen: true });
  };
  return (
    <HeaderBlock>
      {picked ? (
        <SelectionBar view={view} picked={picked} />
      ) : (
        <ChatHeader
          inputs={inputs}
          onBack={() => view.stepBack() || onBack()}
          onMenu={chatMenuActions(inputs).length > 0 ? openMenu : undefined}
        />
      )}
      <PinnedBar view={view} inputs={inputs} />
      {notice && <NoticeBar text={notice.text} onDismiss={notice.onDismiss} />}
      {banner}
    </HeaderBlock>
  );
}
