/** Sharing a group's recent history with members who joined later. */
import { type ReactNode, useEffect, useMemo, useReducer } from 'react';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import type { GroupHistoryAccess } from '#/backup/types';
import { offAll } from '#/base/listeners';
import { useStore, useStorePart } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { lazyScreen } from '#/ui/frame/lazyScreen';

/**
 * Shows a history bar above a live group and a history block in its settings, both loaded lazily.
 * Both build on useGroupHistoryAccess, which gathers the chat API, the encryption, the local store
 * and the user's identity into one object, or gives undefined while a required part is missing.
 * The banner also listens to the account's events and starts afresh when local history is deleted.
 */
const GroupHistoryBar = lazyScreen(
  async () => (await import('#/backup/group/GroupHistoryBar')).GroupHistoryBar,
);
const GroupHistorySettings = lazyScreen(
  async () => (await import('#/backup/group/GroupHistorySettings')).GroupHistorySettings,
);

const isLiveGroup = ({ live, type, removed }: ChatRow) => live && type === 'group' && !removed;

function useGroupHistoryAccess(): GroupHistoryAccess | undefined {
  const account = useAccount();
  const { userId: meId, local: store } = account;
  const { live, restoreContext: context } = useLiveChats();
  const e2ee = useStore(account.e2ee);
  const myName = useStorePart(account.session.state, ({ profile }) => profile?.name ?? '');
  // An empty name doesn't hold access back, but a missing store, user id or encryption does. The
  // object stays the same until one of its parts changes.
  return useMemo(
    () =>
      live && e2ee && store && meId
        ? { api: chatApi, e2ee, store, meId, myName, context }
        : undefined,
    [live, e2ee, store, meId, myName, context],
  );
}

function Banner({ chat }: { chat: ChatRow }) {
  const { events } = useAccount();
  const access = useGroupHistoryAccess();
  // Clearing on this device deletes the shared history without a change of the chat's revision.
  const [clears, countClear] = useReducer((count: number) => count + 1, 0);
  // A wipe counts for whichever chat is open, an emptied chat only if it is this one. The result
  // of offAll is the effect's clean-up, so both subscriptions end when the chat changes or the
  // banner unmounts.
  useEffect(
    () =>
      offAll(
        events.wiped.subscribe(countClear),
        events.chatEmptied.subscribe((id) => id === chat.id && countClear()),
      ),
    [events, chat.id],
  );
  // A new key makes React drop the bar with its state and mount another: after one clear, the key
  // of chat g goes from g:0 to g:1.
  return access && <GroupHistoryBar key={`${chat.id}:${clears}`} chat={chat} access={access} />;
}

/**
 * Unlike the banner, the settings are rendered without access too, and the component then gets
 * undefined for it.
 */
function Settings({ chat }: { chat: ChatRow }) {
  const { setHistoryShare } = useLiveChats();
  const access = useGroupHistoryAccess();
  const onSwitch = (on: boolean) => setHistoryShare(chat.id, on);
  return <GroupHistorySettings chat={chat} access={access} onSwitch={onSwitch} />;
}

/** The last part of the privacy block in a group's settings. */
export const groupHistorySettings = (chat: ChatRow): ReactNode =>
  isLiveGroup(chat) && <Settings chat={chat} />;

export const groupHistory: Feature = {
  ChatBanner: ({ chat }) => isLiveGroup(chat) && <Banner chat={chat} />,
};
