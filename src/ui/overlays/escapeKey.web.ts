/**
 * Lets a text field use the Escape key before the app's back handling does; `close` returns false
 * when it had nothing to close. Both act on key release.
 */
import type { KeyboardEvent } from 'react';

export const escapeKey = (close: () => boolean): object => ({
  onKeyUp(event: KeyboardEvent) {
    if (event.key === 'Escape' && !event.nativeEvent.isComposing && close()) event.preventDefault();
  },
});
