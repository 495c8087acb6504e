/**
 * Reads JSON that may be missing, damaged or hostile: stored text, server answers and what other
 * people send. Nothing here throws.
 */
type JsonText = string | null | undefined;

/** True for a JSON object; false for an array and for null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The value if it is an object, otherwise an empty one. */
export const asRecord = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** Undefined when there is no text or it is not JSON. */
export function parseJson(text: JsonText): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    // Besides a SyntaxError, the phone's engine throws a RangeError for very deep nesting.
    return undefined;
  }
}

/** Undefined unless the text is a JSON object. */
export function parseRecord(text: JsonText): Record<string, unknown> | undefined {
  const value = parseJson(text);
  return isRecord(value) ? value : undefined;
}

/** Empty unless the text is a JSON array. */
export function parseList(text: JsonText): unknown[] {
  const value = parseJson(text);
  return Array.isArray(value) ? value : [];
}
