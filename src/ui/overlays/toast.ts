/**
 * A short notice that goes away by itself. The system draws it above the lock screen, so while the
 * app is locked the newest one waits until it is unlocked.
 */
import { isAppLocked, whenUnlocked } from '#/lock/appLock';
import { hideToast, toast as systemToast } from '#/platform/toast';

const LONG_TEXT = 45;

let waiting: string | undefined;

export function toast(text: string): void {
  if (isAppLocked()) {
    waiting = text;
    void whenUnlocked().then(showWaiting);
  } else {
    systemToast(text, text.length > LONG_TEXT ? 'long' : 'short');
  }
}

function showWaiting() {
  const text = waiting;
  waiting = undefined;
  if (text !== undefined) toast(text);
}

/** Drops the waiting toast, and hides the one on screen where the system allows that. */
export function dismissToasts(): void {
  waiting = undefined;
  hideToast?.();
}
