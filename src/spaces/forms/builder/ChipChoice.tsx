/** A labelled row of radio chips inside a question card. */
import { StyleSheet, View } from 'react-native';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import type { Option } from '#/ui/choices/OptionList';
import { Label } from '#/ui/controls/texts';
import { GUTTER } from '#/ui/theme/tokens';

export interface ChipChoiceProps<V> {
  label?: string;
  options: readonly Option<V>[];
  value: V;
  onChange(value: V): void;
  /** One line that scrolls from edge to edge of the card. Otherwise the chips wrap. */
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
