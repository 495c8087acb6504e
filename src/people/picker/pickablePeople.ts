/** Whom the user can pick for a group. */

import { nameHas } from '#/model/people/nameHas';
import type { Person } from '#/model/people/person';
import type { ChatRow } from '#/model/records';

/** The people of the direct chats, in the order of the chats. */
export const peopleOf = (chats: readonly ChatRow[]): Person[] =>
  chats.flatMap(({ type, live, memberIds: [id], name, hue, photo }) =>
    type === 'private' && live && id ? [{ id, name, hue, photo }] : [],
  );

export const offeredPeople = (
  people: readonly Person[],
  exclude: readonly string[],
  typed: string,
): Person[] => people.filter(({ id }) => !exclude.includes(id)).filter(nameHas(typed));
