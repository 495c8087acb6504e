/**
 * Loads the storage that modules read synchronously; awaited before the app's root module is
 * imported. Two windows would overwrite each other's data, so a second one waits until the first
 * has closed.
 */
import { loadFiles } from './files.web';
import { loadSecrets } from './secureStore.web';

/** A page that is reloading releases its lock within this time. */
const RELOAD_MS = 1500;

function onlyWindow(onOtherWindow?: () => void): Promise<void> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return Promise.resolve();
  const waiting = setTimeout(() => onOtherWindow?.(), RELOAD_MS);
  return new Promise((resolve, reject) => {
    const holdLock = () => {
      clearTimeout(waiting);
      resolve();
      // Never settles: the browser frees the lock when the page goes.
      return new Promise(() => {});
    };
    locks.request('quelmor-window', holdLock).catch(reject);
  });
}

export async function preloadPlatform(onOtherWindow?: () => void): Promise<void> {
  await onlyWindow(onOtherWindow);
  await Promise.all([loadFiles(), loadSecrets()]);
}
