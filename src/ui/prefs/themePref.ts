/** The theme preference: light, dark, or the device's setting. */
import { appearance } from '#/platform/appearance';
import { createPreference, readStored, writeStored } from './preference';

/**
 * The value 'system' forces no scheme of its own.
 */
export type ThemePref = 'system' | 'light' | 'dark';

const NAME = 'qm-theme';
const preference = createPreference<ThemePref>('system');

export async function initThemePref(): Promise<void> {
  const stored = await readStored(NAME);
  // A missing or unknown value leaves the preference at 'system', its starting value. A stored
  // 'system' ends here too, as it has no scheme to set.
  if (stored !== 'light' && stored !== 'dark') return;
  preference.set(stored);
  appearance.setScheme(stored);
}

export function setThemePref(theme: ThemePref): void {
  // `setScheme` gets null for 'system', because that choice names neither light nor dark.
  appearance.setScheme(theme === 'system' ? null : theme);
  preference.set(theme);
  writeStored(NAME, theme);
}

export const useThemePref = preference.use;
