/**
 * The modals that are open in the browser. Only the top one can be used: the app and the other
 * modals are inert. Closing one gives the focus back at once, so a later `focus()` always wins.
 */

/** Where a modal stands in the stack, and where the focus returns to when it closes. */
export interface Opening {
  order: number;
  /** The first of these that can still take the focus gets it. A menu item is often gone by then. */
  returnTo: Element[];
}

interface OpenModal extends Opening {
  element: HTMLElement;
}

const COVER_POLL_MS = 50;

let stack: OpenModal[] = [];
let openings = 0;

const isFocusLost = ({ activeElement, body } = document) =>
  !activeElement || activeElement === body || activeElement.closest('[inert]') !== null;

/** Call this while rendering: once the modal is in the page, a field in it may have the focus. */
export function beginOpening(): Opening {
  openings += 1;
  const focused = document.activeElement;
  const earlier = stack.at(-1)?.returnTo ?? [];
  return { order: openings, returnTo: focused ? [focused, ...earlier] : earlier };
}

function setStack(next: OpenModal[]): void {
  stack = next.sort((a, b) => a.order - b.order);
  document.getElementById('root')?.toggleAttribute('inert', stack.length > 0);
  for (const modal of stack) modal.element.inert = modal !== stack.at(-1);
}

function recoverFocus(candidates: Element[]): void {
  for (const candidate of [...candidates, stack.at(-1)?.element]) {
    if (!isFocusLost()) return;
    if (candidate instanceof HTMLElement) candidate.focus({ preventScroll: true });
  }
}

/** Puts the element on the stack, and returns the function that takes it off again. */
export function openModal(element: HTMLElement, opening: Opening): () => void {
  const modal = { ...opening, element };
  setStack([...stack, modal]);
  recoverFocus([]);
  return () => {
    element.inert = true;
    setStack(stack.filter((other) => other !== modal));
    // After React's commit, so that a field which appears in the same commit keeps its focus.
    queueMicrotask(() => recoverFocus(opening.returnTo));
  };
}

export const isTopModal = (element: Element | null) => stack.at(-1)?.element === element;

/** Runs `step` as soon as no modal or call screen covers the element, unless it is gone by then. */
export function whenUncovered(element: Element | null, step: () => void): void {
  if (!element?.isConnected) return;
  const cover = stack.at(-1)?.element ?? document.querySelector('#root [aria-modal=true]');
  if (cover && !cover.contains(element)) setTimeout(whenUncovered, COVER_POLL_MS, element, step);
  else step();
}
