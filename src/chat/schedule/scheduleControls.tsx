/** The two ways to the schedule sheets: the composer's button, and the bar that counts waiting messages. */
import { StyleSheet } from 'react-native';
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import { canSend } from '#/chat/composer/composerSending';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Opens the two schedule sheets from the chat screen, each through `openSheet` with its kind. The
 * button leads to choosing a time and appears only when the chat allows scheduling and the
 * composer has something to send. The bar leads to the list of waiting messages and depends on the
 * chat's own count, not on that ability, so messages already waiting stay within reach. Neither
 * keeps state.
 */
export function ScheduleButton() {
  const t = useT();
  const { openSheet } = useChatView();
  const isAllowed = abilitiesIn(useChatProps().chat).schedule;
  // While a message is being edited, the composer's text is a correction and not a new message, so
  // it can't be scheduled.
  const hasText = useChatState((now) => !now.editing && canSend(now));
  if (!isAllowed || !hasText) return null;
  return (
    <IconButton
      icon="calendarClock"
      size={20}
      label={t('shared.schedule.button')}
      onPress={() => openSheet({ kind: 'schedule' })}
    />
  );
}

/**
 * One failed message is enough to change the whole bar: the failure text replaces the count, and
 * the icon and the text turn to the danger color.
 */
export function ScheduledBar() {
  const t = useT();
  const { c } = useTheme();
  const { openSheet } = useChatView();
  const { scheduled: n, scheduleFailed, removed } = useChatProps().chat;
  // Covers a count that is undefined as well as 0, so the bar takes no space when nothing waits.
  if (removed || !n) return null;
  const tone = scheduleFailed ? 'danger' : 'accent';
  return (
    <Tap
      role="button"
      onPress={() => openSheet({ kind: 'scheduled' })}
      style={[styles.bar, { backgroundColor: c.surface, borderColor: c.divider }]}
    >
      <Icon name="calendarClock" size={18} color={c[tone]} />
      <AppText weight="600" tone={tone} style={styles.text}>
        {scheduleFailed ? t('shared.schedule.barFailed') : t('shared.schedule.bar', { n })}
      </AppText>
      <Icon name="chevronRight" size={18} color={c['fg-3']} />
    </Tap>
  );
}

/**
 * The text takes the free width, which pushes the chevron to the far edge.
 */
const styles = StyleSheet.create({
  bar: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    marginBottom: space.sm,
    paddingHorizontal: space.lg,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  text: { flex: 1 },
});
