/** The names of a space's present and former members, by user id. */
import { useEffect, useMemo, useState } from 'react';
import type { ChatId } from '#/base/ids';
import { type MemberName, rememberNames } from '#/spaces/core/members/memberNames';
import type { LocalStore } from '#/store/types';

const NOBODY: readonly MemberName[] = [];

export function useMemberNames(
  chatId: ChatId,
  members: readonly MemberName[] = NOBODY,
  store?: LocalStore,
): ReadonlyMap<string, string> {
  const [known, setKnown] = useState(NOBODY);
  useEffect(() => {
    let isCurrent = true;
    if (store)
      rememberNames(store, chatId, members).then(
        (names) => isCurrent && setKnown(names),
        // The present members still have their names.
        () => {},
      );
    return () => {
      isCurrent = false;
    };
  }, [store, chatId, members]);
  const named = [...known, ...members.filter(({ name }) => name)];
  const content = JSON.stringify(named.map(({ userId, name }) => [userId, name]));
  // The members are read again after every few changes, and their names hardly ever differ.
  return useMemo(() => new Map(JSON.parse(content)), [content]);
}
