/** Plays the short sound for a new message. */
import { notifications } from '#/platform/notifications';

export function playMessageSound(): void {
  // Without it, the message still shows in the list.
  notifications?.playSound('messages').catch(() => undefined);
}
