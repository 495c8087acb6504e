/** A labelled text field with its hint, error and length counter. */
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { fontSize, MONO, space } from '#/ui/theme/tokens';
import { FieldLabel } from './FieldLabel';
import type { TextFieldProps } from './TextField';
import { TextField } from './TextField';

export interface FieldProps extends TextFieldProps {
  label: string;
  /** Leaves the label to screen readers. */
  hideLabel?: boolean;
  hint?: string;
  a11yHint?: string;
  error?: string;
  /** A unit after the text, such as a currency code. */
  suffix?: string;
  /** For keys and identifiers; also turns off capitalisation and auto-correction. */
  mono?: boolean;
  /** With `multiline`: starts higher. */
  tall?: boolean;
  /** The length of the text. When given, a counter shows near `maxLength`. */
  count?: number;
}

export function Field(props: FieldProps) {
  const { label, hideLabel, hint, a11yHint, error, suffix, mono, tall, count, style, ...input } =
    props;
  const unit = suffix ? (
    <AppText size="input" weight="600" tone="fg-2" style={styles.suffix}>
      {suffix}
    </AppText>
  ) : undefined;
  return (
    <View style={style}>
      {!hideLabel && (
        <FieldLabel n={count} max={input.maxLength} top={0}>
          {label}
        </FieldLabel>
      )}
      <TextField
        aria-label={label}
        accessibilityHint={a11yHint}
        {...input}
        autoCapitalize={input.autoCapitalize ?? (mono ? 'none' : undefined)}
        autoCorrect={input.autoCorrect ?? (mono ? false : undefined)}
        invalid={input.invalid || !!error}
        end={input.end ?? unit}
        inputStyle={[
          mono && styles.mono,
          input.multiline && { minHeight: tall ? 120 : 72 },
          input.inputStyle,
        ]}
      />
      {!!hint && <Muted style={styles.below}>{hint}</Muted>}
      <ErrorText style={styles.below}>{error}</ErrorText>
    </View>
  );
}

const styles = StyleSheet.create({
  suffix: { paddingRight: space.md },
  mono: { fontFamily: MONO, fontSize: fontSize.body },
  below: { marginTop: space.xs },
});
