/**
 * Everything that opens over the whole app, later ones above earlier ones. Each is mounted all the
 * time and shows itself when the shell holds something for it.
 */
import { useMemo } from 'react';
import { NewGroupSheet } from '../inbox/NewGroupSheet';
import { peopleOf } from '../inbox/pickablePeople';
import { PhotoZoom } from '../ui/PhotoZoom';
import { useHeld, useHeldPart } from './held';
import { whenListed } from './reveal';
import { useLiveChats, useShell } from './shell';

export function Sheets() {
  return (
    <>
      <NewGroup />
      <ZoomedPhoto />
    </>
  );
}

function NewGroup() {
  const { chats: held, navigation } = useShell();
  const { live, lookup, createGroup } = useLiveChats();
  const isOpen = useHeldPart(navigation.state, ({ isNewGroupShown }) => isNewGroupShown === true);
  const chats = useHeld(held);
  const people = useMemo(() => (isOpen ? peopleOf(chats) : []), [isOpen, chats]);
  async function create(name: string, memberIds: string[]) {
    navigation.open(await whenListed(held, await createGroup(name, memberIds)));
  }
  return (
    <NewGroupSheet
      visible={isOpen}
      people={people}
      lookup={live ? lookup : undefined}
      onCreate={create}
      onClose={navigation.closeNewGroup}
    />
  );
}

function ZoomedPhoto() {
  const { navigation } = useShell();
  const target = useHeldPart(navigation.state, ({ zoom }) => zoom);
  return <PhotoZoom target={target} onClose={() => navigation.zoom()} />;
}
