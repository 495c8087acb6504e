/** One call of the log: it opens the chat, calls back, and is removed by a long press. */
import { StyleSheet } from 'react-native';
import type { ChatId } from '#/base/ids';
import type { CallLogRow } from '#/calls/rules/callLogRows';
import type { StartCall } from '#/calls/types';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Row } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';

export interface CallRowProps {
  row: CallLogRow;
  chat?: ChatRow;
  onCall: StartCall;
  onOpen(chatId: ChatId): void;
  onForget?(callId: string): void;
}

const DIRECTIONS = {
  missed: { icon: 'phoneMissed', text: 'shared.callLog.missed' },
  in: { icon: 'phoneIncoming', text: 'shared.callLog.dirIn' },
  out: { icon: 'phoneOutgoing', text: 'shared.callLog.dirOut' },
} as const;

export function CallRow({ row, chat, onCall, onOpen, onForget }: CallRowProps) {
  const t = useT();
  const { c } = useTheme();
  const { name, hue, label, duration } = row;
  const direction = DIRECTIONS[row.dir] ?? DIRECTIONS.out;
  const tone = row.bad ? 'danger' : 'fg-2';
  const isVideo = row.mode === 'video';
  const remove = t('shared.callLog.remove');

  async function forget() {
    const question = t('shared.callLog.removeConfirm');
    if (await confirmAsk(remove, question, remove, { destructive: true })) onForget?.(row.id);
  }

  return (
    <PersonRow
      person={{ name, hue, photo: chat?.photo }}
      subtitle={
        <Row gap="xs">
          <Icon name={direction.icon} size={15} color={c[tone]} />
          <AppText size="small" tone={tone} style={styles.line}>
            {duration ? `${label} · ${duration}` : label}
          </AppText>
        </Row>
      }
      label={[name, t(direction.text), label, duration].filter(Boolean).join(', ')}
      hint={chat && t('mob.calls.openChat', { name })}
      onPress={chat && (() => onOpen(chat.id))}
      onLongPress={onForget && forget}
      longPressLabel={onForget && remove}
      actions={
        chat && (
          <IconButton
            icon={isVideo ? 'video' : 'phone'}
            color={c.accent}
            label={t('mob.calls.callPerson', { name })}
            onPress={() => onCall(chat.id, row.group ? 'group' : row.mode, isVideo)}
          />
        )
      }
    />
  );
}

const styles = StyleSheet.create({ line: { flexShrink: 1 } });
