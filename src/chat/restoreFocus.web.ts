/**
 * A browser drops the focus to the page's body when the focused control disappears. This moves it
 * to the composer instead, or to the notice that stands in its place.
 */

import { hasKeyboard } from '#/platform/hasKeyboard';
import { isFocusFree } from '#/ui/keyboard/focusKeeper.web';
import { whenUncovered } from '#/ui/overlays/modalStack.web';

const RENDERED_MS = 50;

/** Marks the area that takes the focus. */
export const focusFallback: object = { dataSet: { focusFallback: '' }, tabIndex: -1 };

export function restoreFocus(): void {
  if (!hasKeyboard()) return;
  // The caller runs before the render that removes the control.
  setTimeout(() => {
    const area = document.querySelector<HTMLElement>('[data-focus-fallback]');
    whenUncovered(area, () => {
      if (!isFocusFree()) return;
      (area?.querySelector('textarea') ?? area)?.focus({ preventScroll: true });
    });
  }, RENDERED_MS);
}
