/** A borderless text of a note that grows with its content: the title, the body or a line. */
import { useState } from 'react';
import { StyleSheet, useWindowDimensions } from 'react-native';
import { cleanText } from '#/spaces/core/values/texts';
import { GrowingField } from '#/ui/fields/GrowingField';
import type { GrowingFieldProps } from '#/ui/fields/GrowingField.types';
import { useTheme } from '#/ui/theme/theme';
import { fontSize, TOUCH } from '#/ui/theme/tokens';

const NO_LIMIT = 1_000_000;
const LINE_HEIGHT = 24;

export interface NoteTextProps extends Partial<GrowingFieldProps> {
  value: string;
  onChangeText(text: string): void;
  /** Makes it a text of one paragraph, in which the return key runs this. */
  onEnter?(): void;
}

export function NoteText({ value, onChangeText, onEnter, onBlur, style, ...field }: NoteTextProps) {
  const { c, name } = useTheme();
  const { fontScale } = useWindowDimensions();
  // Keeps the first line level with the tick box beside it.
  const paddingVertical = Math.max(0, (TOUCH - LINE_HEIGHT * fontScale) / 2);
  // The space stores a trimmed text. Showing that during a pause would turn "Buy milk" into "Buymilk".
  const [typed, setTyped] = useState<string>();
  const isStillTyped = typed !== undefined && cleanText(typed, !onEnter) === value;
  return (
    <GrowingField
      minHeight={TOUCH}
      maxHeight={NO_LIMIT}
      autoFocus={false}
      scrollEnabled={false}
      keyboardAppearance={name}
      selectionColor={c.accent}
      placeholderTextColor={c['fg-3']}
      {...(onEnter && { onEnter, onSubmitEditing: onEnter, submitBehavior: 'submit' })}
      {...field}
      value={isStillTyped ? typed : value}
      onChangeText={(text) => {
        setTyped(text);
        onChangeText(text);
      }}
      onBlur={(event) => {
        setTyped(undefined);
        onBlur?.(event);
      }}
      style={[styles.text, { color: c.fg, paddingVertical }, style]}
    />
  );
}

const styles = StyleSheet.create({
  text: {
    paddingHorizontal: 0,
    fontSize: fontSize.input,
    lineHeight: LINE_HEIGHT,
    textAlignVertical: 'top',
  },
});
