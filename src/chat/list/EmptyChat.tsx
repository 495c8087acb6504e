/** What an open conversation says while it has no messages. */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { historyElsewhere } from '#/model/chats/chatRules';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';

export interface EmptyChatProps {
  icon: IconName;
  title?: string;
  body: string;
  children?: ReactNode;
}

export function EmptyChat({ icon, title, body, children }: EmptyChatProps) {
  const { c } = useTheme();
  return (
    <ScrollView
      style={styles.fill}
      contentContainerStyle={styles.block}
      keyboardShouldPersistTaps="handled"
    >
      <Icon name={icon} size={40} stroke={1.4} color={c['fg-3']} />
      {title && (
        <AppText role="heading" size="lead" weight="600" style={styles.text}>
          {title}
        </AppText>
      )}
      <AppText tone="fg-2" cap="none" style={styles.text}>
        {body}
      </AppText>
      {children}
    </ScrollView>
  );
}

/** Nothing until it is known that the conversation is empty. */
export function EmptyState({ chat, onGetHistory }: { chat: ChatRow; onGetHistory?(): void }) {
  const t = useT();
  if (historyElsewhere(chat)) {
    return (
      <EmptyChat
        icon="devices"
        title={t('shared.history.deviceOnlyTitle')}
        body={t('shared.history.deviceOnlyBody')}
      >
        {onGetHistory && <Button label={t('shared.historySend.get')} onPress={onGetHistory} />}
      </EmptyChat>
    );
  }
  if (!chat.empty || !chat.live) return null;
  return chat.type === 'channel' ? (
    <EmptyChat icon="channel" body={t('mob.chat.emptyChannel')} />
  ) : (
    <EmptyChat icon="chat" body={t('mob.chat.emptyNew')} />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  block: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 32,
  },
  text: { maxWidth: 340, textAlign: 'center' },
});
