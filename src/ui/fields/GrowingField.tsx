/** A field of many lines that is as high as its text, between two limits. */
import { StyleSheet, TextInput } from 'react-native';
import { useLineScale } from '#/ui/theme/largeText';
import type { GrowingFieldProps } from './GrowingField.types';
import { useAutoFocus } from './useAutoFocus';

/**
 * The three key callbacks are taken out here so that they don't reach `TextInput` with the rest.
 */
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
  // Without a cap from the caller, the limit passed on is infinite.
  const lineScale = useLineScale(rest.maxFontSizeMultiplier ?? Number.POSITIVE_INFINITY);
  // Without a `lineHeight` nothing is overridden; a height of 20 at a scale of 1.5 becomes 30,
  // placed last to win over `style`.
  const { lineHeight } = StyleSheet.flatten(style) ?? {};
  return (
    <TextInput
      {...rest}
      {...useAutoFocus(autoFocus, ref)}
      multiline
      style={[
        styles.field,
        { minHeight, maxHeight },
        style,
        !!lineHeight && { lineHeight: lineHeight * lineScale },
      ]}
    />
  );
}

const styles = StyleSheet.create({ field: { textAlignVertical: 'center' } });
