/** A small button inside a message text, in the colour of the text's links. */

import { StyleSheet } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { radius, space } from '#/ui/theme/tokens';

export interface BlockButtonProps {
  /**
   * Drawn as the button's text and also given as its accessible name.
   */
  label: string;
  /**
   * Used for the icon and the label alike, so that they match.
   */
  color: string;
  onPress(): void;
  icon?: IconName;
  /** Without one the button is bare text. */
  fill?: string;
}

/**
 * The touch area reaches 8 beyond the button on each side, which makes the small text easier to
 * hit without moving its neighbours.
 */
export function BlockButton({ label, color, onPress, icon, fill }: BlockButtonProps) {
  return (
    <Tap
      role="button"
      aria-label={label}
      onPress={onPress}
      hitSlop={8}
      style={[styles.button, fill ? [styles.filled, { backgroundColor: fill }] : undefined]}
    >
      {icon && <Icon name={icon} size={15} color={color} />}
      <AppText size="meta" weight="600" style={{ color }}>
        {label}
      </AppText>
    </Tap>
  );
}

/**
 * `filled` comes after `button` in the style list, so its `radius.lg` replaces `radius.sm`.
 * `alignSelf` keeps the button as wide as its content instead of the whole column.
 */
const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 5,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  filled: { paddingHorizontal: space.md, paddingVertical: 6, borderRadius: radius.lg },
});
