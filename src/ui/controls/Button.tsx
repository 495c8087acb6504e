/** The standard button. The filled one takes its share of a row, the others their own width. */
import { StyleSheet, View } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, radius } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Spinner } from './Spinner';
import { Tap } from './Tap';

export interface ButtonProps {
  label: string;
  onPress(): void;
  disabled?: boolean;
  /** Shows a spinner in place of the label and does not react. */
  busy?: boolean;
  /** Looks disabled, yet answers a press: by saying what is missing. */
  faded?: boolean;
  quiet?: boolean;
  danger?: boolean;
}

export function Button({ label, onPress, disabled, busy, faded, quiet, danger }: ButtonProps) {
  const { c } = useTheme();
  const filled = !quiet && !danger;
  const ink: ColorToken = danger ? 'danger' : filled ? 'accent-fg' : 'fg';
  const still = !!disabled || !!busy;
  return (
    <Tap
      feedback={filled ? 'onFill' : 'surface'}
      role="button"
      aria-label={label}
      aria-disabled={still || !!faded}
      aria-busy={!!busy}
      disabled={still}
      onPress={onPress}
      style={[
        styles.button,
        filled && styles.share,
        {
          backgroundColor: c[filled ? 'accent' : 'surface-2'],
          opacity: disabled || faded ? 0.4 : 1,
        },
      ]}
    >
      {/* The label keeps its place under the spinner, so that the button keeps its width. */}
      <AppText size="input" weight="600" tone={ink} style={[styles.label, busy && styles.hidden]}>
        {label}
      </AppText>
      {busy && (
        <View style={styles.spinner}>
          <Spinner color={c[danger ? 'danger' : filled ? 'accent-fg' : 'accent']} />
        </View>
      )}
    </Tap>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 46,
    paddingHorizontal: 18,
    paddingVertical: 10,
    borderRadius: radius.md,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  share: { flexGrow: 1, flexShrink: 1 },
  label: { textAlign: 'center' },
  hidden: { opacity: 0 },
  spinner: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
});
