/** Spaces: their tab and screen, their sheets, and task reminders. The screens load on first use. */
import { useMemo } from 'react';
import { useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { followSpaces } from '#/app/spaces/followSpaces';
import { openGroupSpaces, spaceSheet } from '#/app/spaces/sheetState';
import { spaceRowMenu } from '#/app/spaces/spaceActions';
import { useStore } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import type { ChatRow } from '#/model/records';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { lazySheet } from '#/ui/frame/lazySheet';
import { initSpaceNavPref, useSpaceNavPref } from '#/ui/prefs/spaceNavPref';
import { InboxPane } from './inbox';

/** The time for the message's menu to fade out. */
const AFTER_MENU_MS = 320;

/**
 * Declared at module level, so `screenFor` hands back the same component each time and a new
 * render doesn't mount the open space again.
 */
const OpenSpace = lazyScreen(async () => (await import('#/app/spaces/OpenSpace')).OpenSpace);
const OpenSheet = lazySheet(async () => (await import('#/app/spaces/OpenSheet')).OpenSheet);

/**
 * The sheet lives in a store of the account, so code outside this component can open one by
 * setting it. Setting undefined closes it.
 */
function Overlay() {
  const store = spaceSheet.use();
  const sheet = useStore(store);
  // The key is the name alone: going from `new` to `task` mounts a fresh sheet, while setting
  // `task` again with other text reuses the mounted one.
  return sheet && <OpenSheet key={sheet.name} sheet={sheet} onClose={() => store.set(undefined)} />;
}

/**
 * Gives nothing while the chats are not live, so creating a space is then not offered.
 */
function useCreateActions() {
  const sheet = spaceSheet.use();
  const actions = useMemo(() => ({ onNewSpace: () => sheet.set({ name: 'new' }) }), [sheet]);
  return useLiveChats().live ? actions : undefined;
}

export function useChatSpaces({ id }: ChatRow): Pick<ChatScreenProps, 'onMakeTask' | 'onSpaces'> {
  const account = useAccount();
  return {
    onMakeTask(text, fromEncrypted) {
      // `of(account)` stands in for the hook `use`, which can't run in a callback.
      const open = () => spaceSheet.of(account).set({ name: 'task', text, fromEncrypted });
      setTimeout(open, AFTER_MENU_MS);
    },
    onSpaces: () => openGroupSpaces(account, id),
  };
}

export const spaces: Feature = {
  readAtStart: [initSpaceNavPref],
  startAccount: followSpaces,
  tab: {
    id: 'spaces',
    Pane: () => <InboxPane tab="spaces" />,
    isKept: true,
    useIsOffered: useSpaceNavPref,
    emptyPane: {
      icon: 'notebook',
      title: 'shared.space.navigationChoose',
      body: 'shared.space.navigationChooseHelp',
    },
  },
  Overlay,
  // Undefined for other rows lets `OpenChat` take the screen of another feature.
  screenFor: ({ type }) => (type === 'space' ? OpenSpace : undefined),
  // For a space the actions passed in are dropped and its own menu takes their place; other rows
  // keep theirs unchanged.
  rowActions: (account, chat, actions) =>
    chat.type === 'space' ? spaceRowMenu(account, chat) : actions,
  useInboxInputs: () => ({ create: useCreateActions() }),
  useContactsInputs: useCreateActions,
  useProfileInputs() {
    const account = useAccount();
    return { onSpaces: (groupId) => openGroupSpaces(account, groupId) };
  },
};
