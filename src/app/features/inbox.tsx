/** The chats tab. The spaces tab shows the same list with other rows. */

import { useMemo } from 'react';
import { inboxChats, listTabOf } from '#/app/account/listedChats';
import { useAccount, useLiveChats, useSyncState } from '#/app/account/useAccount';
import { createRowMenu } from '#/app/chats/rowMenu';
import type { Feature } from '#/app/feature';
import { mergeInputs } from '#/app/inputs';
import { dismissKeyboardOnReturn } from '#/app/panes/dismissKeyboardOnReturn';
import { useEachFeature } from '#/app/panes/eachFeature';
import { useT } from '#/i18n/t';
import { InboxScreen } from '#/inbox/InboxScreen';
import type { InboxScreenProps } from '#/inbox/types';
import { useStoreInPane } from '#/ui/frame/useStoreInPane';
import { useSpaceNavPref } from '#/ui/prefs/spaceNavPref';

/**
 * Renders the chat list for the tab it is given. Rows pass from the account's store through
 * inboxChats, which also gets the open chat's id, and stay if listTabOf assigns them to this tab.
 * Inputs from other features are merged on top, with the create actions handled apart because they
 * depend on live chats. The feature also ties the keyboard's dismissal to the account's lifetime.
 */
type Create = NonNullable<InboxScreenProps['create']>;

export function InboxPane({ tab }: { tab: 'chats' | 'spaces' }) {
  const t = useT();
  const account = useAccount();
  const { navigation, session, userId } = account;
  const { live, resume } = useLiveChats();
  const rows = useStoreInPane(account.chats);
  const { openId, goneId } = useStoreInPane(navigation.state);
  const hasSpacesTab = useSpaceNavPref();
  // The type leaves create out, because it is put together below from the parts of the other
  // features.
  const own: Omit<InboxScreenProps, 'create'> = {
    spacesOnly: tab === 'spaces',
    chats: useMemo(
      () => inboxChats(rows, openId).filter((row) => listTabOf(row, hasSpacesTab) === tab),
      [rows, openId, hasSpacesTab, tab],
    ),
    openId,
    onOpen: navigation.open,
    rowActions: useMemo(() => createRowMenu(account), [account]),
    sync: useSyncState(),
    onRetry: resume,
    notice: goneId ? { text: t('mob.app.chatGone'), onDismiss: navigation.dismissGone } : undefined,
    demo: userId ? undefined : { onExit: session.leaveDemo },
  };
  const added = useEachFeature((feature) => feature.useInboxInputs, tab);
  const actions = added.map((part) => part?.create);
  // Features each give some of the create actions, so these parts are merged with one another.
  // Without live chats the result is undefined, even if a feature did return actions.
  const create = live
    ? mergeInputs<Create>({ onNewChat: navigation.findPeople }, actions)
    : undefined;
  // Since create follows the spread, it replaces the merged value, also when it is undefined. The
  // key changes with the spaces tab preference, so switching that mounts a new screen.
  return <InboxScreen key={String(hasSpacesTab)} {...mergeInputs(own, added)} create={create} />;
}

export const inbox: Feature = {
  tab: {
    id: 'chats',
    Pane: () => <InboxPane tab="chats" />,
    isKept: true,
    emptyPane: { icon: 'chat', title: 'web.chat.empty.title', body: 'web.chat.empty.body' },
  },
  startAccount({ navigation, inCall, onEnd }) {
    onEnd(
      dismissKeyboardOnReturn(() => {
        // Tab, open chat and call are read when the callback runs, so the answer fits that moment
        // and not the start of the account.
        const { tab, openId } = navigation.state.get();
        return tab === 'chats' && !openId && !inCall.get();
      }),
    );
  },
};
