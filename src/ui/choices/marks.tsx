/** The drawings of a radio button and a checkbox, for rows that are the control themselves. */
import { StyleSheet, View } from 'react-native';
import { Icon } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

/**
 * The tone shows only while checked; an unchecked ring has the neutral field colour even with the
 * danger tone.
 */
export function RadioMark({
  checked,
  tone = 'accent',
}: {
  checked: boolean;
  tone?: 'accent' | 'danger';
}) {
  const { c } = useTheme();
  return (
    <View style={[styles.mark, styles.round, { borderColor: c[checked ? tone : 'field-line'] }]}>
      {checked && <View style={[styles.dot, styles.round, { backgroundColor: c[tone] }]} />}
    </View>
  );
}

export function CheckMark({ checked }: { checked: boolean }) {
  const { c } = useTheme();
  // Unchecked sets no background, so whatever lies behind the box shows through.
  const look = checked
    ? { borderColor: c.accent, backgroundColor: c.accent }
    : { borderColor: c['field-line'] };
  return (
    <View style={[styles.mark, look]}>
      {checked && <Icon name="check" size={14} stroke={3.2} color={c['accent-fg']} />}
    </View>
  );
}

/**
 * The round style must follow mark in the style arrays, because its radius replaces the one set
 * there. Inside the 2 wide border 16 remain, so the 10 wide dot has 3 free on each side.
 */
const styles = StyleSheet.create({
  mark: {
    width: 20,
    height: 20,
    borderWidth: 2,
    borderRadius: radius.xs,
    alignItems: 'center',
    justifyContent: 'center',
  },
  round: { borderRadius: radius.pill },
  dot: { width: 10, height: 10 },
});
