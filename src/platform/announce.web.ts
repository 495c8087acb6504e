/** Screen readers speak what changes inside a live region; this one is not seen. */
import type { Announce } from './announce.types';

const STYLE = 'position:absolute;width:1px;height:1px;overflow:hidden;clip-path:inset(50%)';

let region: HTMLElement | null = null;

function place(): HTMLElement {
  const made = document.createElement('div');
  made.setAttribute('aria-live', 'polite');
  made.style.cssText = STYLE;
  document.body.append(made);
  return made;
}

export const announce: Announce = (text) => {
  if (typeof document === 'undefined') return;
  region ??= place();
  // Emptied first: the same text twice in a row is no change.
  region.textContent = '';
  setTimeout(() => {
    region!.textContent = text;
  }, 50);
};
