/** Spaces: their tab and screen, and the sheets that create them. The screens load on first use. */
import { useMemo } from 'react';
import { whenListed } from '#/app/account/reveal';
import { accountState, useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { spaceRowMenu } from '#/app/spaces/spaceActions';
import { createStore, useStore } from '#/base/store';
import type { SpaceType } from '#/model/records';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { initSpaceNavPref, useSpaceNavPref } from '#/ui/prefs/spaceNavPref';
import { InboxPane } from './inbox';

const OpenSpace = lazyScreen(async () => (await import('#/app/spaces/OpenSpace')).OpenSpace);
const NewSpaceSheet = lazyScreen(
  async () => (await import('#/spaces/shell/create/NewSpaceSheet')).NewSpaceSheet,
);

type OpenSheet = { name: 'new' };

const openSheet = accountState(() => createStore<OpenSheet | undefined>(undefined));

function useCreateActions() {
  const sheet = openSheet.use();
  const actions = useMemo(() => ({ onNewSpace: () => sheet.set({ name: 'new' }) }), [sheet]);
  return useLiveChats().live ? actions : undefined;
}

function Sheets() {
  const { chats, navigation, engine } = useAccount();
  const store = openSheet.use();
  const sheet = useStore(store);
  const onClose = () => store.set(undefined);
  async function create(name: string, type: SpaceType) {
    navigation.open(await whenListed(chats, await engine.snapshot().createSpace(name, type)));
  }
  return sheet?.name === 'new' ? <NewSpaceSheet onCreate={create} onClose={onClose} /> : null;
}

export const spaces: Feature = {
  readAtStart: [initSpaceNavPref],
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
  Overlay: Sheets,
  screenFor: ({ type }) => (type === 'space' ? OpenSpace : undefined),
  rowActions: (account, chat, actions) =>
    chat.type === 'space' ? spaceRowMenu(account, chat) : actions,
  useInboxInputs: () => ({ create: useCreateActions() }),
  useContactsInputs: useCreateActions,
};
