/**
 * Takes valid JSON without white space apart as text. No tree is built, so numbers keep their
 * digits, keys keep their order, and deep nesting costs no stack.
 */

/** The index of the quote that closes the string beginning at `from`. */
function stringEnd(json: string, from: number): number {
  let at = from + 1;
  while (at < json.length && json[at] !== '"') at += json[at] === '\\' ? 2 : 1;
  return at;
}

/** The elements of an array or the members of an object, at most `most` of them. */
export function parts(json: string, most = Number.POSITIVE_INFINITY): string[] {
  const found: string[] = [];
  const end = json.length - 1;
  let from = 1;
  let depth = 0;
  for (let at = 1; at < end; at++) {
    const char = json[at];
    if (char === '"') at = stringEnd(json, at);
    else if (char === '{' || char === '[') depth++;
    else if (char === '}' || char === ']') depth--;
    else if (char === ',' && depth === 0) {
      if (found.push(json.slice(from, at)) === most) return found;
      from = at + 1;
    }
  }
  if (from < end) found.push(json.slice(from, end));
  return found;
}

/** A member's decoded key and its value as JSON text. */
export function pair(member: string): [key: string, value: string] {
  const end = stringEnd(member, 0) + 1;
  return [JSON.parse(member.slice(0, end)), member.slice(end + 1)];
}

/** Keys that would make a dotted path ambiguous go in brackets. "#" names the number column. */
export function pathOf(parent: string, key: string): string {
  if (!key || key === '#' || /[.[\]"\\]/.test(key)) return `${parent}[${JSON.stringify(key)}]`;
  return parent ? `${parent}.${key}` : key;
}

export const isObject = (json: string) => json.startsWith('{');

/** An object under a longer path is left whole: each of its members would copy the whole path. */
export const canExpand = (path: string, json: string) => isObject(json) && path.length <= 300;
