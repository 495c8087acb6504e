/** The browser's own dialog, for the time when the app's frame is not on screen. */
import type { AlertButton, AlertOptions } from 'react-native';

/** A browser knows only yes and no: yes is the last button that doesn't cancel. */
export function systemAlert(
  title: string,
  message?: string,
  buttons: AlertButton[] = [],
  options?: AlertOptions,
): void {
  const text = [title, message].filter(Boolean).join('\n\n');
  if (buttons.length < 2) {
    window.alert(text);
    buttons[0]?.onPress?.();
    return;
  }
  const yes = buttons.findLast((button) => button.style !== 'cancel');
  const no = buttons.find((button) => button.style === 'cancel');
  if (window.confirm(text)) yes?.onPress?.();
  else if (no) no.onPress?.();
  else options?.onDismiss?.();
}
