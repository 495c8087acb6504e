/** One option of a poll, with a bar behind it that shows its share of the voters. */
import { StyleSheet, View } from 'react-native';
import type { BubbleLook } from '#/chat/bubble/bubbleLook';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { alpha, radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Shows one option as a pressable row with three layers of information: the mark, the text and the
 * share. It keeps no state, so a press only calls `onPress`, and the mark and the bar change when
 * new props arrive. Two optional props carry meaning by their absence: without `percent` there is
 * no number and the bar has no width, and without `onPress` the row is disabled and gives no
 * feedback.
 */
interface PollOptionProps {
  text: string;
  look: BubbleLook;
  /**
   * Chooses between a square mark with the checkbox role and a round mark with the radio role.
   */
  multiple: boolean;
  isChosen: boolean;
  /** Undefined until the results are known. */
  percent?: number;
  /** Undefined while the user can't vote. */
  onPress?(): void;
  onLongPress?(): void;
}

/**
 * The spoken label includes the share once it is known, because the label replaces the texts
 * inside the row for a screen reader. Before that it is the option's text alone.
 */
export function PollOption(props: PollOptionProps) {
  const { text, look, multiple, isChosen, percent, onPress, onLongPress } = props;
  const t = useT();
  // Compared with undefined and not tested for truth, because 0 is a real result: an option
  // without votes shows "0%".
  const hasResult = percent !== undefined;
  // Spreading `false` adds nothing, so a mark that isn't chosen has only its border.
  const mark = { borderColor: look.accent, ...(isChosen && { backgroundColor: look.accent }) };
  return (
    <Tap
      role={multiple ? 'checkbox' : 'radio'}
      feedback={onPress ? look.feedback : 'none'}
      aria-label={hasResult ? t('shared.poll.option_a11y', { option: text, percent }) : text}
      aria-checked={isChosen}
      aria-disabled={!onPress}
      disabled={!onPress}
      onPress={onPress}
      onLongPress={onLongPress}
      delayLongPress={HOLD_MS}
      style={[styles.option, { borderColor: alpha(look.accent, 0.35) }]}
    >
      <View style={[styles.bar, { width: `${percent ?? 0}%`, backgroundColor: look.tint }]} />
      <View style={styles.content}>
        <View style={[styles.mark, !multiple && styles.round, mark]}>
          {isChosen && <Icon name="check" size={12} stroke={3.4} color={look.onAccent} />}
        </View>
        <AppText style={[styles.text, { color: look.ink }]}>{text}</AppText>
        {hasResult && (
          <AppText size="small" weight="600" style={[styles.percent, { color: look.ink }]}>
            {`${percent}%`}
          </AppText>
        )}
      </View>
    </Tap>
  );
}

/**
 * The bar is taken out of the layout and stretched from top to bottom, so it follows the height of
 * a text that wraps. It is rendered before the content and therefore lies behind it, and
 * `overflow` clips it to the rounded corners.
 */
const styles = StyleSheet.create({
  option: { borderWidth: 1, borderRadius: radius.md, overflow: 'hidden' },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0 },
  content: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
  },
  mark: {
    width: 18,
    height: 18,
    borderWidth: 2,
    borderRadius: radius.xs,
    alignItems: 'center',
    justifyContent: 'center',
  },
  round: { borderRadius: radius.pill },
  text: { flex: 1 },
  percent: { fontVariant: ['tabular-nums'] },
});
