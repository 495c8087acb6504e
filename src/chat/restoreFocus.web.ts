/**
 * A browser drops the focus to the page's body when the focused control disappears. This moves it
 * to the composer instead, or to the notice that stands in its place.
 */
import { hasKeyboard } from '#/platform/hasKeyboard';

/** A closing dialog first tries to give the focus back to where it was. */
const SETTLE_MS = 50;

/** Marks the area that takes the focus. */
export const focusFallback: object = { dataSet: { focusFallback: '' }, tabIndex: -1 };

export function restoreFocus(wasCovered = true): void {
  if (!hasKeyboard()) return;
  const area = document.querySelector<HTMLElement>('[data-focus-fallback]');
  if (!area) return;
  const isCovered = document.querySelector('[aria-modal=true]') !== null;
  if (isCovered || wasCovered) setTimeout(restoreFocus, SETTLE_MS, isCovered);
  else if (document.activeElement === document.body) {
    (area.querySelector('textarea') ?? area).focus({ preventScroll: true });
  }
}
