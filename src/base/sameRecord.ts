/**
 * Compares plain records by content, so that an old object can be reused in place of an equal new
 * one. A field that is undefined counts as absent.
 */
export function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    return a.every((element, at) => isSame(element, b[at]));
  }
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  for (const key in left) if (!isSame(left[key], right[key])) return false;
  for (const key in right) if (right[key] !== undefined && !(key in left)) return false;
  return true;
}

/** The new list with the old object wherever the content is the same. */
export function reuseUnchanged<T extends { id: string }>(
  old: ReadonlyMap<string, T>,
  list: readonly T[],
): T[] {
  return list.map((record) => {
    const before = old.get(record.id);
    return before && isSame(before, record) ? before : record;
  });
}
