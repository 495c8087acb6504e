/** The delivery state of an own message: a clock, ticks, or a failure badge that can be pressed. */

import { StyleSheet, Text, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { MessageRow, MessageStatus } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconProps } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { statusText } from './bubbleAccessibility';

/**
 * Partial, because `failed` has no mark here and is shown as a badge. `delivered` and `read` share
 * an icon and differ in stroke and colour.
 */
const MARKS: Partial<Record<MessageStatus, IconProps>> = {
  sending: { name: 'clock', size: 13, stroke: 2.2 },
  sent: { name: 'check', size: 15, stroke: 2.2 },
  delivered: { name: 'checkDouble', size: 17, stroke: 2 },
  read: { name: 'checkDouble', size: 17, stroke: 2.5 },
};

export interface StatusMarkProps {
  m: MessageRow;
  color: string;
  readColor: string;
  onRetry?(): void;
  onFailed?(): void;
}

/**
 * The order matters. An unopened message can still have the status `sent`, so it is tested before
 * the status, or its ticks would hide the problem. The two troubles also lead to different
 * callbacks: `onRetry` for an unopened message, `onFailed` for a failed one.
 */
export function StatusMark({ m, color, readColor, onRetry, onFailed }: StatusMarkProps) {
  if (m.unopened) return <Unopened m={m} onPress={onRetry} />;
  if (m.status === 'failed') return <Failed m={m} onPress={onFailed} />;
  // The status is optional; a message without one shows nothing.
  const mark = m.status && MARKS[m.status];
  if (!mark) return null;
  return (
    <View role="img" aria-label={statusText(m)}>
      <Icon {...mark} color={m.status === 'read' ? readColor : color} />
    </View>
  );
}

interface TroubleProps {
  m: MessageRow;
  onPress?(): void;
}

/**
 * The pill has room for a short text only, so the label takes the full explanation from
 * `statusText`. Without `onPress` it stays visible but disabled.
 */
function Unopened({ m, onPress }: TroubleProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      feedback="onFill"
      aria-label={statusText(m)}
      disabled={!onPress}
      onPress={onPress}
      hitSlop={10}
      style={[styles.pill, { backgroundColor: c.danger }]}
    >
      <Icon name="alertCircle" size={13} stroke={2.2} color={c['danger-fg']} />
      <AppText size="caption" cap="chrome" weight="600" tone="danger-fg">
        {t('mob.bubble.unopened')}
      </AppText>
    </Tap>
  );
}

/**
 * The label tells a refused message from one that merely failed, which the badge itself doesn't
 * show. The badge is 20 wide and high, and the slop brings it to 48. Its "!" ignores the system's
 * font scaling, as a larger one would be clipped by the fixed size.
 */
function Failed({ m, onPress }: TroubleProps) {
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      feedback="onFill"
      aria-label={statusText(m)}
      disabled={!onPress}
      onPress={onPress}
      hitSlop={14}
      style={[styles.badge, { backgroundColor: c.danger }]}
    >
      <Text allowFontScaling={false} style={[styles.badgeText, { color: c['danger-fg'] }]}>
        {'!'}
      </Text>
    </Tap>
  );
}

/**
 * The heights are fixed, so larger text needs larger values here. The badge's line height of 18
 * has to stay within its 20.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    height: 22,
    paddingHorizontal: space.sm,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  badge: {
    width: 20,
    height: 20,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  badgeText: { fontSize: 13, lineHeight: 18, fontWeight: '700' },
});
