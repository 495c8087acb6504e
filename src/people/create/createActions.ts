/** The entries that the menus of the chats and contacts tabs have in common. */
import { t } from '#/i18n/t';
import type { CreateActions } from '#/people/types';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';

/** Each opens a sheet, after the menu has closed. */
export function createActions(create: CreateActions, group: number): SheetAction[] {
  const sheets = [
    { label: 'mob.group.new', icon: 'people', open: create.onNewGroup },
    { label: 'web.onb.new.channel', icon: 'channel', open: create.onNewChannel },
    { label: 'mob.space.new', icon: 'notebook', open: create.onNewSpace },
    { label: 'shared.invite.entry', icon: 'link', open: create.onInvite },
  ] as const;
  return sheets.flatMap(({ label, icon, open }) =>
    open ? { label: t(label), icon, group, onPress: () => afterSheet(open) } : [],
  );
}
