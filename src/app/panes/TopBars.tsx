/** The bars above both panes: those of the features, then the one about the connection. */

import { createElement, type ReactNode } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import { useStorePart } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { useMaintenance } from '#/net/notices/useMaintenance';
import { ConnectionBar } from '#/ui/frame/ConnectionBar';
import { useConnectionState } from '#/ui/frame/connectionState';
import type { TabId } from '#/ui/frame/TabBar';
import { useEachFeature } from './eachFeature';

/**
 * A bar is a function of the top inset, because only `TopBars` knows which bar comes first.
 */
type Bar = (top: number) => ReactNode;

export function useTopBars(isSplit: boolean, chat: ChatRow | undefined): Bar[] {
  const bars = useEachFeature((feature) => feature.useBar);
  // The connection's hook is called on every render and its result filtered afterwards; calling it
  // only when needed would break the order of hooks.
  return [...bars, useConnectionBar(isSplit, chat)].filter((bar) => bar !== undefined);
}

export function TopBars({ bars }: { bars: Bar[] }) {
  const { top } = useSafeAreaInsets();
  // Only the first bar gets the inset: with 47 and two bars they receive 47 and 0. Passing the
  // bars as separate children spares them keys.
  return createElement(View, null, ...bars.map((bar, index) => bar(index === 0 ? top : 0)));
}

/**
 * Contacts count only while not live, settings never, and other tabs always.
 */
const listShowsState = (tab: TabId, isLive: boolean) =>
  tab === 'contacts' ? !isLive : tab !== 'settings';
/**
 * A removed chat or a space doesn't count, so the bar may appear above it.
 */
const chatShowsState = (chat?: ChatRow) =>
  chat !== undefined && !chat.removed && chat.type !== 'space';

/** Hidden while a list or a chat on screen already shows the connection's state. */
function useConnectionBar(isSplit: boolean, chat: ChatRow | undefined): Bar | undefined {
  const { userId, navigation } = useAccount();
  const { live, offline, resume } = useLiveChats();
  const tab = useStorePart(navigation.state, (state) => state.tab);
  const { left, right } = useSafeAreaInsets();
  const maintenance = useMaintenance();
  const status = offline ? 'offline' : live ? 'online' : 'unknown';
  const { state, retry } = useConnectionState(userId ? status : 'unknown', resume, userId);
  if (!state || maintenance.on) return undefined;
  // In the split layout with `settings` selected and a space open, neither side counts and the bar
  // shows. With `chats` selected it stays hidden, except for `restored`.
  const isShownBelow = chatShowsState(chat) || ((isSplit || !chat) && listShowsState(tab, live));
  if (isShownBelow && state !== 'restored') return undefined;
  return (top) => (
    <ConnectionBar state={state} top={top} left={left} right={right} onRetry={retry} />
  );
}
