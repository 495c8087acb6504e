/** Starred messages. A star is removed when its message is removed from this device. */
import { useMemo } from 'react';
import type { Account } from '#/app/account/account';
import { accountState, useAccount } from '#/app/account/useAccount';
import type { Feature, InboxInputs } from '#/app/feature';
import { useStore } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import type { Star } from '#/model/marks/stars';
import { openStars } from '#/model/marks/starsHandle';
import type { ChatRow } from '#/model/records';
import type { TabId } from '#/ui/frame/TabBar';
import { useStoreInPane } from '#/ui/frame/useStoreInPane';

/**
 * One handle for each account, shared by the event handlers, the open chat and the inbox, so a
 * star set in one place shows in the others.
 */
export const accountStars = accountState(({ local }) => openStars(local));

/**
 * Each handler calls `handle.get()` when its event comes, so it works on the newest value and not
 * on the one from the start. A wipe only refreshes, which relies on the stored stars being cleared
 * before `wiped` is told.
 */
function startAccount(account: Account): void {
  const { chatEmptied, messageRemoved, wiped } = account.events;
  const handle = accountStars.of(account);
  account.onEnd(
    chatEmptied.subscribe((chatId) => handle.get().removeChat(chatId)),
    messageRemoved.subscribe((chatId, id) => handle.get().remove([[chatId, id]])),
    wiped.subscribe(() => handle.get().refresh()),
  );
}

export function useChatStars(chat: ChatRow): Pick<ChatScreenProps, 'isStarred' | 'onStar'> {
  const { isStarred, toggle } = useStore(accountStars.use());
  return { isStarred, onStar: (message) => toggle(chat, message) };
}

/**
 * The hooks run before the early return, as React needs the same hooks in the same order for every
 * tab.
 */
function useInboxInputs(tab: TabId): InboxInputs | undefined {
  const { chats: rows, local, userId, navigation } = useAccount();
  const chats = useStoreInPane(rows);
  const { stars: list, remove, refresh } = useStoreInPane(accountStars.use());
  // Keeps the same callback while `remove` stays the same, and turns stars into the pairs of chat
  // and message id that it takes.
  const onRemove = useMemo(
    () => (gone: readonly Star[]) => remove(gone.map(({ chatId, id }) => [chatId, id])),
    [remove],
  );
  if (tab !== 'chats' || !local || !userId) return undefined;
  const onOpen = navigation.open;
  return {
    starred: { stars: list, chats, local, meId: userId, onOpen, onRemove, onShow: refresh },
  };
}

export const stars: Feature = { startAccount, useInboxInputs };
