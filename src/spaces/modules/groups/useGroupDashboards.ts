/** The dashboards that a group may open. They are read again whenever any space changes. */
import { useEffect, useState } from 'react';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { GroupDashboardEntry } from '#/net/types';
import { isAccessLost } from '#/spaces/modules/moduleError';
import { NONE } from '#/spaces/modules/moduleParts';

/** `ofSpaces` includes those whose shortcut in the chat is switched off. */
export function useGroupDashboards(
  groupId: string,
  userId: string | undefined,
  chats: readonly ChatRow[],
  ofSpaces = false,
): readonly GroupDashboardEntry[] {
  const [dashboards, setDashboards] = useState<readonly GroupDashboardEntry[]>(NONE);
  const revisions = chats
    .filter(({ type }) => type === 'space')
    .map(({ id, rev }) => `${id}:${rev}`)
    .sort()
    .join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision asks for a new read.
  useEffect(() => {
    if (!groupId || !userId) return setDashboards(NONE);
    const reading = new AbortController();
    const show = (list: readonly GroupDashboardEntry[]) =>
      reading.signal.aborted || setDashboards(list);
    // An outage must not close an open dashboard, so only a refusal clears the list.
    const fail = (error: unknown) => isAccessLost(error) && show(NONE);
    chatApi.groupDashboards(groupId, userId, reading.signal, ofSpaces).then(show, fail);
    return () => reading.abort();
  }, [groupId, userId, ofSpaces, revisions]);
  return dashboards;
}
