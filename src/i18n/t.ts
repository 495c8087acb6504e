/**
 * The text of a key in the app's language, its placeholders filled.
 * A key that the language lacks shows in English, an unknown key as itself.
 */

import { catalogs } from './catalogs';
import { isolate } from './isolate';
import { getLocale, useLocale } from './locale';
import { format, type MessageParams } from './messageFormat';
import type { ParamsOf, TextKey } from './textKeys';

/** For display. Parameters are isolated, so that a right-to-left name can't garble the sentence. */
export const t = <Key extends TextKey>(key: Key, ...[params]: ParamsOf<Key>): string =>
  filled(key, params && isolated(params));

function isolated(params: MessageParams): MessageParams {
  const entries = Object.entries(params);
  return Object.fromEntries(
    entries.map(([name, value]) => [name, typeof value === 'string' ? isolate(value) : value]),
  );
}

/** For text that is stored, sent, copied or exported. Parameters go in unchanged. */
export const storedText = <Key extends TextKey>(key: Key, ...[params]: ParamsOf<Key>): string =>
  filled(key, params);

function filled(key: string, params?: MessageParams): string {
  const language = getLocale();
  const message = catalogs[language].get(key) ?? catalogs.en.get(key) ?? key;
  return format(message, language, params);
}

/**
 * The key that a stored or received value, or a number, names within a family of texts. A value that
 * this version doesn't know gives a key without a text, which shows as itself.
 */
export const keyIn = (family: string, value: string | number) => `${family}.${value}` as TextKey;

/** `t` for a component, which renders again when the language changes. */
export function useT(): typeof t {
  useLocale();
  return t;
}
