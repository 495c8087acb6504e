/** Other ways to open a long-press menu. The phone has none. */
import type { PressableProps } from 'react-native';

export const menuPress = (_onMenu: PressableProps['onLongPress']): object => ({});
