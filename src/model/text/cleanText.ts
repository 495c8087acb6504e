/**
 * Cleans names and one-line texts, so that invisible characters can't pass for a name and direction
 * controls can't disguise a file's extension.
 */

// Characters that render as nothing, including white space.
const INVISIBLE =
  '\\s\\u00ad\\u0600-\\u0605\\u061c\\u06dd\\u070f\\u115f\\u1160\\u180e\\u200b-\\u200f\\u202a-\\u202e' +
  '\\u2060-\\u2064\\u2066-\\u206f\\u2800\\u3164\\ufeff\\uffa0\\ufff9-\\ufffb';
const VISIBLE = new RegExp(`[^${INVISIBLE}]`, 'u');
const VISIBLE_NO_CONTROL = new RegExp(`[^${INVISIBLE}\\p{Cc}]`, 'u');

const UNSEEN_IN_LINE = /[\p{Cc}\u061c\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/gu;
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** Drops a trailing high surrogate whose low surrogate was cut off. */
export function withoutCutSurrogate(text: string): string {
  const last = text.charCodeAt(text.length - 1);
  return last >= 0xd800 && last <= 0xdbff ? text.slice(0, -1) : text;
}

/** At most `max` UTF-16 units. */
export const cut = (text: string, max: number) =>
  text.length > max ? withoutCutSurrogate(text.slice(0, max)) : text;

/** Every label, name, question and title passes through this, when written and when read. */
export function cleanLine(text: string, max: number): string {
  return cut(text.replace(UNSEEN_IN_LINE, ' ').replace(/\s+/g, ' ').trim(), max);
}

export const cleanFileName = (name: string) => name.replace(DIRECTION_MARKS, '');

/** Control characters count as visible here; `hasVisibleText` is stricter. */
export const hasVisibleCharacter = (text: string) => VISIBLE.test(text);

export const hasVisibleText = (text: string) => VISIBLE_NO_CONTROL.test(text);

export function trimInvisible(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && !VISIBLE_NO_CONTROL.test(text[start]!)) start++;
  while (end > start && !VISIBLE_NO_CONTROL.test(text[end - 1]!)) end--;
  return text.slice(start, end);
}
