/** What the user can begin from the chat list. */
import { useT } from '#/i18n/t';
import { afterSheet, MessageSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import type { InboxScreenProps } from './types';

export interface CreateMenuProps extends Pick<InboxScreenProps, 'create'> {
  visible: boolean;
  onClose(): void;
}

export function CreateMenu({ visible, create, onClose }: CreateMenuProps) {
  const t = useT();
  return (
    <MessageSheet
      visible={visible && create !== undefined}
      onClose={onClose}
      actions={create ? actionsFor(create, t) : []}
      showReactions={false}
      title={t('mob.inbox.createTitle')}
      closeLabel={t('mob.inbox.createClose')}
    />
  );
}

type Create = NonNullable<InboxScreenProps['create']>;

/** All but the new chat open a sheet of their own. */
function actionsFor(create: Create, t: (key: string) => string): SheetAction[] {
  const sheets = [
    { label: 'mob.group.new', icon: 'people', open: create.onNewGroup },
    { label: 'web.onb.new.channel', icon: 'channel', open: create.onNewChannel },
    { label: 'mob.space.new', icon: 'notebook', open: create.onNewSpace },
    { label: 'shared.invite.entry', icon: 'link', open: create.onInvite },
  ] as const;
  return [
    { label: t('mob.inbox.newChat'), icon: 'chat', group: 0, onPress: create.onNewChat },
    ...sheets.flatMap(({ label, icon, open }) =>
      open ? { label: t(label), icon, group: 0, onPress: () => afterSheet(open) } : [],
    ),
  ];
}
