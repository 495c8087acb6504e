/** Arithmetic on days and clock times. */

export const DAY_MS = 86_400_000;

export const twoDigits = (value: number) => String(value).padStart(2, '0');

const midnight = (date: Date) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

/** Calendar days in local time: 0 for today and 1 for yesterday. */
export const daysAgo = (date: Date, now: Date) =>
  // Rounded, because a day in which the clocks change has 23 or 25 hours.
  Math.round((midnight(now) - midnight(date)) / DAY_MS);
