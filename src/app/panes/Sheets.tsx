/**
 * Everything that opens over the whole app, later ones above earlier ones. Each is mounted all the
 * time and shows itself when the shell holds something for it.
 */
import { useMemo } from 'react';
import { whenListed } from '#/app/shell/reveal';
import { useLiveChats, useShell } from '#/app/shell/shell';
import { useStore, useStorePart } from '#/base/store';
import { NewGroupSheet } from '#/people/picker/NewGroupSheet';
import { peopleOf } from '#/people/picker/pickablePeople';
import { PhotoZoom } from '#/ui/pictures/PhotoZoom';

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
  const isOpen = useStorePart(navigation.state, ({ isNewGroupShown }) => isNewGroupShown === true);
  const chats = useStore(held);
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
  const target = useStorePart(navigation.state, ({ zoom }) => zoom);
  return <PhotoZoom target={target} onClose={() => navigation.zoom()} />;
}
