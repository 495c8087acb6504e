/** Orderings of records. Each ends in a tie-break on the id, so that all members see one order. */

/** By UTF-16 units, which no language setting changes. */
export const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

export const byId = (a: { id: string }, b: { id: string }) => compareText(a.id, b.id);

export const bySeq = <R extends { id: string; seq: number }>(a: R, b: R) =>
  a.seq - b.seq || byId(a, b);

export const newestFirst = <R extends { id: string; createdAt: number }>(a: R, b: R) =>
  b.createdAt - a.createdAt || byId(a, b);

/** The matching records of a collection, as a new list that the caller may sort. */
export function recordsWhere<R>(
  records: ReadonlyMap<string, R>,
  matches: (record: R) => unknown,
): R[] {
  const found: R[] = [];
  records.forEach((record) => {
    if (matches(record)) found.push(record);
  });
  return found;
}
