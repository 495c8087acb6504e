/** How the user's own hand on the message list is noticed; of drags the list tells by itself. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void, _onWheel: () => void): ViewProps => ({
  onTouchStart: onTouch,
});
