/** A button without a fill, for minor actions in bars, headings and notices. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, radius, space, TOUCH } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Icon, type IconName } from './Icon';
import { Spinner } from './Spinner';
import { Tap } from './Tap';

export interface TextButtonProps {
  label: string;
  onPress(): void;
  tone?: ColorToken;
  size?: 'small' | 'bodyLg';
  icon?: IconName;
  disabled?: boolean;
  busy?: boolean;
  /** For screen readers, where the label alone doesn't say enough. */
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
}

export function TextButton(props: TextButtonProps) {
  const { label, onPress, size = 'bodyLg', icon, disabled, busy } = props;
  const { c } = useTheme();
  // Grey rather than faded, because a disabled label may carry information, such as a countdown.
  const tone = disabled ? 'fg-3' : (props.tone ?? 'accent');
  const isInert = !!disabled || !!busy;
  return (
    <Tap
      role="button"
      aria-label={props.accessibilityLabel ?? label}
      aria-disabled={isInert}
      aria-busy={!!busy}
      disabled={isInert}
      onPress={onPress}
      style={[styles.button, props.style]}
    >
      {busy ? (
        <Spinner size={16} color={c[tone]} />
      ) : (
        icon && <Icon name={icon} size={18} color={c[tone]} />
      )}
      <AppText size={size} weight="600" tone={tone} style={styles.label}>
        {label}
      </AppText>
    </Tap>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  label: { flexShrink: 1, textAlign: 'center', fontVariant: ['tabular-nums'] },
});
