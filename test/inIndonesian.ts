/**
 * Translates what an English screen shows. Dates, numbers and texts with plural forms stay as they
 * are.
 */
import { catalogs } from '#/i18n/catalogs';

const PLACEHOLDER = /\{(\w+)\}/g;
/** Texts such as "{name}: {text}" would match almost anything. */
const MIN_OWN_LETTERS = 5;

const pairs = [...catalogs.en].map(([key, en]) => [en, catalogs.id.get(key) ?? en] as const);
const exact = new Map(pairs);
const patterns = pairs.flatMap(([en, id]) => {
  const names = [...en.matchAll(PLACEHOLDER)].map(([, name]) => name);
  const letters = en.replace(PLACEHOLDER, '').replace(/\W/g, '').length;
  if (names.length === 0 || letters < MIN_OWN_LETTERS) return [];
  const source = en.replace(PLACEHOLDER, '\0').replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
  return [{ english: new RegExp(`^${source.replaceAll('\0', '(.+)')}$`, 's'), names, id }];
});

function translate(text: string): string {
  const known = exact.get(text);
  if (known) return known;
  for (const { english, names, id } of patterns) {
    const values = english.exec(text)?.slice(1);
    if (values) return id.replace(PLACEHOLDER, (all, name) => values[names.indexOf(name)] ?? all);
  }
  return text;
}

export const inIndonesian = (text: string): string =>
  exact.has(text) ? translate(text) : text.split(' · ').map(translate).join(' · ');
