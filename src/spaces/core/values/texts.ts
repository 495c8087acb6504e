/** Cleaning, measuring and searching the texts that members write into a space. */
import { codePointCount } from '#/model/chats/limits';

/** Control characters other than tab, LF and CR, and the marks that change the reading direction. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it removes
const UNSAFE = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

export const hasUnsafeCharacter = (text: string) => text.search(UNSAFE) >= 0;

export function cleanText(text: string, multiline = false): string {
  const safe = text.replace(UNSAFE, '');
  return multiline ? safe.replace(/\r\n?/g, '\n') : safe.replace(/[\t\r\n]+/g, ' ').trim();
}

/** Counts code points. */
export const isLongerThan = (text: string, limit: number) =>
  text.length > limit && codePointCount(text) > limit;

export const firstCodePoints = (text: string, count: number) =>
  text.length > count ? Array.from(text).slice(0, count).join('') : text;

/** A test for "one of these texts contains the query"; undefined when the query is blank. */
export function searchFor(query = '') {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return undefined;
  return (texts: (string | undefined)[]) =>
    texts.some((text) => text?.toLowerCase().includes(wanted));
}
