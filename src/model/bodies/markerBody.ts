/**
 * Structured content is sent as text: a control character, the format's name and compact JSON.
 * Other clients and stored history rely on these exact bytes.
 */
import { parseRecord } from '#/base/json';

const MARK = '\u0001';

export const bodyMarker = (word: string) => `${MARK}${word}:`;

/** Members without a value are left out. */
export const writeBody = (marker: string, record: object) => marker + JSON.stringify(record);

/** Parses the JSON object after the marker. Returns undefined for any other body. */
export function readBody(marker: string, body: string): Record<string, unknown> | undefined {
  return body.startsWith(marker) ? parseRecord(body.slice(marker.length)) : undefined;
}
