/** The picture of a space: the icon of its kind on a square in its hue. Screen readers skip it. */
import { View } from 'react-native';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { AVATAR_CORNER, avatarColors } from './Avatar';

const ICONS = new Map<string | undefined, IconName>([
  ['ledger', 'wallet'],
  ['draw', 'gift'],
  ['form', 'clipboard'],
]);

/** Unknown kinds count as notes. */
export const spaceIcon = (type: string | undefined): IconName => ICONS.get(type) ?? 'notebook';

export interface SpaceAvatarProps {
  type?: string;
  /** 0 to 359. */
  hue: number;
  size?: number;
}

export function SpaceAvatar({ type, hue, size = 48 }: SpaceAvatarProps) {
  const { fill, ink } = avatarColors(hue, useTheme().av);
  return (
    <View
      aria-hidden
      style={{
        width: size,
        height: size,
        borderRadius: size * AVATAR_CORNER,
        alignItems: 'center',
        justifyContent: 'center',
        backgroundColor: fill,
      }}
    >
      <Icon name={spaceIcon(type)} size={size * 0.46} color={ink} stroke={2} />
    </View>
  );
}
