/** A small button inside a message text, in the colour of the text's links. */

import { StyleSheet, Text } from 'react-native';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { FONT_CAP, fontSize, radius, space } from '#/ui/theme/tokens';

export interface BlockButtonProps {
  label: string;
  color: string;
  onPress(): void;
  icon?: IconName;
  /** Without one the button is bare text. */
  fill?: string;
}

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
      <Text maxFontSizeMultiplier={FONT_CAP.ui} style={[styles.label, { color }]}>
        {label}
      </Text>
    </Tap>
  );
}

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
  label: { fontSize: fontSize.meta, lineHeight: 18, fontWeight: '600' },
});
