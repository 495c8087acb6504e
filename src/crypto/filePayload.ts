/** The body of an encrypted file message: a marker, then what a receiver needs to open the file. */
import { parseRecord } from '#/base/json';
import type { FilePayload } from './types';

export const FILE_MARKER = '\u0001qm-file:';
const NAME_MAX = 200;

export const encodeFilePayload = (payload: FilePayload): string =>
  FILE_MARKER + JSON.stringify(payload);

const textOr = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);

/** Returns null for anything that is not a valid payload. */
export function decodeFilePayload(body: string): FilePayload | null {
  if (!body.startsWith(FILE_MARKER)) return null;
  const value = parseRecord(body.slice(FILE_MARKER.length));
  if (typeof value?.id !== 'string' || typeof value.key !== 'string') return null;
  if (typeof value.size !== 'number') return null;
  return {
    id: value.id,
    key: value.key,
    name: textOr(value.name, 'berkas').slice(0, NAME_MAX),
    mime: textOr(value.mime, 'application/octet-stream'),
    size: value.size,
    caption: textOr(value.caption, ''),
  };
}
