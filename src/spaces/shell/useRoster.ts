/** The members and group links of the open space. A failed read keeps what was known. */
import { useCallback, useEffect, useState } from 'react';
import type { ChatId } from '#/base/ids';
import { isSame } from '#/base/sameRecord';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { useSettled } from '#/ui/state/useSettled';
import type { MembersAndLinks, SpaceRosterCache } from './types';

/** Applies the answer unless the returned function was called first. */
function readInto<V>(read: Promise<V>, apply: (value: V) => void) {
  let isCurrent = true;
  read.then(
    (value) => isCurrent && apply(value),
    // The screen keeps the last known list, and the next revision reads again.
    () => {},
  );
  return () => {
    isCurrent = false;
  };
}

export type Roster = ReturnType<typeof useRoster>;

export function useRoster({ id, rev, memberIds }: ChatRow, cache: SpaceRosterCache) {
  const [known, setKnown] = useState<MembersAndLinks>(() => cache.get(id) ?? { links: [] });
  const update = useCallback(
    (part: Partial<MembersAndLinks>) =>
      setKnown((now) => (isSame(now, { ...now, ...part }) ? now : { ...now, ...part })),
    [],
  );
  useEffect(() => void cache.set(id, known), [cache, id, known]);

  // Every edit raises the revision, so the roster follows it at a limited rate.
  const settledRev = useSettled(rev);
  const memberKey = memberIds.join();
  const reloadLinks = useCallback(
    () => readInto(chatApi.spaceLinks(id), (links) => update({ links })),
    [id, update],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of these asks for a new read
  useEffect(
    () => readInto(chatApi.spaceMembers(id), (members) => update({ members })),
    [id, settledRev, memberKey],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(reloadLinks, [reloadLinks, settledRev]);

  return {
    ...known,
    reloadLinks,
    dropLink: (groupId: ChatId) =>
      setKnown((now) => ({ ...now, links: now.links.filter((link) => link.groupId !== groupId) })),
    /** Also gives the people who are kept out, and rejects when the read fails. */
    async readAll() {
      const roster = await chatApi.spaceRoster(id);
      update({ members: roster.members });
      return roster;
    },
  };
}
