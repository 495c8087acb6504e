/** Making invite links, and joining through one that was pasted or opened from outside the app. */
import { useMemo } from 'react';
import type { Account } from '#/app/account/account';
import { whenListed } from '#/app/account/reveal';
import { accountState, useAccount, useCloseWithChat, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import type { ChatId } from '#/base/ids';
import { SWITCHED_SERVER } from '#/base/serverList';
import { createStore, useStore } from '#/base/store';
import type { ChatRow } from '#/model/records';
import { freshLink } from '#/net/servers/serverMarks';
import { APP_LINK, parseInvite } from '#/people/invites/inviteLinks';
import { appLife } from '#/platform/appLife';
import { lazySheet } from '#/ui/frame/lazySheet';
import { afterSheet } from '#/ui/overlays/MessageSheet';

const InviteSheet = lazySheet(
  async () => (await import('#/people/invites/InviteSheet')).InviteSheet,
);
const JoinSheet = lazySheet(async () => (await import('#/people/invites/JoinSheet')).JoinSheet);

const request = accountState(() =>
  createStore<{ conversationId?: ChatId; channel: boolean } | undefined>(undefined),
);

/** Without a chat, the link invites people to write to the user. */
export const openInvite = (account: Account, chat?: Pick<ChatRow, 'id' | 'type'>): void =>
  request.of(account).set({ conversationId: chat?.id, channel: chat?.type === 'channel' });

/** Kept outside the account, because a link can arrive before anybody is signed in. */
const joinToken = createStore<string | undefined>(undefined);
const dropToken = () => joinToken.set(undefined);
/** After a server switch, the link that started the app belongs to the previous server. */
let isStartLinkHandled = SWITCHED_SERVER;

function takeLink(link: string | null) {
  const token = link?.startsWith(APP_LINK) && parseInvite(link);
  if (token) joinToken.set(token);
}

async function takeStartLink() {
  if (isStartLinkHandled) return;
  isStartLinkHandled = true;
  // If the system can't tell, the app starts as it does without a link.
  takeLink(freshLink(await appLife.initialLink().catch(() => null)));
}

function Invite() {
  const { signal } = useAccount();
  const store = request.use();
  const shown = useStore(store);
  useCloseWithChat(store, shown?.conversationId);
  if (!shown) return null;
  const close = () => store.set(undefined);
  function paste(token: string) {
    close();
    afterSheet(() => signal.aborted || joinToken.set(token));
  }
  return (
    <InviteSheet
      key={shown.conversationId}
      {...shown}
      onClose={close}
      onPaste={shown.conversationId ? undefined : paste}
    />
  );
}

function Join() {
  const { chats, navigation, inCall } = useAccount();
  const { live, acceptInvite } = useLiveChats();
  const token = useStore(joinToken);
  const isInCall = useStore(inCall);
  if (!token || !live || isInCall) return null;
  return (
    <JoinSheet
      token={token}
      accept={async (accepted) => whenListed(chats, await acceptInvite(accepted))}
      onClose={dropToken}
      onOpen={(chatId) => {
        dropToken();
        navigation.open(chatId);
      }}
    />
  );
}

function useInviteAction() {
  const account = useAccount();
  const action = useMemo(() => ({ onInvite: () => openInvite(account) }), [account]);
  return useLiveChats().live ? action : undefined;
}

export const invites: Feature = {
  startShell() {
    void takeStartLink();
    return appLife.onLink(takeLink);
  },
  startAccount(account) {
    if (account.userId) account.onEnd(dropToken);
  },
  Overlay: () => (
    <>
      <Invite />
      <Join />
    </>
  ),
  useInboxInputs: () => ({ create: useInviteAction() }),
  useContactsInputs: useInviteAction,
};
