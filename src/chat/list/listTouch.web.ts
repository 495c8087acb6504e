/** In a browser the mouse wheel, the scroll bar and the keys also move the list, without any touch. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void, onWheel: () => void) =>
  ({
    onTouchStart: onTouch,
    onMouseDown: onTouch,
    onKeyDownCapture: onTouch,
    onWheel,
  }) as ViewProps;
