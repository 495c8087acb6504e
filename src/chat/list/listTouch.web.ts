/** A browser's lists are also moved by the wheel and by the scroll bar, which are no touches. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void, onWheel: () => void) =>
  ({ onTouchStart: onTouch, onMouseDown: onTouch, onWheel }) as ViewProps;
