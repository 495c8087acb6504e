/**
 * What the Escape key closes in a text field, before it leads back in the app; `close` is false
 * when there was nothing. On release, like that way back.
 */
import type { KeyboardEvent } from 'react';

export const escapeKey = (close: () => boolean): object => ({
  onKeyUp(event: KeyboardEvent) {
    if (event.key === 'Escape' && !event.nativeEvent.isComposing && close()) event.preventDefault();
  },
});
