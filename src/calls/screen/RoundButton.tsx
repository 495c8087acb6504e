/** The round button of the call screen, with its caption below. */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { radius, space } from '#/ui/theme/tokens';
import { CallText, FAINT, night, WHITE } from './callLook';

/**
 * The keys are also the permitted values of `look`. The 'on' fill is white, so its icon has to be
 * dark, while the others carry a white icon.
 */
const FILLS = { plain: FAINT, on: WHITE, end: night['call-end'], accept: night['call-accept'] };

export interface RoundButtonProps {
  icon: IconName;
  label: string;
  /** Defaults to the label. */
  caption?: string;
  look?: keyof typeof FILLS;
  isBig?: boolean;
  /**
   * Only for a button that opens something. Left undefined, the button isn't announced as
   * expandable.
   */
  expanded?: boolean;
  onPress(): void;
}

/**
 * The label is what a screen reader says, and the caption is what is seen. A caption with a space
 * may take two lines, and one without stays on a single line. Either shrinks to 80% at most before
 * it is cut. The press handler is wrapped so that the caller's function doesn't receive the touch
 * event.
 */
export function RoundButton(props: RoundButtonProps) {
  const { icon, label, caption = label, look = 'plain', isBig, expanded, onPress } = props;
  const size = isBig ? 68 : 58;
  return (
    <Tap
      role="button"
      feedback="none"
      aria-label={label}
      aria-expanded={expanded}
      onPress={() => onPress()}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <View style={[styles.disc, { width: size, height: size, backgroundColor: FILLS[look] }]}>
        <Icon name={icon} size={isBig ? 30 : 26} color={look === 'on' ? night.bg : WHITE} />
      </View>
      <CallText
        size="meta"
        cap="chrome"
        // A single word on two lines would be broken instead of made smaller.
        numberOfLines={caption.includes(' ') ? 2 : 1}
        adjustsFontSizeToFit
        minimumFontScale={0.8}
        style={styles.caption}
      >
        {caption}
      </CallText>
    </Tap>
  );
}

/**
 * The buttons of a row share its width equally, up to 84 each.
 */
const styles = StyleSheet.create({
  button: { flex: 1, maxWidth: 84, alignItems: 'center', gap: space.sm },
  pressed: { opacity: 0.8 },
  disc: { alignItems: 'center', justifyContent: 'center', borderRadius: radius.pill },
  caption: { textAlign: 'center' },
});
