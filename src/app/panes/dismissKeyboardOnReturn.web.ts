/** Does nothing in a browser, where no keyboard covers the list and the focus should stay. */
import type { Off } from '#/base/listeners';

export const dismissKeyboardOnReturn =
  (_isListInFront: () => boolean): Off =>
  () => {};
