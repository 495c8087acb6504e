/** A round button of 44 by 44 that shows only an icon; its label is for screen readers. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { useTheme } from '#/ui/theme/theme';
import { Icon, type IconName } from './Icon';
import { Tap, type TapProps } from './Tap';

export interface IconButtonProps extends Omit<TapProps, 'style' | 'children'> {
  icon: IconName;
  label: string;
  color?: string;
  size?: number;
  style?: StyleProp<ViewStyle>;
}

export function IconButton({
  icon,
  label,
  color,
  size = 22,
  style,
  disabled,
  ...rest
}: IconButtonProps) {
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-disabled={!!disabled}
      disabled={disabled}
      {...rest}
      style={[styles.button, disabled && styles.disabled, style]}
    >
      <Icon name={icon} size={size} color={color ?? c['fg-2']} />
    </Tap>
  );
}

const styles = StyleSheet.create({
  button: {
    width: 44,
    height: 44,
    borderRadius: 22,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  disabled: { opacity: 0.4 },
});
