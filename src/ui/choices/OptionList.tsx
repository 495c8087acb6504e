/** A radio group: one choice out of a few, one row each. */
import { Fragment } from 'react';
import { View } from 'react-native';
import { Divider } from '#/ui/layout/stacks';
import { Checkbox } from './Checkbox';

export interface Option<V> {
  value: V;
  label: string;
  /** A second line under the label. */
  sub?: string;
}

export interface OptionListProps<V> {
  options: readonly Option<V>[];
  value: V | undefined;
  /** Also called for the option that is selected already. */
  onChange(value: V): void;
  disabled?: boolean;
  /** Names the group for screen readers. */
  label?: string;
}

export function OptionList<V>({ options, value, onChange, disabled, label }: OptionListProps<V>) {
  return (
    <View role="radiogroup" aria-label={label}>
      {options.map((option, index) => (
        <Fragment key={String(option.value)}>
          {index > 0 && <Divider />}
          <Checkbox
            role="radio"
            label={option.label}
            help={option.sub}
            checked={option.value === value}
            disabled={disabled}
            onChange={() => onChange(option.value)}
          />
        </Fragment>
      ))}
    </View>
  );
}
