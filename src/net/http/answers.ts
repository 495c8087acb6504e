/**
 * Reads fields of a JSON response. A response that is not an object is an error, not an empty list.
 */
import { BodyParseError } from '#/base/errors';

export function member<T>(answer: unknown, name: string): T | undefined {
  if (typeof answer !== 'object' || answer === null) {
    throw new BodyParseError(`an answer with "${name}" was expected`);
  }
  return (answer as Record<string, unknown>)[name] as T | undefined;
}

/** Some servers write an empty list as null. */
export function listIn<T>(answer: unknown, name: string): T[] {
  const list = member<T[]>(answer, name) ?? [];
  if (!Array.isArray(list)) throw new BodyParseError(`"${name}" is no list`);
  return list;
}

/** Throws when the field is missing. */
export function neededIn<T>(answer: unknown, name: string): T {
  const value = member<T>(answer, name);
  if (value === undefined || value === null)
    throw new BodyParseError(`"${name}" is missing in the answer`);
  return value;
}
