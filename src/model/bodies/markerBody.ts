/**
 * Things that are no text travel as text: a control character, a word that names the format, and
 * compact JSON. Other clients and stored history hold the same bytes, so none of them may change.
 */
const MARK = '\u0001';

export const bodyMarker = (word: string) => `${MARK}${word}:`;

/** Members without a value are left out. */
export const writeBody = (marker: string, record: object) => marker + JSON.stringify(record);

/** The object behind the marker; nothing for another body, broken JSON or anything but an object. */
export function readBody(marker: string, body: string): Record<string, unknown> | undefined {
  return body.startsWith(marker) ? readRecord(body.slice(marker.length)) : undefined;
}

export function readRecord(json: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(json);
    const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value);
    return isRecord ? (value as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}
