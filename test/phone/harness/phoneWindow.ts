/** The window that the app runs in: its size, the size of texts, and the keyboard. */
import { onTestFinished } from 'vitest';
import type { AppProcess } from './appProcess';
import { INSETS, WINDOW } from './standIn';

export type PhoneWindow = ReturnType<typeof createPhoneWindow>;

export function createPhoneWindow(app: () => AppProcess | undefined) {
  const atStart = { ...WINDOW };
  /** The keyboard ends with the process that opened it. */
  let keyboard: { app?: AppProcess; height: number } = { height: 0 };
  onTestFinished(() => void Object.assign(WINDOW, atStart));

  const emit = (event: string, payload: object) => app()?.host.emitDeviceEvent(event, payload);

  return {
    keyboardHeight: () => (keyboard.app === app() ? keyboard.height : 0),
    /** Turns the phone, or enlarges its texts with `fontScale`. */
    setWindow(size: Partial<typeof WINDOW>) {
      Object.assign(WINDOW, size);
      const window = { ...WINDOW };
      emit('didUpdateDimensions', { window, screen: window });
      const frame = { x: 0, y: 0, ...window };
      for (const view of app()?.views() ?? []) {
        if (view.type === 'RNCSafeAreaProvider') {
          view.emit('onInsetsChange', { insets: INSETS, frame });
        }
      }
      app()?.layout.changed();
    },
    /** `height` is measured from the bottom of the window. */
    showKeyboard(height = 300) {
      keyboard = { app: app(), height };
      const endCoordinates = {
        screenX: 0,
        screenY: WINDOW.height - height,
        width: WINDOW.width,
        // Android leaves the navigation bar out of the height.
        height: height - INSETS.bottom,
      };
      emit('keyboardDidShow', { duration: 0, endCoordinates });
    },
    hideKeyboard() {
      keyboard = { height: 0 };
      const endCoordinates = { screenX: 0, screenY: WINDOW.height, width: WINDOW.width, height: 0 };
      emit('keyboardDidHide', { duration: 0, endCoordinates });
    },
  };
}
