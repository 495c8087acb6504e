/** The marks between messages: day chips, system notices and the unread divider. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';

/** Chips have a nearly opaque fill, because any wallpaper may be behind them. */
const FILL_OPACITY = 0.9;

/**
 * `day` is shown as it comes, so the caller must pass finished text. The centring wrapper keeps
 * the button as narrow as its label; without it the whole width of the row would react to a press.
 * `hitSlop` then adds 10 on each side, because the pill itself is low.
 */
export function DayChip({ day, onPress }: { day: string; onPress(): void }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={styles.centred}>
      <Tap
        role="button"
        accessibilityHint={t('shared.jump.title')}
        onPress={onPress}
        hitSlop={10}
        style={[styles.pill, { backgroundColor: alpha(c.raised, FILL_OPACITY) }]}
      >
        <AppText size="meta" tone="fg-2" weight="500" style={styles.text}>
          {day}
        </AppText>
      </Tap>
    </View>
  );
}

/**
 * Looks like a day chip but has no `Tap`, so it can't be pressed. `styles.notice` must come after
 * `styles.centred` in the array, because the later style wins and replaces both vertical margins.
 */
export function SystemNotice({ text }: { text: string }) {
  const { c } = useTheme();
  return (
    <View style={[styles.centred, styles.notice]}>
      <View style={[styles.pill, { backgroundColor: alpha(c.raised, FILL_OPACITY) }]}>
        <AppText size="meta" tone="fg-2" style={styles.text}>
          {text}
        </AppText>
      </View>
    </View>
  );
}

/**
 * `accessible` joins the lines and the pill into one element, which a screen reader announces by
 * its label. The label and the visible text are the same string, so they can't differ. A count of
 * 0 isn't handled here and would be drawn like any other.
 */
export function UnreadDivider({ count }: { count: number }) {
  const t = useT();
  const { c } = useTheme();
  const text = t('web.chat.unreadDivider', { count });
  // One element is used on both sides of the pill. Each copy has `flex: 1`, so the two share the
  // remaining width equally and the pill stays in the middle.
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

/**
 * Holds only what doesn't depend on the theme. The colours are added inline, since they come from
 * `useTheme` during a render.
 */
const styles = StyleSheet.create({
  centred: {
    alignItems: 'center',
    marginTop: space.lg,
    marginBottom: space.xs,
    paddingHorizontal: space.xxl,
  },
  // Tighter, because several notices often follow one another.
  notice: { marginTop: space.sm, marginBottom: space.xxs },
  pill: {
    borderRadius: radius.lg,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    overflow: 'hidden',
  },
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
