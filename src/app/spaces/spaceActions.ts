/** The engine's requests bound to one space, and the menu of its row in the list. */
import type { Account } from '#/app/account/account';
import { alertFailed } from '#/app/chats/failures';
import type { ChatId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { exitAction } from '#/spaces/shell/confirmations';
import type { SpaceActions } from '#/spaces/shell/types';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { dropSpace } from './spaceState';

/**
 * Binds `id` as the first argument of each request, so the space's screens can't address another
 * space by mistake. The request functions are taken from the engine's snapshot at the time of this
 * call.
 */
export function spaceActionsOf(account: Account, id: ChatId): SpaceActions {
  const { engine, navigation } = account;
  const live = engine.snapshot();
  // The order matters: local data, including unsent changes, is dropped only after
  // `navigation.leave` has resolved. If it rejects, `dropSpace` is not reached and the device
  // keeps everything.
  const exit = (request: (id: ChatId) => Promise<unknown>) => async () => {
    await navigation.leave(id, () => request(id));
    dropSpace(account, id);
  };
  return {
    rename: (name) => live.renameSpace(id, name),
    remove: exit(live.deleteSpace),
    leave: exit(live.leaveSpace),
    addMembers: (userIds, role) => live.addSpaceMembers(id, userIds, role),
    setRole: (userId, role) => live.setSpaceRole(id, userId, role),
    removeMember: (userId) => live.removeSpaceMember(id, userId),
    followGroup: (userId) => live.followGroup(id, userId),
    // The space comes first and the group second, here and in `unlink`.
    link: (groupId, role) => live.linkSpace(id, groupId, role),
    unlink: (groupId) => live.unlinkSpace(id, groupId),
  };
}

/**
 * Labels, icons and actions follow the row as it was when the menu was built. A pinned row offers
 * to unpin and calls `setPinned(id, false)`.
 */
export function spaceRowMenu(account: Account, chat: ChatRow): SheetAction[] {
  const { id, archived, pinned } = chat;
  const { setArchived, setPinned } = account.engine.snapshot();
  return [
    {
      label: t('mob.rowMenu.open'),
      icon: 'notebook',
      group: 0,
      onPress: () => account.navigation.open(id),
    },
    {
      label: t(archived ? 'shared.rowMenu.unarchive' : 'mob.space.row.archive'),
      icon: archived ? 'unarchive' : 'archive',
      group: 0,
      // The failure is shown from here, since the menu has no place of its own for it.
      onPress: () => setArchived(id, !archived).catch(alertFailed),
    },
    {
      label: t(pinned ? 'shared.rowMenu.unpin' : 'mob.space.row.pin'),
      icon: pinned ? 'unpin' : 'pin',
      group: 0,
      onPress: () => setPinned(id, !pinned).catch(alertFailed),
    },
    exitAction(chat, spaceActionsOf(account, id)),
  ];
}
