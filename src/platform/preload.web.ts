/**
 * Loads what modules read while they load: awaited before the app's root module is imported. Two
 * windows would write over each other's data, so the second one waits until the first has closed.
 */
import { loadFiles } from './files.web';
import { loadSecrets } from './secureStore.web';

/** A page that is being reloaded lets go of its lock a moment later. */
const RELOAD_MS = 1500;

function onlyWindow(onOtherWindow?: () => void): Promise<void> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return Promise.resolve();
  const waiting = setTimeout(() => onOtherWindow?.(), RELOAD_MS);
  return new Promise((resolve, reject) => {
    const held = () => {
      clearTimeout(waiting);
      resolve();
      // Never settles: the browser frees the lock when the page goes.
      return new Promise(() => {});
    };
    locks.request('quelmor-window', held).catch(reject);
  });
}

export async function preloadPlatform(onOtherWindow?: () => void): Promise<void> {
  await onlyWindow(onOtherWindow);
  await Promise.all([loadFiles(), loadSecrets()]);
}
