/** A button without a fill, for minor actions in bars, headings and notices. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, radius, space, TOUCH } from '#/ui/theme/tokens';
import { AppText } from './AppText';
import { Icon, type IconName } from './Icon';
import { Spinner } from './Spinner';
import type { TapProps } from './Tap';
import { Tap } from './Tap';

export interface TextButtonProps extends Omit<TapProps, 'style' | 'children'> {
  label: string;
  onPress(): void;
  tone?: ColorToken;
  size?: 'small' | 'bodyLg';
  icon?: IconName;
  busy?: boolean;
  /** For screen readers, where the label alone doesn't say enough. */
  accessibilityLabel?: string;
  style?: StyleProp<ViewStyle>;
}

export function TextButton(props: TextButtonProps) {
  const { label, accessibilityLabel, icon, busy, disabled, style, ...rest } = props;
  const { tone = 'accent', size = 'bodyLg', ...press } = rest;
  const { c } = useTheme();
  // Grey rather than faded, because a disabled label may carry information, such as a countdown.
  const ink = disabled ? 'fg-3' : tone;
  const isInert = !!disabled || !!busy;
  return (
    <Tap
      role="button"
      aria-label={accessibilityLabel ?? label}
      aria-disabled={isInert}
      aria-busy={!!busy}
      disabled={isInert}
      {...press}
      style={[styles.button, style]}
    >
      {busy ? (
        <Spinner size={16} color={c[ink]} />
      ) : (
        icon && <Icon name={icon} size={18} color={c[ink]} />
      )}
      <AppText size={size} weight="600" tone={ink} style={styles.label}>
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
