/** Rules for single fields. Each gives the cleaned value or an `Invalid` with a code; none throws. */
import { isRecord } from '#/base/json';
import type { Share } from '#/spaces/core/types';
import { MAX_MINOR } from '#/spaces/core/values/money';
import { cleanText, isLongerThan } from '#/spaces/core/values/texts';
import { LIMITS } from './limits';
import { isEntityId } from './opFormat';

/**
 * A class of its own lets callers tell a refusal from a cleaned value with `instanceof`, even
 * where the cleaned value is itself a string, a list or null.
 */
export class Invalid {
  constructor(readonly code: string) {}
}

export type Rule<T = unknown> = (value: unknown) => T | Invalid;

/** A rule that takes a value as it is when it passes the test. */
export const accepting =
  (passes: (value: unknown) => boolean, code: string): Rule =>
  (value) =>
    passes(value) ? value : new Invalid(code);

/**
 * Only null skips the inner rule; undefined still goes through it and can fail.
 */
export const nullOr =
  (rule: Rule): Rule =>
  (value) =>
    value === null ? null : rule(value);

export const oneOf = (choices: readonly unknown[]) =>
  accepting((value) => choices.includes(value), 'bad_choice');

/**
 * NaN fails because its comparison is false, and both infinities fail the bound. Fractions pass.
 */
export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Math.abs(value) < 1e15;

/**
 * Both bounds are inclusive. The integer test comes first and refuses anything that is no number,
 * so the casts after it hold.
 */
export const isWhole = (value: unknown, min: number, max: number): value is number =>
  Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max;

export const isUserId = (value: unknown): value is string =>
  typeof value === 'string' && value.length > 0 && value.length <= LIMITS.userId;

/**
 * Cleaning comes before measuring, so characters that cleaning removes don't count towards the
 * limit. The trim only decides whether the text is empty; the text that is returned keeps its
 * outer spaces unless cleaning took them.
 */
export function text(limit: number, { multiline = false, nonEmpty = false } = {}): Rule<string> {
  return (value) => {
    if (typeof value !== 'string') return new Invalid('not_text');
    const cleaned = cleanText(value, multiline);
    if (isLongerThan(cleaned, limit)) return new Invalid('too_long');
    return nonEmpty && !cleaned.trim() ? new Invalid('empty') : cleaned;
  };
}

export const nonEmptyText = (limit: number) => text(limit, { nonEmpty: true });
export const multilineText = (limit: number) => text(limit, { multiline: true });

/** Cleans each element as a non-empty line; the first one that fails decides the code. */
export function cleanLines(list: unknown[], limit: number, code: string): string[] | Invalid {
  const rule = nonEmptyText(limit);
  const lines: string[] = [];
  for (const element of list) {
    const line = rule(element);
    // A wrong type keeps its own code, while `too_long` and `empty` both become the caller's code.
    if (line instanceof Invalid) return line.code === 'not_text' ? line : new Invalid(code);
    lines.push(line);
  }
  return lines;
}

export const labels: Rule<string[]> = (value) => {
  if (!Array.isArray(value)) return new Invalid('not_list');
  const cleaned = cleanLines(value, LIMITS.label, 'bad_label');
  if (cleaned instanceof Invalid) return cleaned;
  // Repeats go before the count: 21 labels of which two are equal leave 20 and pass.
  const distinct = [...new Set(cleaned)];
  return distinct.length > LIMITS.labels ? new Invalid('too_many') : distinct;
};

export const entrantNames: Rule<string[]> = (value) =>
  Array.isArray(value) && isWhole(value.length, 1, LIMITS.entrantsPerOp)
    ? cleanLines(value, LIMITS.entrantName, 'bad_name')
    : new Invalid('bad_names');

/**
 * The length is tested before repeats are dropped, so 21 ids fail even when two are equal. An
 * empty list passes.
 */
export const drawList: Rule<string[]> = (value) => {
  if (!Array.isArray(value) || value.length > LIMITS.excludes) return new Invalid('bad_list');
  return value.every(isEntityId) ? [...new Set(value)] : new Invalid('bad_id');
};

const isShare = (value: unknown): value is Share =>
  isRecord(value) && isUserId(value.userId) && isWhole(value.share, 0, MAX_MINOR);

export const shares: Rule<Share[]> = (value) => {
  const isList = Array.isArray(value) && value.length <= LIMITS.split && value.every(isShare);
  // The list test must come first, as `map` needs an array. A set smaller than the list means that
  // a user appears twice.
  if (!isList || new Set(value.map(({ userId }) => userId)).size < value.length) {
    return new Invalid('bad_split');
  }
  // Copying just these two keys drops whatever else an element carried.
  return value.map(({ userId, share }) => ({ userId, share }));
};
