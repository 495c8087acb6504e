/** A second way to what a long press opens. On the phone there is none. */
import type { PressableProps } from 'react-native';

export const menuPress = (_onMenu: PressableProps['onLongPress']): object => ({});
