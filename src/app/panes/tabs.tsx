/** The tabs that there are. A tab's screen and what the shell gives it stand here, and only here. */
import { type ComponentType, useMemo } from 'react';
import { contactChats, inboxChats } from '#/app/shell/listedChats';
import { whenListed } from '#/app/shell/reveal';
import { createRowActions } from '#/app/shell/rowActions';
import { useLiveChats, useShell } from '#/app/shell/shell';
import { useStore, useStorePart } from '#/base/store';
import { useT } from '#/i18n/t';
import { InboxScreen } from '#/inbox/InboxScreen';
import { ContactsScreen } from '#/people/contacts/ContactsScreen';
import { SettingsScreen } from '#/settings/SettingsScreen';
import type { TabId } from '#/ui/frame/TabBar';
import { useStoreInPane } from '#/ui/frame/useStoreInPane';

export interface ShellTab {
  id: TabId;
  Pane: ComponentType;
  /** Stays as it was left while another tab shows. */
  isKept?: true;
}

/**
 * ChatsPane and the other panes are function declarations further down. Those are hoisted, so this
 * constant can name them while the module is still loading; as const arrows they would not be
 * initialised yet.
 */
export const TABS: readonly ShellTab[] = [
  { id: 'chats', Pane: ChatsPane, isKept: true },
  { id: 'contacts', Pane: ContactsPane },
  { id: 'settings', Pane: SettingsPane },
];

/** What a list says about the connection; nothing while all is well, and in the demo. */
function useSync(): 'first' | 'offline' | undefined {
  // Both hooks run before the early return, which keeps their order the same whether or not
  // somebody is signed in.
  const { live, offline } = useLiveChats();
  const isSignedIn = useStorePart(useShell().session.state, ({ userId }) => userId !== undefined);
  if (!isSignedIn) return undefined;
  // Being offline wins over everything else: with live set and offline true the answer is
  // 'offline'. With neither, the first connection is still awaited and the answer is 'first'.
  return offline ? 'offline' : live ? undefined : 'first';
}

function ChatsPane() {
  const t = useT();
  const shell = useShell();
  const { navigation, session } = shell;
  const { live, resume } = useLiveChats();
  const rows = useStoreInPane(shell.chats);
  const { openId, goneId } = useStoreInPane(navigation.state);
  const { isDemo, userId } = useStore(session.state);
  // The open chat is an input of the list as well, so opening another chat computes it again even
  // when no row has changed.
  const chats = useMemo(() => inboxChats(rows, openId), [rows, openId]);
  const rowActions = useMemo(() => createRowActions(shell), [shell]);
  return (
    <InboxScreen
      chats={chats}
      openId={openId}
      onOpen={navigation.open}
      rowActions={rowActions}
      create={
        live ? { onNewChat: navigation.findPeople, onNewGroup: navigation.startGroup } : undefined
      }
      sync={useSync()}
      onRetry={resume}
      notice={
        goneId ? { text: t('mob.app.chatGone'), onDismiss: navigation.dismissGone } : undefined
      }
      demo={isDemo && !userId ? { onExit: session.leaveDemo } : undefined}
    />
  );
}

function ContactsPane() {
  const { chats: held, navigation } = useShell();
  const { live, resume, lookup, createDirect } = useLiveChats();
  const rows = useStoreInPane(held);
  const chats = useMemo(() => contactChats(rows), [rows]);
  // One object for as long as the chat store and both operations stay the same, so ContactsScreen
  // doesn't get a new `live` prop on every render.
  const people = useMemo(
    () => ({
      lookup,
      // The server's answer goes through whenListed with the held chats, so the screen awaits the
      // listing too and not just the request.
      createDirect: async (userId: string) => whenListed(held, await createDirect(userId)),
    }),
    [held, lookup, createDirect],
  );
  // Without a connection both `live` and onNewGroup are undefined, while the held chats are still
  // passed and can be opened.
  return (
    <ContactsScreen
      chats={chats}
      onOpen={navigation.open}
      live={live ? people : undefined}
      onNewGroup={live ? navigation.startGroup : undefined}
      sync={useSync()}
      onRetry={resume}
      focusFind={useStorePart(navigation.state, ({ focusFind }) => focusFind)}
    />
  );
}

function SettingsPane() {
  const { session } = useShell();
  // Here isDemo alone decides about the way out of the demo; the chats pane also requires that no
  // user id is set.
  const { profile, contact, isDemo } = useStore(session.state);
  return (
    <SettingsScreen
      profile={profile}
      phone={contact}
      onLogout={session.signOut}
      onExitDemo={isDemo ? session.leaveDemo : undefined}
    />
  );
}
