/**
 * Whether the floating window of a call is still open after the call has ended. Nothing in JavaScript
 * can close that window, and it would go on to show the app. So the app hides until the user has
 * enlarged or closed it.
 */
import { createStore, useStore } from '#/base/store';
import { appLife } from '#/platform/appLife';
import { floatingWindow } from '#/platform/calls/floatingWindow';

const CHECK_MS = 200;

const isLeftOver = createStore(false);
let timer: ReturnType<typeof setTimeout> | undefined;

export const useLeftoverWindow = (): boolean => useStore(isLeftOver);

/**
 * While the window floats, the app counts as in the background and its timers stand still. Right after
 * the return, the system can still report the window.
 */
function check(): void {
  clearTimeout(timer);
  if (!isLeftOver.get() || appLife.state() !== 'active') return;
  if (floatingWindow?.isInPip()) timer = setTimeout(check, CHECK_MS);
  else isLeftOver.set(false);
}
appLife.onState(check);

/** Called when a call begins or ends, with whether the window shows nothing but an ended call. */
export function setLeftoverWindow(isOpen: boolean): void {
  isLeftOver.set(isOpen);
  check();
}
