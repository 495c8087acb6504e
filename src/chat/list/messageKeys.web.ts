/**
 * Keyboard navigation in the message list. Tab stops once in the list, at the newest message, and
 * then at that message's controls. The arrow keys move between messages, and Enter opens the menu.
 */

import type { FocusEvent, KeyboardEvent } from 'react';
import { menuPress } from '#/ui/controls/menuPress';
import { isTabbing } from '#/ui/keyboard/tabKey.web';

type KeyPress = KeyboardEvent<HTMLElement>;

const ROW = '[data-message-row]';
const BUBBLE = '[data-bubble]';
const CONTROL = '[tabindex="0"]:not([aria-disabled=true])';

export const messageRow: object = { dataSet: { messageRow: '' } };

export const bubbleKeys = (onMenu: (() => void) | undefined): object => ({
  ...menuPress(onMenu),
  dataSet: { bubble: '' },
  tabIndex: -1,
  onKeyDown(event: KeyPress) {
    if (event.key !== 'Enter' || event.target !== event.currentTarget || !onMenu) return;
    event.preventDefault();
    onMenu();
  },
});

/** The row's tab stop: its checkbox in selection mode, otherwise its bubble. */
const stopOf = (row: Element | null | undefined) =>
  row?.querySelector<HTMLElement>('[role=checkbox]') ?? row?.querySelector<HTMLElement>(BUBBLE);

const rowOf = (target: EventTarget) => (target as Element).closest(ROW);

function neighbour(list: Element, row: Element, step: 1 | -1) {
  const rows = [...list.querySelectorAll(ROW)];
  for (let at = rows.indexOf(row) + step; rows[at]; at += step) {
    const stop = stopOf(rows[at]);
    if (stop) return stop;
  }
  return undefined;
}

/** Focuses a temporary element at the list's edge, so that the browser's Tab continues from there. */
function leave(list: HTMLElement, isBack: boolean) {
  const edge = document.createElement('span');
  edge.tabIndex = -1;
  if (isBack) list.before(edge);
  else list.firstElementChild?.after(edge);
  edge.focus({ preventScroll: true });
  setTimeout(() => edge.remove());
}

function onKeyDown(event: KeyPress) {
  const { key, shiftKey, currentTarget: list } = event;
  const row = rowOf(event.target);
  if (!row || event.defaultPrevented) return;
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    event.preventDefault();
    neighbour(list, row, key === 'ArrowUp' ? 1 : -1)?.focus();
  } else if (key === 'Tab') {
    const stop = stopOf(row);
    const stops = [...new Set([stop, ...row.querySelectorAll<HTMLElement>(CONTROL)])];
    const next = stops[stops.indexOf(event.target as HTMLElement) + (shiftKey ? -1 : 1)];
    if (!next) return leave(list, shiftKey);
    event.preventDefault();
    next.focus();
  }
}

/** Tab always enters the list at the newest message. A closing sheet returns to its own message. */
function onFocus({ target, currentTarget: list, relatedTarget }: FocusEvent<HTMLElement>) {
  const isInside = target === list || list.firstElementChild?.contains(target);
  if (!isInside || target.matches(BUBBLE) || !isTabbing()) return;
  if (list.firstElementChild?.contains(relatedTarget)) return;
  const stop = [...list.querySelectorAll(ROW)].map(stopOf).find(Boolean);
  if (stop !== target) stop?.focus();
}

export const listKeys: object = { tabIndex: 0, onKeyDown, onFocus };
