/** The open chat. In the split layout it also shows a hint while no chat is open. */

import { useLayoutEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAccount } from '#/app/account/useAccount';
import { useStorePart } from '#/base/store';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { leadFocusInto } from '#/ui/keyboard/leadFocusInto';
import { useTheme } from '#/ui/theme/theme';
import { OpenChat } from './OpenChat';
import { PaneInsets } from './PaneInsets';

/**
 * `MainScreen` mounts this without a chat only in the split layout. Another chat id mounts a new
 * `OpenChat`, so no state passes from one chat to the next.
 */
export function DetailPane({ chat, split }: { chat?: ChatRow; split: boolean }) {
  const { c } = useTheme();
  const pane = useRef<View>(null);
  const chatId = chat?.id;
  // It depends on the id and not the row, so an update to the same chat doesn't move the focus
  // again. As a layout effect it runs once the new chat is in place, with the ref already set.
  useLayoutEffect(() => {
    if (chatId) leadFocusInto(pane.current);
  }, [chatId]);
  return (
    <View ref={pane} style={[split ? styles.beside : styles.over, { backgroundColor: c.surface }]}>
      <PaneInsets without="left" when={split}>
        {chat ? <OpenChat key={chat.id} chat={chat} /> : <NoChat />}
      </PaneInsets>
    </View>
  );
}

function NoChat() {
  const t = useT();
  const { c } = useTheme();
  const { navigation, features } = useAccount();
  const selected = useStorePart(navigation.state, ({ tab }) => tab);
  // Relies on the selected tab belonging to some feature; an id that none of them has would throw
  // here.
  const { icon, title, body } = features.find(({ tab }) => tab?.id === selected)!.tab!.emptyPane;
  return (
    <View style={[styles.beside, { backgroundColor: c['chat-bg'] }]}>
      <EmptyState icon={icon} title={t(title)} hint={t(body)} />
    </View>
  );
}

const styles = StyleSheet.create({ beside: { flex: 1 }, over: StyleSheet.absoluteFill });
