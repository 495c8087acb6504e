/** A field of many lines that is as high as its text, between two limits. */
import { StyleSheet, TextInput } from 'react-native';
import type { GrowingFieldProps } from './GrowingField.types';
import { useAutoFocus } from './useAutoFocus';

export function GrowingField({
  minHeight,
  maxHeight,
  onEnter: _onEnter,
  onTab: _onTab,
  onEscape: _onEscape,
  autoFocus,
  ref,
  style,
  ...rest
}: GrowingFieldProps) {
  return (
    <TextInput
      {...rest}
      {...useAutoFocus(autoFocus, ref)}
      multiline
      style={[styles.field, { minHeight, maxHeight }, style]}
    />
  );
}

const styles = StyleSheet.create({ field: { textAlignVertical: 'center' } });
