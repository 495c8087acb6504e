/** The round button at the end of the composer and of the voice bar. */
import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { keepFocus } from '#/ui/controls/keepFocus';
import { isMistakenPress } from '#/ui/controls/mistakenPress';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * The caller chooses the icon, the label and the action together with the meaning, so they must be
 * changed together.
 */
export interface MainButtonProps {
  /** What a press does. Buttons with different meanings take each other's place. */
  meaning: 'send' | 'record' | 'sendVoice';
  icon: IconName;
  label: string;
  onPress(): void;
  disabled?: boolean;
}

/**
 * A press runs onPress only if isMistakenPress returns false for this meaning. Sending empties the
 * field, which can put the record button under the same finger, so a quick second tap could
 * otherwise start a recording.
 */
export function MainButton(props: MainButtonProps) {
  const { meaning, icon, label, onPress, disabled = false } = props;
  const { c } = useTheme();
  return (
    <Tap
      {...keepFocus}
      feedback="onFill"
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={() => isMistakenPress(meaning) || onPress()}
      hitSlop={4}
      style={[styles.button, { backgroundColor: disabled ? c.control : c.accent }]}
    >
      <Icon name={icon} size={20} stroke={2.2} color={disabled ? c['fg-3'] : c['accent-fg']} />
    </Tap>
  );
}

/**
 * The circle is 36 wide, and the hitSlop of 4 on both sides makes the touch area 44. Reduce one
 * and the other has to grow to keep that size.
 */
const styles = StyleSheet.create({
  button: {
    width: 36,
    height: 36,
    margin: space.xs,
    borderRadius: radius.pill,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
