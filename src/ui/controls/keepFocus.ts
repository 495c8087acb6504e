/** For buttons beside a text field: pressing one leaves the field its focus. */
import type { PressableProps } from 'react-native';

export const keepFocus: Omit<PressableProps, 'style' | 'children'> = {};
