/** The field of a bar that searches what is on screen. It shows the number of hits at its end. */
import { StyleSheet } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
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
  field: { flex: 1, minWidth: 0, borderColor: 'transparent' },
  counter: { flexShrink: 0, paddingRight: space.md, fontVariant: ['tabular-nums'] },
});
