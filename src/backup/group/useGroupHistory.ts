/** The recipient's side of one group: shares that wait on the server, and blocks on this device. */
import { useEffect, useMemo } from 'react';
import type { GroupHistoryAccess } from '#/backup/types';
import type { ChatId, UserId } from '#/base/ids';
import { createStore, patch, useStore } from '#/base/store';
import { msLeft, NO_WAIT, waitFor } from '#/base/wait';
import {
  readGroupHistory,
  removeGroupHistory,
  type SharedHistoryBlock,
} from '#/engine/history/sharedHistory';
import type { ChatRow } from '#/model/records';
import { createTicker } from '#/net/stream/syncLoop';
import type { GroupHistoryShare } from '#/net/types';
import { useAction } from '#/ui/state/useAction';
import { groupHistoryErrorText } from './GroupHistoryError';
import { currentGroup } from './groupState';
import { dropShare, takeGroupHistory } from './takeGroupHistory';

const REFRESH_GAP_MS = 10_000;

export function createGroupHistory(access: GroupHistoryAccess, chatId: ChatId) {
  const state = createStore({
    waiting: [] as GroupHistoryShare[],
    blocks: [] as SharedHistoryBlock[],
  });
  let latestRead = 0;
  let gap = NO_WAIT;

  async function refresh() {
    const { chat, serverNow } = currentGroup(access, chatId);
    if (!chat) return;
    const read = ++latestRead;
    // Blocks that can't be checked against the clear point and the retention time are not shown.
    const blocks = await readGroupHistory(access.store, chat, serverNow ?? 0).catch(() => []);
    if (read === latestRead) patch(state, { blocks });
    // While the server is unreachable the previous offers stay.
    const shares = await access.api.historyShares().catch(() => state.get().waiting);
    const waiting = shares.filter(({ conversationId }) => conversationId === chatId);
    if (read === latestRead) patch(state, { waiting });
  }

  const ticker = createTicker(() => {
    gap = waitFor(REFRESH_GAP_MS);
    void refresh();
  });

  return {
    state,
    refresh,
    /** Every message of a busy group changes its revision, so refreshes are throttled. */
    refreshSoon() {
      ticker.arm(msLeft(gap));
      return ticker.cancel;
    },
  };
}

/** `access` must keep its identity between renders. */
export function useGroupHistory(access: GroupHistoryAccess, { id, rev }: ChatRow) {
  const { state, refresh, refreshSoon } = useMemo(
    () => createGroupHistory(access, id),
    [access, id],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new share raises the revision.
  useEffect(refreshSoon, [refreshSoon, rev]);
  const { run, busy, busyKey, error } = useAction();

  // Stays busy through the refresh, so that an answered offer can't be pressed again.
  const act = (task: () => Promise<unknown>, key?: string) =>
    run(() => task().finally(refresh), { key, errorText: groupHistoryErrorText });

  async function take(share: GroupHistoryShare) {
    const { chat, serverNow } = currentGroup(access, share.conversationId);
    if (chat)
      await takeGroupHistory({ ...access, share, chat, serverNow: serverNow ?? Date.now() });
  }

  return {
    ...useStore(state),
    busy,
    /** The id of the share that is being fetched. */
    takingId: busyKey,
    error,
    take: (share: GroupHistoryShare) => act(() => take(share), share.id),
    decline: (share: GroupHistoryShare) => act(() => dropShare(access, share.id)),
    remove: (from: UserId) => act(() => removeGroupHistory(access.store, id, from)),
  };
}
