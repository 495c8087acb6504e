/** One choice out of a few. */
import { StyleSheet, View } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { AppText } from './AppText';
import { Tap } from './Tap';

export interface OptionListProps<V> {
  /**
   * Values become React keys through String, so two options whose values read the same as text
   * would clash.
   */
  options: readonly { value: V; label: string }[];
  value: V | undefined;
  onChange(value: V): void;
  disabled?: boolean;
  /** What is chosen here. */
  label?: string;
  /** From the edge, which a pressed row fills to, to the content. */
  inset?: number;
}

/**
 * The parent owns the selection: a row reports its value, even if it is selected already, and the
 * dot moves when the new value comes back. Disabling works on the whole group, with one fade on
 * the container and the block on each row.
 */
export function OptionList<V>({
  options,
  value,
  onChange,
  disabled,
  label,
  inset = 0,
}: OptionListProps<V>) {
  const { c } = useTheme();
  return (
    <View role="radiogroup" aria-label={label} style={disabled && styles.disabled}>
      {options.map((option, index) => {
        // Compared by identity, so an object value must be the very one from options. With
        // undefined and no such option, no row is marked.
        const selected = option.value === value;
        return (
          <Tap
            key={String(option.value)}
            role="radio"
            aria-label={option.label}
            aria-checked={selected}
            aria-disabled={!!disabled}
            disabled={disabled}
            onPress={() => onChange(option.value)}
            style={[
              styles.row,
              { paddingHorizontal: inset },
              index > 0 && { borderTopWidth: 1, borderTopColor: c.line },
            ]}
          >
            <View style={[styles.ring, { borderColor: selected ? c.accent : c['line-strong'] }]}>
              {selected && <View style={[styles.dot, { backgroundColor: c.accent }]} />}
            </View>
            <AppText size="input" weight={selected ? '600' : '400'} style={styles.label}>
              {option.label}
            </AppText>
          </Tap>
        );
      })}
    </View>
  );
}

/**
 * The radii are half the sizes, 10 for the 20 wide ring and 5 for the 10 wide dot, which makes
 * both circles; change each pair together. The border takes 2 per side, leaving 3 between ring and
 * dot.
 */
const styles = StyleSheet.create({
  disabled: { opacity: 0.72 },
  row: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 8,
  },
  ring: {
    width: 20,
    height: 20,
    borderRadius: 10,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dot: { width: 10, height: 10, borderRadius: 5 },
  label: { flex: 1 },
});
