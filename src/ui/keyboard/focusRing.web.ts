/**
 * The focus ring is drawn around a control. Where a container or the window would cut it off, as
 * with a row that fills a list, `data-ring` makes the page's style sheet draw it inside.
 */

import { ancestorsOf } from './controls.web';
import { isTabbing } from './tabKey.web';

/** The ring's width and its distance from the control. */
const REACH = 4;

function isCutOff(control: HTMLElement): boolean {
  const own = control.getBoundingClientRect();
  return [...ancestorsOf(control), document.body].some((ancestor) => {
    if (getComputedStyle(ancestor).overflow === 'visible') return false;
    const { top, right, bottom, left } = ancestor.getBoundingClientRect();
    return Math.min(own.top - top, right - own.right, bottom - own.bottom, own.left - left) < REACH;
  });
}

export function fitFocusRing({ target }: FocusEvent): void {
  const byTab = isTabbing();
  // The browser scrolls the control into view after this event, but not one that it sees a part of.
  requestAnimationFrame(() => {
    if (!(target instanceof HTMLElement) || !target.matches(':focus-visible')) return;
    if (byTab && isCutOff(target)) target.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    const { display, overflow } = getComputedStyle(target);
    if (display === 'inline' || !isCutOff(target)) delete target.dataset.ring;
    // `over` adds a layer above the control's pictures, which would scroll away in a scroll view.
    else target.dataset.ring = /auto|scroll/.test(overflow) ? 'inside' : 'over';
  });
}
