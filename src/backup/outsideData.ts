/** Checks for values that come from a backup file or from another member's device. */

export const isText = (value: unknown, maxLength: number): value is string =>
  typeof value === 'string' && value.length <= maxLength;

export const isSeq = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) > 0;

const DAY = String.raw`\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])`;
const CLOCK = String.raw`([01]\d|2[0-3]):[0-5]\d`;
const ISO_TIME = new RegExp(String.raw`^${DAY}T${CLOCK}(:[0-5]\d(\.\d+)?)?(Z|[+-]${CLOCK})$`);

/**
 * Milliseconds of an ISO 8601 time, or NaN. The pattern comes first, because the phone's
 * `Date.parse` accepts month 13 and hour 25.
 */
export const timeOf = (value: unknown): number =>
  isText(value, 64) && ISO_TIME.test(value) ? Date.parse(value) : Number.NaN;
