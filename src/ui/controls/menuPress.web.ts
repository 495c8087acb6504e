/**
 * In a browser the right mouse button and the menu key open what a long press opens. Lifting the
 * finger after a long press must not click the menu that has just opened under it.
 */
import type { GestureResponderEvent, PressableProps } from 'react-native';

type MenuEvent = GestureResponderEvent & { nativeEvent: { pointerType?: string } };

/** Whether the current touch became a long press. There is only one touch at a time. */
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
          // For a touch, `onLongPress` has opened the menu already.
          if (event.nativeEvent.pointerType !== 'touch') onMenu(event);
        },
      }
    : {};
