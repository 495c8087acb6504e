/** Whether the tab bar shows the spaces tab. Hidden is an empty marker file; only that it exists counts. */
import { createSerial } from '#/base/serial';
import { files } from '#/platform/files';
import { createPreference } from './preference';

const MARKER = 'documents/space-tab-hidden';
const preference = createPreference(true);
const inTurn = createSerial();

export function initSpaceNavPref(): void {
  try {
    preference.start(!files.exists(MARKER));
  } catch {
    preference.start(true);
  }
}

export function setSpaceNavPref(shown: boolean): void {
  if (shown === preference.get()) return;
  preference.set(shown);
  // In turn, or a quick second change could land before the first.
  inTurn(() => (shown ? files.remove(MARKER) : files.write(MARKER, new Uint8Array()))).catch(
    () => {},
  );
}

export const useSpaceNavPref = preference.use;
