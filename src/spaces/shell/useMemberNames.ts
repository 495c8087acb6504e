/** The names of a space's present and former members, by user id. */
import { useEffect, useMemo, useState } from 'react';
import { type MemberName, rememberNames } from '#/spaces/core/members/memberNames';
import type { LocalStore } from '#/store/types';

const NOBODY: readonly MemberName[] = [];

export function useMemberNames(
  chatId: string,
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
  return useMemo(
    () =>
      new Map(
        [...known, ...members.filter(({ name }) => name)].map(({ userId, name }) => [userId, name]),
      ),
    [known, members],
  );
}
