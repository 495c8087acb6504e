/**
 * Removes a copy that another app shows once the user is back in this one. A copy that was shown
 * without leaving the app is removed after five minutes, when the app has the focus.
 */
import { appLife } from '#/platform/appLife';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { discard, SHARED_FILE_MS } from './temporaryFiles';

const MAX_WATCHES = 16;

let running = 0;

export interface ReturnWatch {
  opened(): void;
  /** Ends the watch and keeps the file. */
  stop(): void;
}

/** Null when too many copies are being watched already. */
export function discardOnReturn(file: LocalFile): ReturnWatch | null {
  if (running >= MAX_WATCHES) return null;
  running++;
  let leftApp = appLife.state() !== 'active';
  let blurred = false;
  let shown = false;
  let timeUp = false;
  let finished = false;

  function stop() {
    if (finished) return;
    finished = true;
    running--;
    clearTimeout(timer);
    offState();
    offFocus();
  }

  function check() {
    if (finished || !shown || blurred || !(leftApp || timeUp)) return;
    if (appLife.state() !== 'active') return;
    stop();
    void discard(file);
  }

  const offState = appLife.onState((state) => {
    if (state === 'active') blurred = false;
    else leftApp = true;
    check();
  });
  const offFocus = appLife.onFocus((isFocused) => {
    blurred = !isFocused;
    leftApp ||= blurred;
    check();
  });
  const timer = setTimeout(() => {
    timeUp = true;
    check();
  }, SHARED_FILE_MS);

  return {
    opened() {
      shown = true;
      check();
    },
    stop,
  };
}
