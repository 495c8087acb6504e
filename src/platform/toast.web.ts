/** The browser has no toasts: a small element at the foot of the page, one text at a time. */
import type { HideToast, Toast } from './toast.types';

const SHOWN_MS = { short: 2000, long: 3500 };
const STYLE =
  'position:fixed;left:50%;bottom:72px;transform:translateX(-50%);z-index:2147483647;' +
  'width:max-content;max-width:min(80vw,420px);box-sizing:border-box;padding:10px 16px;' +
  'border-radius:20px;pointer-events:none;text-align:center;color:#fff;' +
  'font:14px/20px Roboto,Helvetica,Arial,sans-serif;background:rgba(58,60,82,0.97)';

/**
 * Made by the first toast and then reused, so a new text replaces the one on screen.
 */
let element: HTMLElement | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function createElement(): HTMLElement {
  const made = document.createElement('div');
  made.setAttribute('role', 'status');
  made.setAttribute('aria-live', 'polite');
  document.body.append(made);
  return made;
}

function hide() {
  if (!element) return;
  element.textContent = '';
  element.style.display = 'none';
}

export const toast: Toast = (text, length) => {
  if (typeof document === 'undefined') return;
  element ??= createElement();
  // Assigning the whole inline style also drops the `display: none` that `hide` left behind.
  element.style.cssText = STYLE;
  element.textContent = text;
  // Otherwise the previous toast's timer would hide this one early: a text shown 1500 ms after a
  // short toast would vanish after 500 ms.
  clearTimeout(timer);
  timer = setTimeout(hide, SHOWN_MS[length]);
};

export const hideToast: HideToast = hide;
