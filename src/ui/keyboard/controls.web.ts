/** Finds the controls of the page that the Tab key stops at. */

const CONTROLS =
  ':is(button, a[href], input, textarea, [tabindex]):not([tabindex="-1"], :disabled)';

export const isShown = (element: Element): boolean =>
  element.isConnected &&
  !element.closest('[inert]') &&
  element.checkVisibility({ visibilityProperty: true });

/** In the order of the Tab key. */
export const controlsIn = (scope: Element): HTMLElement[] =>
  [...scope.querySelectorAll<HTMLElement>(CONTROLS)].filter(isShown);

export const nameOf = (control: Element): string =>
  control.getAttribute('aria-label') ?? control.textContent;

export function ancestorsOf({ parentElement }: Element): HTMLElement[] {
  const isTop = !parentElement || parentElement === document.body;
  return isTop ? [] : [parentElement, ...ancestorsOf(parentElement)];
}
