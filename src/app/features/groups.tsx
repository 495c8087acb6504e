/** Creating a group or a channel. */
import { useMemo } from 'react';
import { whenListed } from '#/app/account/reveal';
import { accountState, useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { accountPeople, usePickablePeople } from '#/app/people/accountPeople';
import type { ChatId } from '#/base/ids';
import { createStore, useStore } from '#/base/store';
import type { NewGroupSheetProps } from '#/people/create/NewGroupSheet';
import { lazySheet } from '#/ui/frame/lazySheet';

// Stays mounted while it is closed, because it keeps the typed name and the chosen people.
const NewGroupSheet = lazySheet<NewGroupSheetProps>(
  async () => (await import('#/people/create/NewGroupSheet')).NewGroupSheet,
);
/**
 * Unlike the group sheet, this one is mounted only while it is shown, so its component state goes
 * when it closes.
 */
const NewChannelSheet = lazySheet(
  async () => (await import('#/people/create/NewChannelSheet')).NewChannelSheet,
);

/**
 * One value per account names the open sheet, so the two can't be open together. The actions from
 * useCreateActions write it, and CreateSheets reads it in the overlay.
 */
const openSheet = accountState(() => createStore<'group' | 'channel' | undefined>(undefined));

function useCreateActions() {
  const { live, canCreateChannels } = useLiveChats();
  const sheet = openSheet.use();
  const actions = useMemo(
    () => ({
      // Both actions only set the store, and the sheet itself opens in the overlay. Where channels
      // can't be created, onNewChannel is undefined.
      onNewGroup: () => sheet.set('group'),
      onNewChannel: canCreateChannels ? () => sheet.set('channel') : undefined,
    }),
    [sheet, canCreateChannels],
  );
  // The hooks above run in either case, and without live chats neither action is offered.
  return live ? actions : undefined;
}

function CreateSheets() {
  const { chats, navigation } = useAccount();
  const { live, createGroup, createChannel } = useLiveChats();
  const { lookupKnown } = accountPeople.use();
  const sheet = openSheet.use();
  const shown = useStore(sheet);
  // The group sheet stays mounted, so this flag tells the hook whether the sheet is showing.
  const people = usePickablePeople(shown === 'group');
  // Navigation waits for whenListed, so the new chat isn't opened straight from the creation's
  // result. If the creation fails, this step isn't reached.
  const open = async (chatId: ChatId) => navigation.open(await whenListed(chats, chatId));
  // A creation that ends late must not close the other sheet.
  const close = (name: typeof shown) => sheet.change((now) => (now === name ? undefined : now));
  return (
    <>
      <NewGroupSheet
        visible={shown === 'group'}
        people={people}
        lookup={live ? lookupKnown : undefined}
        onCreate={(name, memberIds) => createGroup(name, memberIds).then(open)}
        onClose={() => close('group')}
      />
      {shown === 'channel' && (
        <NewChannelSheet
          onCreate={(name, about) => createChannel(name, about).then(open)}
          onClose={() => close('channel')}
        />
      )}
    </>
  );
}

export const groups: Feature = {
  Overlay: CreateSheets,
  // The inbox takes these actions under create, while the contacts screen takes them at the top
  // level. That is why the same hook is wrapped here and passed as it is below.
  useInboxInputs: () => ({ create: useCreateActions() }),
  useContactsInputs: useCreateActions,
};
