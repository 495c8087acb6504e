/** The menu of a chat in the list, built each time it opens. Features may extend it. */

import type { Account } from '#/app/account/account';
import { withRow } from '#/engine/rows';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { createChatRemoval } from './chatRemoval';
import { alertFailed } from './failures';

/**
 * Builds the sheet actions for one chat row in layers: a base list chosen from the row's state,
 * then the `rowActions` of the account's features in order, each receiving the list so far.
 * Labels, icons and toggles are worked out from the row that is passed in. The engine snapshot and
 * the removal helper are taken once per `createRowMenu` call and shared by the menus it builds.
 */
type Flag = 'archived' | 'pinned' | 'muted';

export function createRowMenu(account: Account): (chat: ChatRow) => SheetAction[] {
  const { chats, navigation, engine } = account;
  const live = engine.snapshot();
  const removal = createChatRemoval(account);

  const setters = {
    archived: live.setArchived,
    pinned: live.setPinned,
    muted: live.setMuted,
  } satisfies Record<Flag, unknown>;

  /** A demo chat changes only in the list. */
  const flip = (chat: ChatRow, flag: Flag) => () => {
    // The new value comes from the row the menu was built with, so it matches the label: a row
    // with `pinned` false shows "pin" and sends true.
    const next = !chat[flag];
    if (chat.live) setters[flag](chat.id, next).catch(alertFailed);
    else chats.change((rows) => withRow(rows, chat.id, (row) => ({ ...row, [flag]: next })));
  };

  const open = ({ id }: ChatRow): SheetAction => ({
    label: t('mob.rowMenu.open'),
    icon: 'chat',
    group: 0,
    onPress: () => navigation.open(id),
  });

  function everyday(chat: ChatRow): SheetAction[] {
    const { archived, pinned, muted } = chat;
    return [
      {
        label: t(archived ? 'shared.rowMenu.unarchive' : 'shared.rowMenu.archive'),
        icon: archived ? 'unarchive' : 'archive',
        group: 0,
        onPress: flip(chat, 'archived'),
      },
      {
        label: t(pinned ? 'shared.rowMenu.unpin' : 'shared.rowMenu.pin'),
        icon: pinned ? 'unpin' : 'pin',
        group: 0,
        onPress: flip(chat, 'pinned'),
      },
      {
        label: t(muted ? 'mob.rowMenu.unmute' : 'mob.rowMenu.mute'),
        icon: muted ? 'bell' : 'bellOff',
        group: 0,
        onPress: flip(chat, 'muted'),
      },
    ];
  }

  function ownActions(chat: ChatRow): SheetAction[] {
    // A removed chat skips read state, flags and the usual removal actions. Features still get
    // this short list and may extend it.
    if (chat.removed) return [open(chat), removal.forgetAction(chat)];
    const markRead: SheetAction = {
      label: t('shared.rowMenu.markRead'),
      icon: 'checkDouble',
      group: 0,
      onPress: () => navigation.markRead(chat.id),
    };
    return [
      open(chat),
      ...(chat.unread > 0 ? [markRead] : []),
      ...everyday(chat),
      ...(chat.live ? removal.actionsFor(chat) : []),
    ];
  }

  // `??` keeps the list when a feature has no `rowActions`. A returned list replaces the whole
  // one, so a feature must pass on the entries it wants to keep.
  return (chat) =>
    account.features.reduce(
      (actions, feature) => feature.rowActions?.(account, chat, actions) ?? actions,
      ownActions(chat),
    );
}
