/** Android refocuses a text field, and shows the keyboard, when the user returns to the app. */
import { Keyboard } from 'react-native';
import type { Off } from '#/base/listeners';
import { appLife } from '#/platform/appLife';

/** The system may restore the focus only after the app was told of its return. */
const AGAIN_MS = 400;

/** Dismisses that keyboard when it would cover the chat list. */
export function dismissKeyboardOnReturn(isListInFront: () => boolean): Off {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const hide = () => {
    if (isListInFront()) Keyboard.dismiss();
  };
  const off = appLife.onState((state) => {
    if (state !== 'active') return;
    hide();
    clearTimeout(timer);
    timer = setTimeout(hide, AGAIN_MS);
  });
  return () => {
    clearTimeout(timer);
    off();
  };
}
