/**
 * The bar above both panes that tells how the connection stands. It keeps quiet while a list or a
 * chat on screen says the same itself.
 */
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useLiveChats, useShell } from '#/app/shell/shell';
import { useStorePart } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { useMaintenance } from '#/net/notices/useMaintenance';
import { ConnectionBar } from '#/ui/frame/ConnectionBar';
import { type ConnectionNotice, useConnectionState } from '#/ui/frame/connectionState';
import type { TabId } from '#/ui/frame/TabBar';

interface Bar {
  state: ConnectionNotice;
  retry(): void;
}

/**
 * The chats tab always counts as telling the state, contacts only while not live, and other tabs
 * never.
 */
const listTells = (tab: TabId, isLive: boolean) =>
  tab === 'chats' || (tab === 'contacts' && !isLive);

/**
 * All hooks run before the first return, so their order stays the same whether or not there is a
 * bar.
 */
export function useTopBar(isSplit: boolean, chat: ChatRow | undefined): Bar | undefined {
  const { session, navigation } = useShell();
  const { live, offline, resume } = useLiveChats();
  const userId = useStorePart(session.state, (state) => state.userId);
  const tab = useStorePart(navigation.state, (state) => state.tab);
  const maintenance = useMaintenance();
  // Offline wins over live when both are set.
  const status = offline ? 'offline' : live ? 'online' : 'unknown';
  const bar = useConnectionState(userId ? status : 'unknown', resume, userId);
  if (!bar.state || maintenance.on) return undefined;
  // An open chat tells the state unless it was removed. The list counts only when visible: on a
  // phone with a removed chat open it is covered, so the bar appears.
  const isToldBelow =
    (chat !== undefined && !chat.removed) || ((isSplit || !chat) && listTells(tab, live));
  // `restored` is shown even when the screen below tells the state.
  return bar.state === 'restored' || !isToldBelow ? bar : undefined;
}

/**
 * Reports its measured height after each layout change, so the caller can follow it.
 */
export function TopBar({ state, retry, onHeight }: Bar & { onHeight(height: number): void }) {
  const { top, left, right } = useSafeAreaInsets();
  return (
    <View onLayout={({ nativeEvent }) => onHeight(nativeEvent.layout.height)}>
      <ConnectionBar state={state} top={top} left={left} right={right} onRetry={retry} />
    </View>
  );
}
