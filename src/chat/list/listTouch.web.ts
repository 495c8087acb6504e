/** In a browser the mouse wheel and the scroll bar also move the list, without any touch. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void, onWheel: () => void) =>
  ({ onTouchStart: onTouch, onMouseDown: onTouch, onWheel }) as ViewProps;
