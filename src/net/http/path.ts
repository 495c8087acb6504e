/**
 * Paths with ids in them. Ids are made by other people's clients, so each is encoded and the two
 * names that would climb to another path are refused; ordinary ids keep their bytes.
 */
import { ApiError } from '#/base/errors';
import { fromUtf8, utf8 } from '#/crypto/bytes';

function segment(value: string | number): string {
  const text = String(value);
  // Half a character, which a cut name can end in, is no text that can be encoded.
  if (['', '.', '..'].includes(text) || fromUtf8(utf8(text)) !== text) {
    throw new ApiError(400, 'invalid_request', 'not a usable id');
  }
  return encodeURIComponent(text);
}

export const encodeText = (text: string): string => encodeURIComponent(fromUtf8(utf8(text)));

/** path`/v1/conversations/${chat}/title` */
export const path = (parts: TemplateStringsArray, ...ids: (string | number)[]): string =>
  parts.reduce((whole, part, at) => whole + segment(ids[at - 1] ?? '') + part);

/** "?" and the members that are there, or nothing. */
export function query(members: Record<string, string | number | boolean | undefined>): string {
  const pairs = Object.entries(members)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${encodeText(String(value))}`);
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}
