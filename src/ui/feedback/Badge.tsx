/** Small pills that show a state or a count. */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';

export interface BadgeProps {
  label: string;
  tone?: 'neutral' | 'accent' | 'success' | 'warn' | 'danger';
}

export function Badge({ label, tone = 'neutral' }: BadgeProps) {
  const { c } = useTheme();
  const dot = tone === 'neutral' || tone === 'accent' ? undefined : c[tone];
  const fill = dot ? alpha(dot, 0.12) : c[tone === 'accent' ? 'accent-soft' : 'control'];
  return (
    // The outer row keeps the pill from stretching in a column, without moving it in a row.
    <View style={styles.holder}>
      <View style={[styles.badge, { backgroundColor: fill }]}>
        {dot && <View style={[styles.dot, { backgroundColor: dot }]} />}
        <AppText
          size="meta"
          weight="600"
          cap="chrome"
          tone={dot ? 'fg' : tone === 'accent' ? 'accent' : 'fg-2'}
          style={styles.label}
        >
          {label}
        </AppText>
      </View>
    </View>
  );
}

const MAX_COUNT = 99;

export interface CountBadgeProps {
  count: number;
  muted?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** Renders nothing for zero. */
export function CountBadge({ count, muted, style }: CountBadgeProps) {
  const { c } = useTheme();
  if (count <= 0) return null;
  return (
    <View style={[styles.count, { backgroundColor: c[muted ? 'fg-3' : 'accent'] }, style]}>
      <AppText
        size="caption"
        weight="700"
        cap="chrome"
        tone="accent-fg"
        // Where there is little room, a browser would put each digit on a line of its own.
        numberOfLines={1}
        style={styles.digits}
      >
        {count > MAX_COUNT ? `${MAX_COUNT}+` : count}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  // In a row that wraps, a long label would otherwise be cut off at the edge.
  holder: { flexDirection: 'row', maxWidth: '100%' },
  badge: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.sm,
    paddingVertical: space.xxs,
    borderRadius: radius.pill,
  },
  label: { flexShrink: 1 },
  dot: { width: 7, height: 7, borderRadius: radius.pill },
  count: {
    minWidth: 20,
    minHeight: 20,
    paddingHorizontal: space.xs + space.xxs,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digits: { fontVariant: ['tabular-nums'] },
});
