/**
 * What search sees of a stored message, and when a query matches it. The store's own search
 * applies both to every message, so a change here changes what people find.
 */

import { decodeFilePayload, FILE_MARKER } from '#/crypto/filePayload';
import type { KeptMessage } from '#/model/records';
import { joinFacts } from '#/model/text/joinFacts';

export function searchableText(message: KeptMessage): string {
  const { kind, body, media } = message;
  if (kind === 'op' || (message.enc && !message.secure)) return '';
  if (body.startsWith(FILE_MARKER)) {
    const file = message.secure ? decodeFilePayload(body) : null;
    return file ? joined(file.caption, media && file.name) : '';
  }
  return kind === 'text' && !media ? body : joined(body, media?.name);
}

const joined = (...parts: (string | undefined)[]) =>
  joinFacts(...parts.map((part) => part?.trim()));

export const matchesQuery = (text: string, query: string) =>
  text.toLowerCase().includes(query.trim().toLowerCase());
