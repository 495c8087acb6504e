/** The values of a chart as rows that fold away. Pressing a row picks its value, as its shape does. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { selectedState } from '#/ui/controls/selectedState';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Made once for each chart by usePicking and spread into both the drawing and the list, so that
 * neither keeps a choice of its own.
 */
export interface Picking {
  /**
   * The id of a value that is present in the current data, or undefined.
   */
  picked: string | undefined;
  /** Picking the picked value again clears the choice. */
  toggle(id: string): void;
}

/** A choice that no longer names a value, because the data changed, counts as none. */
export function usePicking(values: readonly { id: string }[]): Picking {
  // The stored id isn't cleared when its value disappears. If "a" is picked and a filter leaves
  // only "b", nothing counts as picked; once "a" is back, it is picked again.
  const [id, setId] = useState<string>();
  const picked = values.some((value) => value.id === id) ? id : undefined;
  // Only one value can be picked at a time. With "a" picked, toggling "a" stores undefined and
  // toggling "b" replaces it.
  return { picked, toggle: (next) => setId(next === picked ? undefined : next) };
}

/**
 * GridKey uses the same dot, so a series looks alike in the key and in the list.
 */
export const Dot = ({ color }: { color: string }) => (
  <View style={[styles.dot, { backgroundColor: color }]} />
);

/**
 * The ids must be unique, since they serve both as React keys and as the choice. Without a colour
 * a row has no dot, as in Chart, where all marks share the accent.
 */
export interface ValueListProps extends Picking {
  title: string;
  values: readonly { id: string; label: string; value: string; color?: string }[];
  /**
   * Read only when the list is mounted. A later change doesn't open or close it.
   */
  startsOpen?: boolean;
}

/**
 * Folding the list away removes its rows but not the choice, which the caller holds, so the card
 * of the picked value stays. Each row has one label for screen readers that joins its name and its
 * value.
 */
export function ValueList({ title, values, startsOpen = false, picked, toggle }: ValueListProps) {
  const { c } = useTheme();
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <View style={styles.list}>
      <Tap role="button" aria-expanded={isOpen} onPress={() => setOpen(!isOpen)} style={styles.row}>
        <AppText size="small" weight="600" tone="accent" style={styles.title}>
          {title}
        </AppText>
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} color={c.accent} />
      </Tap>
      {isOpen &&
        values.map(({ id, label, value, color }) => (
          <Tap
            key={id}
            role="button"
            aria-label={`${label} · ${value}`}
            {...selectedState(id === picked)}
            onPress={() => toggle(id)}
            style={[styles.row, id === picked && { backgroundColor: c['accent-soft'] }]}
          >
            {!!color && <Dot color={color} />}
            <View style={styles.texts}>
              <AppText size="small" style={styles.text}>
                {label}
              </AppText>
              <AppText size="small" weight="600" style={styles.text}>
                {value}
              </AppText>
            </View>
          </Tap>
        ))}
    </View>
  );
}

/**
 * The negative margin equals the padding of a row, so the two cancel out and the text lines up
 * with what stands above the list.
 */
const styles = StyleSheet.create({
  // The highlight of a row reaches past the text on both sides.
  list: { marginHorizontal: -space.sm },
  row: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.sm,
    paddingVertical: space.xs,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  title: { flex: 1 },
  texts: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    columnGap: space.sm,
  },
  text: { maxWidth: '100%', fontVariant: ['tabular-nums'] },
  dot: { width: 10, height: 10, borderRadius: radius.pill },
});
