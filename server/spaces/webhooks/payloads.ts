/** Reads values out of a sender's JSON by JSON Pointer. */

import { type Body, record } from '../../core/input';
import { refuse } from '../../core/refusal';

export const isObject = (value: unknown): value is Body =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function parsePayload(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // Callers report it like any other payload of the wrong shape.
    return undefined;
  }
}

/** The empty path reads nothing. */
export function valueAt(payload: unknown, path = ''): unknown {
  if (!path.startsWith('/')) return undefined;
  let value = payload;
  for (const segment of path.slice(1).split('/')) {
    const name = segment.replaceAll('~1', '/').replaceAll('~0', '~');
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, name))
      return undefined;
    value = (value as Body)[name];
  }
  return value;
}

/** Numbers and booleans become texts; everything else stays as it is. */
export const asText = (value: unknown) =>
  typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;

export function eventIdAt(payload: unknown, path: string | undefined): string | undefined {
  const value = valueAt(payload, path);
  const id = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
  return id && id.length <= 128 ? id : undefined;
}

/** A member of a request that maps names to texts. */
export function textsByName(body: Body, name: string): Record<string, string> {
  const value = record(body[name] ?? {}, name);
  const areTexts = Object.values(value).every((one) => typeof one === 'string');
  return areTexts ? (value as Record<string, string>) : refuse('invalid_request');
}
