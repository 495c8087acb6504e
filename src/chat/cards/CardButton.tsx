/** The full-width button at the foot of a card, in the colours of its bubble. */
import { StyleSheet } from 'react-native';
import type { BubbleLook } from '#/chat/bubble/bubbleLook';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { Tap, type TapProps } from '#/ui/controls/Tap';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

interface CardButtonProps extends Omit<TapProps, 'style' | 'children'> {
  look: BubbleLook;
  text: string;
}

/**
 * The caller's props are spread after the defaults, so they win: the location card turns the role
 * into a link this way. The style comes after the spread and is left out of the props' type,
 * because the button sets it itself.
 */
export function CardButton({ look, text, ...tap }: CardButtonProps) {
  return (
    <Tap
      role="button"
      feedback={look.feedback}
      delayLongPress={HOLD_MS}
      {...tap}
      style={[styles.button, { backgroundColor: look.tint }, tap.disabled && styles.dimmed]}
    >
      <AppText weight="600" style={[styles.text, { color: look.accent }]}>
        {text}
      </AppText>
    </Tap>
  );
}

/**
 * A minimum height, not a fixed one, lets the button grow when its text needs more than one line.
 */
const styles = StyleSheet.create({
  button: {
    minHeight: TOUCH,
    justifyContent: 'center',
    paddingHorizontal: space.md,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  text: { textAlign: 'center' },
  dimmed: { opacity: 0.6 },
});
