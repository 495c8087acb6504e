/**
 * Builds the rows of an open conversation: day headings, runs of one sender and quoted messages. An
 * unchanged row keeps its identity, so that its bubble doesn't render again.
 */
import { nameChanges, PEOPLE } from '#/model/people/people';
import type { MessageRow } from '#/model/records';

export interface BubbleRow {
  m: MessageRow;
  /** A day heading goes above. */
  newDay: boolean;
  /** The message opens a run of one sender. */
  first: boolean;
  /** The quoted message, when it is loaded. */
  replied?: MessageRow;
  /**
   * The names of sender and quoted sender, included only so that a rename renders the bubble again.
   */
  names: string;
}

/** How many name changes there had been when these rows were made. */
const namedAt = new WeakMap<readonly BubbleRow[], number>();

export function messageRows(
  messages: readonly MessageRow[],
  previous: readonly BubbleRow[] = [],
): BubbleRow[] {
  const shown = messages.some((m) => m.op) ? messages.filter((m) => !m.op) : messages;
  const byId = indexed(shown, (m) => m.id);
  const before = indexed(previous, (row) => row.m.id);
  const hasOldNames = namedAt.get(previous) !== nameChanges();
  const rows = shown.map((m, index) => {
    const above = shown[index - 1];
    const newDay = above?.day !== m.day;
    const first = newDay || above?.kind === 'system' || above?.from !== m.from;
    const replied = m.replyTo ? byId(m.replyTo, index) : undefined;
    const old = before(m.id, index);
    const isSame =
      old !== undefined &&
      old.newDay === newDay &&
      old.first === first &&
      isSameValue(old.m, m) &&
      isSameValue(old.replied, replied) &&
      !(hasOldNames && old.names !== namesOf(m, replied));
    return isSame ? old : { m, newDay, first, replied, names: namesOf(m, replied) };
  });
  namedAt.set(rows, nameChanges());
  return rows;
}

const nameOf = (m: MessageRow | undefined) => (m && PEOPLE.get(m.from)?.name) ?? '';

const namesOf = (m: MessageRow, replied: MessageRow | undefined) =>
  `${nameOf(m)}\n${nameOf(replied)}`;

/**
 * Finds an item by id. Most are at the expected index, so the map is only built on the first miss.
 */
function indexed<T>(items: readonly T[], idOf: (item: T) => string) {
  let table: Map<string, T> | undefined;
  return (id: string, expected: number): T | undefined => {
    const item = items[expected];
    if (item !== undefined && idOf(item) === id) return item;
    if (items.length === 0) return undefined;
    table ??= new Map(items.map((each) => [idOf(each), each]));
    return table.get(id);
  };
}

/** Records are the same when their fields are; a field without a value counts as absent. */
function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (!hasMembers(a) || !hasMembers(b)) return false;
  const present = Object.keys(a).filter((key) => a[key] != null);
  const others = Object.keys(b).filter((key) => b[key] != null);
  return present.length === others.length && present.every((key) => isSameValue(a[key], b[key]));
}

const hasMembers = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;
