/** The open sheet about spaces, wired to the account. Loaded when one is first opened. */
import { useEffect, useState } from 'react';
import { whenListed } from '#/app/account/reveal';
import { useAccount } from '#/app/account/useAccount';
import { useStore } from '#/base/store';
import type { SpaceType } from '#/model/records';
import { chatApi } from '#/net/clients';
import { MakeTaskSheet } from '#/spaces/notes/tasks/MakeTaskSheet';
import { NewSpaceSheet } from '#/spaces/shell/create/NewSpaceSheet';
import { GroupSpacesSheet } from '#/spaces/shell/links/GroupSpacesSheet';
import type { SpaceSheet } from './sheetState';
import { taskMaker } from './spaceJobs';

/** For a group that is gone. Otherwise its sheet would reappear when the user is added again. */
function CloseAtOnce({ onClose }: { onClose(): void }) {
  // Runs after the render, because closing changes the state of a parent, which React doesn't
  // allow while this component renders.
  useEffect(onClose, [onClose]);
  return null;
}

/**
 * The sheet's `name` decides which one is rendered. All hooks stand before the first return, so
 * their order stays the same whichever sheet it is.
 */
export function OpenSheet({ sheet, onClose }: { sheet: SpaceSheet; onClose(): void }) {
  const account = useAccount();
  const { navigation, userId } = account;
  const chats = useStore(account.chats);
  const { createSpace, linkSpace, unlinkSpace } = account.engine.snapshot();
  // The maker remembers the space it has created. It has to last as long as this sheet, since a
  // new one on each render would create a second space when the user tries again.
  const [makeTaskIn] = useState(() => taskMaker(account));

  if (sheet.name === 'new') {
    // The new space is opened only after `whenListed` has resolved. If creating fails, the
    // rejection goes to the sheet and nothing is opened.
    const create = async (name: string, type: SpaceType) =>
      navigation.open(await whenListed(account.chats, await createSpace(name, type)));
    return <NewSpaceSheet onCreate={create} onClose={onClose} />;
  }
  if (sheet.name === 'task') {
    return <MakeTaskSheet {...sheet} chats={chats} onCreate={makeTaskIn} onClose={onClose} />;
  }
  // Looked up again whenever the chats change, so a group that is removed while its sheet is open
  // closes the sheet too.
  const group = chats.find(
    ({ id, type, removed }) => id === sheet.groupId && type === 'group' && !removed,
  );
  if (!group || !userId) return <CloseAtOnce onClose={onClose} />;
  return (
    <GroupSpacesSheet
      key={group.id}
      {...{ group, chats, userId, onClose }}
      actions={{
        list: chatApi.groupSpaces,
        link: linkSpace,
        unlink: unlinkSpace,
        create: createSpace,
      }}
      onOpen={navigation.open}
    />
  );
}
