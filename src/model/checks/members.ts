/**
 * Checks records that come from outside, member by member. What is missing or of the wrong type is
 * replaced, and members without a check stay as they are. A sound record stays the same object, so
 * that its row isn't rendered again.
 */
import { isRecord } from '#/base/json';

/** Returns the value itself if it can be used, otherwise what replaces it. */
export type Check = (value: unknown) => unknown;

/** Some replacements are taken from the record's other members. */
type MemberCheck = (value: unknown, record: Record<string, unknown>) => unknown;

/** An array, because the checks run for thousands of records. */
export type Checks = readonly { readonly name: string; readonly check: MemberCheck }[];

export const checksOf = <T>(checks: { readonly [K in keyof T]?: MemberCheck }): Checks =>
  Object.entries(checks as Record<string, MemberCheck>).map(([name, check]) => ({ name, check }));

export function checkMembers<T>(record: Record<string, unknown>, checks: Checks): T {
  let checked = record;
  for (const { name, check } of checks) {
    const value = record[name];
    const usable = check(value, record);
    if (usable === value) continue;
    if (checked === record) checked = { ...record };
    checked[name] = usable;
  }
  return checked as T;
}

export const isId = (value: unknown): value is string => typeof value === 'string' && value !== '';
export const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0;

export const text =
  (otherwise?: string): Check =>
  (value) =>
    typeof value === 'string' ? value : otherwise;

export const count =
  (otherwise?: number): Check =>
  (value) =>
    isCount(value) ? value : otherwise;

/** Checks every element, and leaves out those for which the check returns undefined. */
export function checkList<T>(list: readonly unknown[], check: (value: unknown) => T | undefined) {
  const checked = list.map(check);
  const isSound = checked.every((element, at) => element === list[at] && element !== undefined);
  return isSound ? (list as T[]) : checked.filter((element) => element !== undefined);
}

export const listOf =
  (check: Check, otherwise?: readonly unknown[]): Check =>
  (value) =>
    Array.isArray(value) ? checkList(value, check) : otherwise;

export const record: Check = (value) => (isRecord(value) ? value : undefined);

export const recordOf =
  (checks: Checks): Check =>
  (value) =>
    isRecord(value) ? checkMembers(value, checks) : undefined;

/** Undefined for a record without its id, because nothing can refer to it. */
export const identified =
  <T>(idName: keyof T & string, checks: Checks) =>
  (value: unknown): T | undefined =>
    isRecord(value) && isId(value[idName]) ? checkMembers<T>(value, checks) : undefined;

/**
 * Stands for a time that is missing. It is recent, so that auto-delete doesn't remove the message at
 * once, and it stays the same, so that the row isn't rendered again with every read.
 */
const APP_START = new Date().toISOString();

export const time =
  (otherwise?: string): Check =>
  (value) =>
    typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : otherwise;

export const neededTime = time(APP_START);
