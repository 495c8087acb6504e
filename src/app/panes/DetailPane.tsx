/** The open chat; beside the list also the place where one would be. */
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { createConversation } from '#/app/shell/conversation';
import { useLiveChats, useShell } from '#/app/shell/shell';
import { useStore, useStorePart } from '#/base/store';
import { ChatScreen } from '#/chat/ChatScreen';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import type { TabId } from '#/ui/frame/TabBar';
import { useTheme } from '#/ui/theme/theme';
import { PaneInsets } from './PaneInsets';

export function DetailPane({ chat, split }: { chat?: ChatRow; split: boolean }) {
  const { c } = useTheme();
  return (
    <View style={[split ? styles.beside : styles.over, { backgroundColor: c.surface }]}>
      <PaneInsets without="left" when={split}>
        {chat ? <OpenChat key={chat.id} chat={chat} /> : <NoChat />}
      </PaneInsets>
    </View>
  );
}

function OpenChat({ chat }: { chat: ChatRow }) {
  const shell = useShell();
  const { chats, navigation, notices, session } = shell;
  const conversation = useMemo(() => createConversation(shell, chat.id), [shell, chat.id]);
  const { unreadAtOpen, jumpToId } = useStore(navigation.state);
  const forwardTo = useStore(chats);
  const notice = conversation.noticeIn(useStore(notices));
  const { offline } = useLiveChats();
  const isSignedIn = useStorePart(session.state, ({ userId }) => userId !== undefined);
  if (chat.removed) return <ChatScreen chat={chat} {...conversation.closedFor(chat)} />;
  return (
    <ChatScreen
      chat={chat}
      unreadAtOpen={unreadAtOpen}
      jumpToId={jumpToId}
      onJumped={navigation.jumped}
      offline={isSignedIn && offline}
      notice={notice}
      forwardTo={forwardTo}
      {...conversation.actionsFor(chat)}
    />
  );
}

type Hint = readonly [icon: IconName, title: string, body: string];

const CHOOSE: Hint = ['chat', 'web.chat.empty.title', 'web.chat.empty.body'];
const HINTS: Partial<Record<TabId, Hint>> = {
  contacts: ['people', 'mob.split.contactsTitle', 'mob.split.contactsBody'],
  settings: ['gear', 'mob.split.settingsTitle', 'mob.split.settingsBody'],
};

function NoChat() {
  const t = useT();
  const { c } = useTheme();
  const tab = useStorePart(useShell().navigation.state, (state) => state.tab);
  const [icon, title, body] = HINTS[tab] ?? CHOOSE;
  return (
    <View style={[styles.empty, { backgroundColor: c['chat-bg'] }]}>
      <View style={[styles.badge, { backgroundColor: c['surface-3'] }]}>
        <Icon name={icon} size={30} color={c['fg-3']} />
      </View>
      <AppText role="heading" size="heading" weight="600" style={styles.centred}>
        {t(title)}
      </AppText>
      <AppText size="input" tone="fg-2" cap="none" style={[styles.centred, styles.body]}>
        {t(body)}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  beside: { flex: 1 },
  over: StyleSheet.absoluteFill,
  empty: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  badge: {
    width: 72,
    height: 72,
    borderRadius: 36,
    marginBottom: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  centred: { textAlign: 'center' },
  body: { maxWidth: 360, lineHeight: 22 },
});
