/**
 * The box of a text input. Its border has the accent colour while it is focused and the danger
 * colour while it is invalid.
 */

import { type ReactNode, useState } from 'react';
import {
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputProps,
  View,
  type ViewStyle,
} from 'react-native';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { useTheme } from '#/ui/theme/theme';
import { FONT_CAP, fontSize, radius, space } from '#/ui/theme/tokens';
import { useAutoFocus } from './useAutoFocus';

export interface TextFieldProps extends Omit<TextInputProps, 'style'> {
  invalid?: boolean;
  /** Shown before the text, for example an icon or a country code. */
  start?: ReactNode;
  end?: ReactNode;
  style?: StyleProp<ViewStyle>;
  inputStyle?: TextInputProps['style'];
  ref?: React.Ref<TextInput>;
}

export function TextField({
  invalid,
  start,
  end,
  style,
  inputStyle,
  onFocus,
  onBlur,
  editable = true,
  autoFocus,
  ref,
  ...rest
}: TextFieldProps) {
  const { c, name } = useTheme();
  const [focused, setFocused] = useState(false);
  const edge = invalid ? c.danger : focused ? c.accent : c['field-line'];
  return (
    <View
      style={[
        styles.box,
        { backgroundColor: c.surface, borderColor: edge, opacity: editable ? 1 : 0.6 },
        focused && { boxShadow: `0 0 0 3px ${invalid ? `${c.danger}26` : `${c.accent}2e`}` },
        style,
      ]}
    >
      {start}
      <TextInput
        // Enter closes an on-screen keyboard. With a real one it would only lose the user's place.
        blurOnSubmit={hasKeyboard() ? false : undefined}
        {...rest}
        {...useAutoFocus(autoFocus, ref)}
        editable={editable}
        aria-invalid={invalid}
        keyboardAppearance={name}
        selectionColor={c.accent}
        placeholderTextColor={c['fg-3']}
        maxFontSizeMultiplier={FONT_CAP.ui}
        onFocus={(event) => {
          setFocused(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setFocused(false);
          onBlur?.(event);
        }}
        style={[
          styles.input,
          { color: c.fg },
          !!start && styles.afterStart,
          rest.multiline && styles.lines,
          inputStyle,
        ]}
      />
      {end}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    borderWidth: 1,
    borderRadius: radius.md,
  },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingHorizontal: space.md,
    paddingVertical: space.md,
    fontSize: fontSize.input,
  },
  afterStart: { paddingLeft: 0 },
  lines: { minHeight: 92, textAlignVertical: 'top' },
});
