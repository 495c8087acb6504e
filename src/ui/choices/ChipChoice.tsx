/** A row of radio chips under its label. */
import { StyleSheet, View } from 'react-native';
import type { IconName } from '#/ui/controls/Icon';
import { Label } from '#/ui/controls/texts';
import { GUTTER } from '#/ui/theme/tokens';
import { Chip, ChipRow } from './Chip';

export interface ChipChoiceProps<V> {
  label?: string;
  options: readonly { value: V; label: string; icon?: IconName }[];
  value: V;
  onChange(value: V): void;
  /** One line that scrolls from edge to edge of its card or page. Otherwise the chips wrap. */
  scroll?: boolean;
}

export function ChipChoice<V extends string>(props: ChipChoiceProps<V>) {
  const { label, options, value, onChange, scroll } = props;
  return (
    <View>
      {!!label && <Label>{label}</Label>}
      <View style={scroll && styles.edgeToEdge}>
        <ChipRow scroll={scroll} role="radiogroup" label={label}>
          {options.map((option) => (
            <Chip
              key={option.value}
              role="radio"
              label={option.label}
              icon={option.icon}
              on={option.value === value}
              onPress={() => onChange(option.value)}
            />
          ))}
        </ChipRow>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  edgeToEdge: { marginHorizontal: -GUTTER },
});
