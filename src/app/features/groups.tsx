/** Creating a group. */
import { useMemo } from 'react';
import { whenListed } from '#/app/account/reveal';
import { accountState, useAccount, useLiveChats } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { createStore, useStore } from '#/base/store';
import { NewGroupSheet } from '#/people/picker/NewGroupSheet';
import { peopleOf } from '#/people/picker/pickablePeople';

const isNewGroupOpen = accountState(() => createStore(false));

function useCreateActions() {
  const isOpen = isNewGroupOpen.use();
  const actions = useMemo(() => ({ onNewGroup: () => isOpen.set(true) }), [isOpen]);
  return useLiveChats().live ? actions : undefined;
}

function NewGroup() {
  const { chats, navigation } = useAccount();
  const { live, lookup, createGroup } = useLiveChats();
  const isOpen = isNewGroupOpen.use();
  const visible = useStore(isOpen);
  const rows = useStore(chats);
  const people = useMemo(() => (visible ? peopleOf(rows) : []), [visible, rows]);
  async function create(name: string, memberIds: string[]) {
    navigation.open(await whenListed(chats, await createGroup(name, memberIds)));
  }
  return (
    <NewGroupSheet
      visible={visible}
      people={people}
      lookup={live ? lookup : undefined}
      onCreate={create}
      onClose={() => isOpen.set(false)}
    />
  );
}

export const groups: Feature = {
  Overlay: NewGroup,
  useInboxInputs: () => ({ create: useCreateActions() }),
  useContactsInputs: useCreateActions,
};
