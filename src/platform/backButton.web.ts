/**
 * Maps Escape and the browser's back button to the phone's back button. The page pushes one extra
 * history entry, so that going back reaches the app's handlers before it leaves the page.
 */
import type { Off } from './appLife.types';

const BASE_ENTRY = 'base';
const APP_ENTRY = 'app';
/** Time for the browser to leave the page, if there is a previous one. */
const LEAVE_MS = 1000;

export function createBackButton(page: Window | undefined) {
  const handlers: (() => boolean)[] = [];

  const press = () => [...handlers].reverse().some((handler) => handler());
  const pushAppEntry = () => page?.history.pushState(APP_ENTRY, '');

  function start() {
    if (!page) return;
    if (page.history.state !== APP_ENTRY) {
      page.history.replaceState(BASE_ENTRY, '');
      pushAppEntry();
    }
    page.addEventListener('popstate', ({ state }) => {
      if (state !== BASE_ENTRY) return;
      if (press()) return pushAppEntry();
      page.history.back();
      setTimeout(pushAppEntry, LEAVE_MS);
    });
    // On the window, so that an open modal, which listens on the document, gets the key first.
    page.addEventListener('keyup', (event) => {
      if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented) press();
    });
  }

  let started = false;
  return {
    onBack(handler: () => boolean): Off {
      if (!started) start();
      started = true;
      handlers.push(handler);
      return () => {
        const at = handlers.indexOf(handler);
        if (at >= 0) handlers.splice(at, 1);
      };
    },
  };
}
