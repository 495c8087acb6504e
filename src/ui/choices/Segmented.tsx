/** Two to four short choices side by side, of which one is selected. */
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

export interface SegmentedProps<V> {
  /**
   * The string form of each value is the React key, so values must differ as strings: 1 and '1' in
   * one list would clash. A disabled flag here blocks a single segment; there is no switch for the
   * whole group.
   */
  options: readonly { value: V; label: string; icon?: IconName; disabled?: boolean }[];
  value: V | undefined;
  onChange(value: V): void;
  /** Names the group for screen readers. */
  label?: string;
  /** The choice switches what is shown below it, instead of setting a value. */
  tabs?: boolean;
}

/**
 * Holds no selection of its own. A press only calls onChange, and the highlight moves once the
 * parent passes the new value back. Pressing the selected segment calls onChange again, so the
 * handler must tolerate a repeat.
 */
export function Segmented<V>({ options, value, onChange, label, tabs }: SegmentedProps<V>) {
  const { c } = useTheme();
  return (
    <View
      role={tabs ? 'tablist' : 'radiogroup'}
      aria-label={label}
      style={[styles.track, { backgroundColor: c['surface-3'] }]}
    >
      {options.map((option) => {
        // Strict equality: object values must be the same reference as in options, and a value
        // that matches no option leaves every segment unselected.
        const isOn = option.value === value;
        const isOff = !!option.disabled;
        // One token serves both the icon, through c, and the label, through AppText, so the two
        // always change colour together.
        const tone = isOn ? 'fg' : 'fg-2';
        return (
          <Tap
            key={String(option.value)}
            role={tabs ? 'tab' : 'radio'}
            aria-label={option.label}
            {...(tabs ? { 'aria-selected': isOn } : { 'aria-checked': isOn })}
            aria-disabled={isOff}
            disabled={isOff}
            hitSlop={space.xxs}
            onPress={() => onChange(option.value)}
            style={[
              styles.segment,
              isOff && styles.dimmed,
              isOn && [styles.raised, { backgroundColor: c.raised }],
            ]}
          >
            {option.icon && <Icon name={option.icon} size={18} color={c[tone]} />}
            <AppText weight="600" tone={tone} style={styles.label}>
              {option.label}
            </AppText>
          </Tap>
        );
      })}
    </View>
  );
}

/**
 * Segments are at least 72 wide and grow to fill their line. Four of them need 288 plus the
 * track's padding; in a narrower track the last ones wrap and stretch across the next line.
 */
const styles = StyleSheet.create({
  track: { flexDirection: 'row', flexWrap: 'wrap', padding: space.xs, borderRadius: radius.md },
  segment: {
    flexGrow: 1,
    minWidth: 72,
    maxWidth: '100%',
    minHeight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingHorizontal: space.sm,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  raised: { boxShadow: '0 1px 3px rgba(8,10,20,0.16)' },
  label: { flexShrink: 1, textAlign: 'center' },
  dimmed: { opacity: 0.5 },
});
