/** A field of many lines that is as high as its text, between two limits. */
import { StyleSheet, TextInput } from 'react-native';
import type { GrowingFieldProps } from './GrowingField.types';

export function GrowingField({
  minHeight,
  maxHeight,
  onEnter: _onEnter,
  onTab: _onTab,
  onEscape: _onEscape,
  style,
  ...rest
}: GrowingFieldProps) {
  return <TextInput {...rest} multiline style={[styles.field, { minHeight, maxHeight }, style]} />;
}

const styles = StyleSheet.create({ field: { textAlignVertical: 'center' } });
