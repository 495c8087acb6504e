/** One call of the log: it opens the chat, calls back, and is removed by a long press. */
import { memo } from 'react';
import { StyleSheet } from 'react-native';
import type { ChatId } from '#/base/ids';
import type { CallLogRow } from '#/calls/rules/callLogRows';
import type { StartCall } from '#/calls/types';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Row } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';

export interface CallRowProps {
  row: CallLogRow;
  /** The row skips rendering only while these stay the same functions. */
  onCall: StartCall;
  onOpen(chatId: ChatId): void;
  onForget?(callId: string): void;
}

/**
 * The text is read out in the row's label only; on screen the icon alone tells the direction.
 */
const DIRECTIONS = {
  missed: { icon: 'phoneMissed', text: 'shared.callLog.missed' },
  in: { icon: 'phoneIncoming', text: 'shared.callLog.dirIn' },
  out: { icon: 'phoneOutgoing', text: 'shared.callLog.dirOut' },
} as const;

/**
 * Without a chatId the row can't be opened or called back, so its press, hint and call button all
 * drop out; without onForget the long press does. Calling back passes the video flag apart from
 * the mode, because a group's mode is "group" for both kinds: a group voice call gives ("group",
 * false), and leaving out the flag would make it a video call.
 */
export const CallRow = memo(function CallRow({ row, onCall, onOpen, onForget }: CallRowProps) {
  const t = useT();
  const { c } = useTheme();
  const { name, hue, photo, chatId, label, duration } = row;
  // A direction that the table lacks is shown as an outgoing call.
  const direction = DIRECTIONS[row.dir] ?? DIRECTIONS.out;
  const tone = row.bad ? 'danger' : 'fg-2';
  const isVideo = row.mode === 'video';
  const remove = t('shared.callLog.remove');

  // The row removes nothing from the list itself: after a confirmed question it hands its id to
  // onForget, and the list changes when new rows come in.
  async function forget() {
    const question = t('shared.callLog.removeConfirm');
    if (await confirmAsk(remove, question, remove, { destructive: true })) onForget?.(row.id);
  }

  return (
    <PersonRow
      person={{ name, hue, photo }}
      subtitle={
        <Row gap="xs">
          <Icon name={direction.icon} size={15} color={c[tone]} />
          <AppText size="small" tone={tone} style={styles.line}>
            {duration ? `${label} · ${duration}` : label}
          </AppText>
        </Row>
      }
      label={[name, t(direction.text), label, duration].filter(Boolean).join(', ')}
      hint={chatId && t('mob.calls.openChat', { name })}
      onPress={chatId && (() => onOpen(chatId))}
      onLongPress={onForget && forget}
      longPressLabel={onForget && remove}
      actions={
        chatId && (
          <IconButton
            icon={isVideo ? 'video' : 'phone'}
            color={c.accent}
            label={t('mob.calls.callPerson', { name })}
            onPress={() => onCall(chatId, row.group ? 'group' : row.mode, isVideo)}
          />
        )
      }
    />
  );
});

/**
 * Lets a long text shrink beside the icon instead of running out of the row.
 */
const styles = StyleSheet.create({ line: { flexShrink: 1 } });
