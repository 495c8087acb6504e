/** Whom the user can pick for a group. */

import { hueOf } from '#/model/people/hue';
import { nameHas } from '#/model/people/nameHas';
import type { Person } from '#/model/people/person';
import type { ChatRow } from '#/model/records';
import type { FoundUser } from '#/net/records';

/** The people of the direct chats, in the order of the chats. */
export const peopleOf = (chats: readonly ChatRow[]): Person[] =>
  chats.flatMap(({ type, live, memberIds: [id], name, hue, photo }) =>
    type === 'private' && live && id ? [{ id, name, hue, photo }] : [],
  );

/** Appends the matched phone contacts who are not among the people yet. */
export function withMatched(
  people: readonly Person[],
  matched: readonly FoundUser[] | undefined,
): readonly Person[] {
  if (!matched?.length) return people;
  const listed = new Set(people.map(({ id }) => id));
  const others = matched.filter(({ id }) => !listed.has(id));
  return [...people, ...others.map(({ id, name }) => ({ id, name, hue: hueOf(id) }))];
}

export function offeredPeople(
  people: readonly Person[],
  exclude: readonly string[],
  typed: string,
): Person[] {
  const excluded = new Set(exclude);
  return people.filter(({ id }) => !excluded.has(id)).filter(nameHas(typed));
}
