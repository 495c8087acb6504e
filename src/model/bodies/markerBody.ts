/**
 * Structured content is sent as text: a control character, the format's name and compact JSON.
 * Other clients and stored history rely on these exact bytes.
 */
const MARK = '\u0001';

export const bodyMarker = (word: string) => `${MARK}${word}:`;

/** Members without a value are left out. */
export const writeBody = (marker: string, record: object) => marker + JSON.stringify(record);

/** Parses the JSON object after the marker. Returns undefined for any other body. */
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
