/**
 * The members and group links of the open space. A failed read keeps what was known and is repeated,
 * because entries that are made without the members' names keep the wrong ones for everybody.
 */
import { useCallback, useEffect, useState } from 'react';
import { isTransient } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { backoff, serverWait } from '#/base/retry';
import { isSame } from '#/base/sameRecord';
import { msLeft } from '#/base/wait';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { createTicker } from '#/net/stream/syncLoop';
import { useSettled } from '#/ui/state/useSettled';
import type { MembersAndLinks, SpaceRosterCache } from './types';

/** Reads until an answer comes or the server refuses for good. The returned function ends that. */
export function readInto<V>(read: () => Promise<V>, apply: (value: V) => void) {
  let isCurrent = true;
  let failures = 0;
  const retry = createTicker(attempt);
  function attempt() {
    read().then(
      (value) => isCurrent && apply(value),
      (error) => {
        if (isCurrent && isTransient(error))
          retry.arm(Math.max(backoff(failures++), msLeft(serverWait(error))));
      },
    );
  }
  attempt();
  return () => {
    isCurrent = false;
    retry.cancel();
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
  const [linkReloads, setLinkReloads] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of these asks for a new read
  useEffect(
    () =>
      readInto(
        () => chatApi.spaceMembers(id),
        (members) => update({ members }),
      ),
    [id, settledRev, memberKey],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(
    () =>
      readInto(
        () => chatApi.spaceLinks(id),
        (links) => update({ links }),
      ),
    [id, settledRev, linkReloads],
  );

  return {
    ...known,
    reloadLinks: () => setLinkReloads((count) => count + 1),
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
