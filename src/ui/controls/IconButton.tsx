/** A round button that shows only an icon; its label is for screen readers. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { radius, TOUCH } from '#/ui/theme/tokens';
import { Icon, type IconName } from './Icon';
import { Spinner } from './Spinner';
import type { TapProps } from './Tap';
import { Tap } from './Tap';

export interface IconButtonProps extends Omit<TapProps, 'style' | 'children'> {
  icon: IconName;
  label: string;
  color?: string;
  size?: number;
  danger?: boolean;
  /** Shows a spinner in place of the icon and ignores presses. */
  busy?: boolean;
  /** Whether the menu or panel that the button opens is open. */
  expanded?: boolean;
  style?: StyleProp<ViewStyle>;
}

export function IconButton(props: IconButtonProps) {
  const { icon, label, color, size = 22, danger, busy, expanded, style, disabled, ...rest } = props;
  const { c } = useTheme();
  const isInert = !!disabled || !!busy;
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-disabled={isInert}
      aria-busy={busy}
      aria-expanded={expanded}
      disabled={isInert}
      {...rest}
      style={[styles.button, disabled && styles.dimmed, style]}
    >
      {busy ? (
        <Spinner size={18} color={color} />
      ) : (
        <Icon name={icon} size={size} color={color ?? c[danger ? 'danger' : 'fg-2']} />
      )}
    </Tap>
  );
}

const styles = StyleSheet.create({
  button: {
    width: TOUCH,
    height: TOUCH,
    borderRadius: radius.pill,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  dimmed: { opacity: 0.45 },
});
