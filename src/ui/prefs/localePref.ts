/** Stores the chosen language; no entry means that the app follows the device. */
import type { LocaleStorage } from '#/i18n/locale';
import { device } from '#/platform/device';
import { secureStore } from '#/platform/secureStore';
import { readStored } from './preference';

const NAME = 'qm-lang';

export const mobileLocaleStorage: LocaleStorage = {
  get: () => readStored(NAME),
  set: (code) => secureStore.set(NAME, code),
  clear: () => secureStore.delete(NAME),
};

/** In order of preference; empty when the device reports none. */
export function deviceLanguages(): string[] {
  try {
    return device.locales().filter(Boolean);
  } catch {
    // The app falls back to its default language.
    return [];
  }
}
