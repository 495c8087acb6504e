/** The open chat. In the split layout it also shows a hint while no chat is open. */
import { StyleSheet, View } from 'react-native';
import { useAccount } from '#/app/account/useAccount';
import { useStorePart } from '#/base/store';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { OpenChat } from './OpenChat';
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

function NoChat() {
  const t = useT();
  const { c } = useTheme();
  const { navigation, features } = useAccount();
  const selected = useStorePart(navigation.state, ({ tab }) => tab);
  const { icon, title, body } = features.find(({ tab }) => tab?.id === selected)!.tab!.emptyPane;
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
