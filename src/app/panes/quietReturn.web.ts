/** A browser shows no keyboard over the list, and its user goes on typing where they were. */
import type { Off } from '#/base/listeners';

export const quietReturn =
  (_isListInFront: () => boolean): Off =>
  () => {};
