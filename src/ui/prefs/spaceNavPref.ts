/** Whether the tab bar shows the spaces tab. Hidden is an empty marker file; only that it exists counts. */
import { createSerial } from '#/base/serial';
import { files } from '#/platform/files';
import { createPreference } from './preference';

const MARKER = 'documents/space-tab-hidden';
const preference = createPreference(true);
const inTurn = createSerial();

export function initSpaceNavPref(): void {
  try {
    preference.set(!files.exists(MARKER));
  } catch {
    // Unreadable storage gives the default, which shows the tab.
    preference.set(true);
  }
}

export function setSpaceNavPref(shown: boolean): void {
  if (shown === preference.get()) return;
  preference.set(shown);
  // Writes are queued, so that a quick second change can't be overwritten by the first.
  inTurn(() => (shown ? files.remove(MARKER) : files.write(MARKER, new Uint8Array()))).catch(
    // The choice still holds in memory; the next start shows the older one.
    (error) => console.warn('a preference could not be stored', error),
  );
}

export const getSpaceNavPref = preference.get;
export const useSpaceNavPref = preference.use;
