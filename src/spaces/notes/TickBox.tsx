/** The box in front of a checklist line or a task. The text beside it is a control of its own. */
import { StyleSheet } from 'react-native';
import { CheckMark } from '#/ui/choices/marks';
import { Tap } from '#/ui/controls/Tap';
import { radius, TOUCH } from '#/ui/theme/tokens';

export const struckThrough = { textDecorationLine: 'line-through' } as const;

export interface TickBoxProps {
  label: string;
  checked: boolean;
  disabled: boolean;
  onPress(): void;
}

export function TickBox({ label, checked, disabled, onPress }: TickBoxProps) {
  return (
    <Tap
      role="checkbox"
      aria-label={label}
      aria-checked={checked}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={[styles.box, disabled && styles.dimmed]}
    >
      <CheckMark checked={checked} />
    </Tap>
  );
}

const styles = StyleSheet.create({
  box: {
    width: TOUCH,
    height: TOUCH,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
  dimmed: { opacity: 0.55 },
});
