/** Reports the user's touches on the message list. The list reports drags itself. */
import type { ViewProps } from 'react-native';

export const listTouch = (onTouch: () => void, _onWheel: () => void): ViewProps => ({
  onTouchStart: onTouch,
});
