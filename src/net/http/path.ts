/**
 * Builds URL paths that contain ids. Ids come from other people's clients, so each is encoded, and
 * "." and ".." are rejected to prevent path traversal.
 */
import { ApiError } from '#/base/errors';
import { fromUtf8, utf8 } from '#/crypto/bytes';

function segment(value: string | number): string {
  const text = String(value);
  // A truncated name can end in a lone surrogate, which can't be URL-encoded.
  if (['', '.', '..'].includes(text) || fromUtf8(utf8(text)) !== text) {
    throw new ApiError(400, 'invalid_request', 'not a usable id');
  }
  return encodeURIComponent(text);
}

export const encodeText = (text: string): string => encodeURIComponent(fromUtf8(utf8(text)));

/** path`/v1/conversations/${chat}/title` */
export const path = (parts: TemplateStringsArray, ...ids: (string | number)[]): string =>
  parts.reduce((whole, part, at) => whole + segment(ids[at - 1] ?? '') + part);

/** Builds a query string from the defined values, or returns "" if there are none. */
export function query(members: Record<string, string | number | boolean | undefined>): string {
  const pairs = Object.entries(members)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${encodeText(String(value))}`);
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}
