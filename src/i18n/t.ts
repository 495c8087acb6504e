/**
 * The text of a key in the app's language, its placeholders filled.
 * A key that the language lacks shows in English, an unknown key as itself.
 */

import { catalogs } from './catalogs';
import { getLocale, useLocale } from './locale';
import { format, type MessageParams } from './messageFormat';

export function t(key: string, params?: MessageParams): string {
  const language = getLocale();
  const message = catalogs[language].get(key) ?? catalogs.en.get(key) ?? key;
  return format(message, language, params);
}

/** `t` for a screen, which is drawn again when the language changes. */
export function useT(): typeof t {
  useLocale();
  return t;
}
