/** The field of a bar that searches what is on screen. It shows the number of hits at its end. */
import { StyleSheet } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { space, TOUCH } from '#/ui/theme/tokens';
import { TextField, type TextFieldProps } from './TextField';

interface FindFieldProps extends TextFieldProps {
  /** Empty while nothing is searched for. Screen readers announce its changes. */
  counter: string;
}

export function FindField({ counter, ...input }: FindFieldProps) {
  const { c } = useTheme();
  return (
    <TextField
      autoFocus
      autoCapitalize="none"
      autoCorrect={false}
      returnKeyType="search"
      {...input}
      style={[styles.field, { backgroundColor: c.inset }]}
      inputStyle={styles.input}
      end={
        <AppText
          aria-live="polite"
          size="meta"
          cap="chrome"
          tone="fg-2"
          style={!!counter && styles.counter}
        >
          {counter}
        </AppText>
      }
    />
  );
}

const styles = StyleSheet.create({
  field: { flex: 1, minWidth: 0, minHeight: TOUCH, borderColor: 'transparent' },
  input: { paddingVertical: space.sm, paddingRight: space.xs },
  // A long counter wraps, so that the query stays in view.
  counter: {
    maxWidth: '55%',
    paddingRight: space.sm,
    textAlign: 'right',
    fontVariant: ['tabular-nums'],
  },
});
