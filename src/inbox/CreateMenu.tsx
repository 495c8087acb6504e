/** The menu for creating a chat, group, channel, space or invite. */
import { useT } from '#/i18n/t';
import { createActions } from '#/people/create/createActions';
import { MessageSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import type { InboxScreenProps } from './types';

export interface CreateMenuProps extends Pick<InboxScreenProps, 'create'> {
  visible: boolean;
  onClose(): void;
}

/**
 * Without `create` there is nothing to offer, so the sheet stays hidden even when `visible` is
 * true.
 */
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

/**
 * The prop's type without undefined, so the handlers can be read without a check.
 */
type Create = NonNullable<InboxScreenProps['create']>;

/**
 * Takes `t` as an argument because it is called only when `create` is set, and a hook must not be
 * called conditionally. New chat comes first, followed by the shared actions in their own order.
 */
const actionsFor = (create: Create, t: ReturnType<typeof useT>): SheetAction[] => [
  { label: t('mob.inbox.newChat'), icon: 'chat', group: 0, onPress: create.onNewChat },
  ...createActions(create, 0),
];
