/** Gives each poll bubble its results and callbacks. */
import { useCallback, useRef, useState } from 'react';
import type { BubblePoll } from '#/chat/types';
import { usePolls } from '#/engine/actions/polls';
import type { ChatRow, MessageRow } from '#/model/records';
import type { ChatApi } from '#/net/types';
import { toast } from '#/ui/overlays/toast';

/**
 * The results are read again whenever the chat changes. A poll whose results are the same keeps its
 * record, so that its row doesn't render again.
 */
export function useBubblePolls(api: ChatApi, chat: ChatRow) {
  const polls = usePolls(api, chat, toast);
  const isPolling = Boolean(chat.live && !chat.removed);
  const [records] = useState(() => new Map<string, { key: string; poll: BubblePoll }>());
  const latest = useRef(polls);
  latest.current = polls;
  return useCallback(
    ({ id, kind, deleted }: MessageRow): BubblePoll | undefined => {
      if (!isPolling || kind !== 'poll' || deleted) return undefined;
      const results = { state: polls.of(id), gone: polls.gone(id), busy: polls.busy(id) };
      const key = JSON.stringify(results);
      const known = records.get(id);
      if (known?.key === key) return known.poll;
      const poll: BubblePoll = {
        ...results,
        onToggle: (option) => latest.current.toggle(id, option),
        onClose: () => latest.current.close(id),
      };
      records.set(id, { key, poll });
      return poll;
    },
    [polls, isPolling, records],
  );
}
