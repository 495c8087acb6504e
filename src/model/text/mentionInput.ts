/** The mention that is being typed: where it began, who is offered, and putting the name in. */
import type { Mentionable } from './mentions';

const MAX_QUERY = 40;

/** Finds a mention only if the text before the cursor ends in "@" and the start of a name. */
export function mentionAt(
  text: string,
  cursor: number,
): { start: number; query: string } | undefined {
  const typed = text.slice(0, cursor);
  const start = typed.lastIndexOf('@');
  if (start < 0 || (start > 0 && !/[\s([{]/.test(typed[start - 1]!))) return undefined;
  const query = typed.slice(start + 1);
  return query.length > MAX_QUERY || /^\s|\n| {2}/.test(query) ? undefined : { start, query };
}

export function mentionSuggestions(
  candidates: readonly Mentionable[],
  query: string,
  limit = 6,
): Mentionable[] {
  const wanted = query.toLowerCase();
  const whole = wanted.trimEnd();
  const fits = ({ name }: Mentionable) => {
    const known = name.trim().toLowerCase();
    if (!known || known === whole) return false;
    return known.startsWith(wanted) || known.split(/\s+/).some((word) => word.startsWith(wanted));
  };
  return candidates.filter(fits).slice(0, limit);
}

/** Exactly one space follows the name. */
export function insertMention(
  text: string,
  start: number,
  end: number,
  name: string,
): { text: string; cursor: number } {
  const before = `${text.slice(0, start)}@${name.trim()} `;
  return { text: before + text.slice(end).replace(/^ /, ''), cursor: before.length };
}
