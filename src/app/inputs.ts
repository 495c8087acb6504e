/**
 * Adds what features give to a screen's own inputs. Later parts win, and `undefined` overwrites
 * nothing.
 */
export function mergeInputs<Props extends object>(
  own: Props,
  added: readonly (Partial<Props> | undefined)[],
): Props {
  const merged = { ...own };
  for (const part of added) {
    for (const name in part) {
      const value = part[name];
      if (value !== undefined) merged[name] = value;
    }
  }
  return merged;
}
