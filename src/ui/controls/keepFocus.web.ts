/** A browser moves the focus on mouse down unless the event's default is prevented. */
import type { PressableProps } from 'react-native';

export const keepFocus = {
  onMouseDown: (event: MouseEvent) => event.preventDefault(),
} as Omit<PressableProps, 'style' | 'children'>;
