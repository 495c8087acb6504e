/**
 * Places the unread divider and starts the automatic jump to it. The history is first loaded back
 * to the read mark: a divider that followed each page as it arrived would drag the list with it.
 */
import { useEffect, useMemo, useState } from 'react';
import { useChatView } from '#/chat/chatContext';
import type { ChatRow } from '#/model/records';
import { NO_DIVIDER, reachesReadMark, type UnreadDivider, unreadShown } from './unreadMark';

/** Nobody reads on from further back, and each page costs time. */
const MOST_LOADED = 2000;

export function useUnreadDivider(chat: ChatRow, isLoaded: boolean): UnreadDivider {
  const { unread, position, props } = useChatView();
  const [hasGivenUp, setGivenUp] = useState(false);
  // Until the first page has been read, `hasOlder` doesn't yet tell whether messages are missing.
  const hasOlder = chat.hasOlder || !isLoaded;
  const isComplete = reachesReadMark({ hasOlder, messages: chat.messages }, unread);

  useEffect(() => {
    if (!isLoaded || !position.followsDivider()) return;
    const isEnough = (now: ChatRow) =>
      !position.followsDivider() ||
      now.messages.length > MOST_LOADED ||
      reachesReadMark(now, unread);
    if (isEnough(props().chat)) return;
    void Promise.resolve(props().onLoadUntil?.(isEnough)).then(() =>
      setGivenUp(position.followsDivider()),
    );
  }, [isLoaded, position, props, unread]);

  const isShown = isComplete || hasGivenUp;
  const divider = useMemo(
    () => (isShown ? unreadShown(chat.messages, unread) : NO_DIVIDER),
    [isShown, chat.messages, unread],
  );
  useEffect(
    () => position.followDivider(isLoaded ? divider.id : undefined, { once: !isComplete }),
    [position, divider.id, isLoaded, isComplete],
  );
  return divider;
}
