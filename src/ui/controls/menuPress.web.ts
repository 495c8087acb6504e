/**
 * In a browser the right mouse button and the menu key open what a long press opens. The finger
 * that made the long press may lift without pressing what has just opened under it.
 */
import type { GestureResponderEvent, PressableProps } from 'react-native';

type MenuEvent = GestureResponderEvent & { nativeEvent: { pointerType?: string } };

/** Of the press that goes on: there is one at a time. */
let isHeld = false;

export const menuPress = (onMenu: PressableProps['onLongPress']): object =>
  onMenu
    ? {
        onTouchStart() {
          isHeld = false;
        },
        onLongPress(event: GestureResponderEvent) {
          isHeld = true;
          onMenu(event);
        },
        onTouchEnd(event: GestureResponderEvent) {
          if (isHeld) event.preventDefault();
        },
        onContextMenu(event: MenuEvent) {
          event.preventDefault();
          event.stopPropagation();
          // A finger that rests has made its long press already.
          if (event.nativeEvent.pointerType !== 'touch') onMenu(event);
        },
      }
    : {};
