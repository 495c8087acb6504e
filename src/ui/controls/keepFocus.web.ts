/** In a browser the focus follows the pressed mouse button unless that is refused. */
import type { PressableProps } from 'react-native';

export const keepFocus = {
  onMouseDown: (event: MouseEvent) => event.preventDefault(),
} as PressableProps;
