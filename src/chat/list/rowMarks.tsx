/** What stands between messages: days, the unread divider, notices of the system. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';

/** On a fill of its own, because any wallpaper may lie behind it. */
function Pill({ text, isHeading }: { text: string; isHeading?: boolean }) {
  const { c } = useTheme();
  return (
    <View style={[styles.centred, !isHeading && styles.notice]}>
      <View style={[styles.pill, { backgroundColor: alpha(c.raised, 0.9) }]}>
        <AppText
          size="meta"
          tone="fg-2"
          weight={isHeading ? '500' : undefined}
          heading={isHeading ? 2 : undefined}
          style={styles.text}
        >
          {text}
        </AppText>
      </View>
    </View>
  );
}

export const DayChip = ({ day }: { day: string }) => <Pill text={day} isHeading />;

export const SystemNotice = ({ text }: { text: string }) => <Pill text={text} />;

export function UnreadDivider({ count }: { count: number }) {
  const t = useT();
  const { c } = useTheme();
  const text = t('web.chat.unreadDivider', { count });
  const line = <View style={[styles.line, { backgroundColor: alpha(c.accent, 0.3) }]} />;
  return (
    <View accessible role="separator" aria-label={text} style={styles.divider}>
      {line}
      <View style={[styles.pill, { backgroundColor: c['accent-soft'] }]}>
        <AppText size="meta" tone="accent" weight="600">
          {text}
        </AppText>
      </View>
      {line}
    </View>
  );
}

const styles = StyleSheet.create({
  centred: {
    alignItems: 'center',
    marginTop: space.lg,
    marginBottom: space.xs,
    paddingHorizontal: space.xxl,
  },
  // Several often follow one another.
  notice: { marginTop: space.sm, marginBottom: space.xxs },
  pill: { borderRadius: radius.lg, paddingHorizontal: space.md, paddingVertical: space.xs },
  text: { textAlign: 'center' },
  divider: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    marginTop: space.lg,
    marginBottom: space.xs,
    paddingHorizontal: space.lg,
  },
  line: { flex: 1, height: 1 },
});
