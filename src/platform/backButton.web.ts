/**
 * The phone's back button in a browser: Escape, and the browser's own back. The page keeps one
 * history entry in front of its first, so that going back reaches the app before it leaves.
 */
import type { Off } from './appLife.types';

const GROUND = 'ground';
const APP = 'app';
/** Long enough for the browser to leave the page where there was one before it. */
const LEAVE_MS = 1000;

export function createBackButton(page: Window | undefined) {
  const handlers: (() => boolean)[] = [];

  const press = () => [...handlers].reverse().some((handler) => handler());
  const stepIn = () => page?.history.pushState(APP, '');

  function start() {
    if (!page) return;
    if (page.history.state !== APP) {
      page.history.replaceState(GROUND, '');
      stepIn();
    }
    page.addEventListener('popstate', ({ state }) => {
      if (state !== GROUND) return;
      if (press()) return stepIn();
      page.history.back();
      setTimeout(stepIn, LEAVE_MS);
    });
    // On release, like the dialogs of react-native-web: they keep the key from reaching the window.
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
