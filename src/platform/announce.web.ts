/** Announcements in the browser go through a visually hidden live region. */
import type { Announce } from './announce.types';

const STYLE = 'position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';

/** Long enough to be spoken. A text that stayed could still be read by the next account. */
const KEPT_MS = 4000;

let region: HTMLElement | null = null;
let clearing: ReturnType<typeof setTimeout> | undefined;

function createRegion(): HTMLElement {
  const made = document.createElement('div');
  made.setAttribute('aria-live', 'polite');
  made.style.cssText = STYLE;
  document.body.append(made);
  return made;
}

export const announce: Announce = (text) => {
  if (typeof document === 'undefined') return;
  region ??= createRegion();
  // Clear it first, or the same text twice in a row would be spoken only once.
  region.textContent = '';
  setTimeout(() => {
    region!.textContent = text;
  }, 50);
  clearTimeout(clearing);
  clearing = setTimeout(() => {
    region!.textContent = '';
  }, KEPT_MS);
};
