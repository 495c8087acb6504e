/** One waiting message: its text, when it is sent or why it was not, and its buttons. */
import { StyleSheet, View } from 'react-native';
import { scheduleFailedKey } from '#/engine/schedule/scheduleRules';
import { useT } from '#/i18n/t';
import { splitPreview } from '#/model/bodies/linkPreview';
import type { ScheduledMessage } from '#/net/types';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { Card } from '#/ui/layout/Card';
import { whenText } from './sendTime';

/**
 * Presents a waiting message and reports presses, without keeping state or sending requests
 * itself. The line under the text depends on `m.failed`: it gives either the time of sending or
 * the reason for the failure, with a note that the message was kept. All three buttons are
 * disabled while `busy` is set.
 */
interface ScheduledCardProps {
  m: ScheduledMessage;
  busy: boolean;
  /** The next press on the delete button deletes. */
  isArmed: boolean;
  /**
   * Called on each press, the first as well as the second. The parent tells them apart and sets
   * `isArmed`.
   */
  onDelete(): void;
  onEdit(): void;
  onSendNow(): void;
}

/**
 * Only the label of the delete button changes when it is armed. The text is cut at four lines
 * here; the editor that takes the card's place has all of it.
 */
export function ScheduledCard({
  m,
  busy,
  isArmed,
  onDelete,
  onEdit,
  onSendNow,
}: ScheduledCardProps) {
  const t = useT();
  return (
    <Card>
      <AppText size="input" numberOfLines={4}>
        {splitPreview(m.body).text}
      </AppText>
      <AppText size="small" tone={m.failed ? 'danger' : 'fg-2'}>
        {m.failed
          ? `${t(scheduleFailedKey(m.failed))} ${t('shared.schedule.failedKept')}`
          : t('shared.schedule.sendsAt', { time: whenText(new Date(m.sendAt)) })}
      </AppText>
      <View style={styles.buttons}>
        <TextButton
          tone="danger"
          label={t(isArmed ? 'shared.schedule.deleteAgain' : 'shared.schedule.delete')}
          disabled={busy}
          onPress={onDelete}
        />
        <TextButton label={t('shared.schedule.edit')} disabled={busy} onPress={onEdit} />
        <TextButton label={t('shared.schedule.sendNow')} disabled={busy} onPress={onSendNow} />
      </View>
    </Card>
  );
}

/**
 * The buttons wrap onto a further line when translated labels are too long for one.
 */
const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end' },
});
