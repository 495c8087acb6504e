/** Joins the props that several features give to one screen. */

/** Some of a screen's props. The records named in `Group` are filled by several features. */
export type Inputs<Props, Group extends keyof Props = never> = Partial<Omit<Props, Group>> & {
  [Name in Group]?: Partial<NonNullable<Props[Name]>>;
};

/**
 * Later parts win, and `undefined` overwrites nothing. A group is merged one level deep, and stays
 * absent when no part gives it.
 */
export function mergeInputs<Props, Group extends keyof Props = never>(
  parts: readonly (Inputs<Props, Group> | undefined)[],
  groups: readonly Group[] = [],
): Props {
  const merged: Record<string, unknown> = {};
  for (const [name, value] of parts.flatMap((part) => Object.entries(part ?? {}))) {
    if (value === undefined) continue;
    const isGroup = groups.includes(name as Group);
    merged[name] = isGroup ? mergeInputs([merged[name] as object, value as object]) : value;
  }
  return merged as Props;
}
