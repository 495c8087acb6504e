/** Small computations over lists. */

/** Whether both lists hold the very same elements in the same order. */
export const isSameList = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((element, at) => element === b[at]);

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0);
