/** The dashboards that a group may open. They are read again whenever any space changes. */
import { useEffect, useState } from 'react';
import type { ChatId, UserId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { GroupDashboardEntry } from '#/net/types';
import { isAccessLost } from '#/spaces/modules/moduleError';
import { NONE } from '#/spaces/modules/moduleParts';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';

/** `ofSpaces` includes those whose shortcut in the chat is switched off. */
export function useGroupDashboards(
  groupId: ChatId,
  userId: UserId | undefined,
  chats: readonly ChatRow[],
  ofSpaces = false,
): readonly GroupDashboardEntry[] {
  const [dashboards, setDashboards] = useState<readonly GroupDashboardEntry[]>(NONE);
  const [hasFailed, setFailed] = useState(false);
  const [retries, setRetries] = useState(0);
  useRetryOnResume(hasFailed ? () => setRetries(retries + 1) : undefined);
  const revisions = chats
    .filter(({ type }) => type === 'space')
    .map(({ id, rev }) => `${id}:${rev}`)
    .sort()
    .join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision asks for a new read.
  useEffect(() => {
    if (!groupId || !userId) return setDashboards(NONE);
    const reading = new AbortController();
    function finish(list: readonly GroupDashboardEntry[] | undefined) {
      if (reading.signal.aborted) return;
      setFailed(!list);
      if (list) setDashboards(list);
    }
    chatApi.groupDashboards(groupId, userId, reading.signal, ofSpaces).then(finish, (error) =>
      // An outage must not close an open dashboard, so only a refusal clears the list.
      finish(isAccessLost(error) ? NONE : undefined),
    );
    return () => reading.abort();
  }, [groupId, userId, ofSpaces, revisions, retries]);
  return dashboards;
}
