/** One space in a group's list, with the user's own access to it. */
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import type { GroupSpace } from '#/net/records';
import { IconButton } from '#/ui/controls/IconButton';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';

export interface LinkedSpaceRowProps {
  space: GroupSpace;
  busy: boolean;
  onOpen(): void;
  onUnlink(): void;
}

export function LinkedSpaceRow({ space, busy, onOpen, onUnlink }: LinkedSpaceRowProps) {
  const t = useT();
  const { id, title, spaceType, role, memberRole, canUnlink } = space;
  const type = t(`shared.space.type.${spaceType}`);
  return (
    <ListRow
      left={<SpaceAvatar type={spaceType} hue={hueOf(id)} size={40} />}
      title={title}
      subtitle={
        <>
          <Muted>{role ? `${type} · ${t(`shared.space.role.${role}`)}` : type}</Muted>
          <Muted tone={role ? 'fg-3' : 'fg-2'}>
            {t(role ? `shared.space.link.members.${memberRole}` : 'shared.space.link.noAccess')}
          </Muted>
        </>
      }
      label={t('mob.space.links.open', { name: title })}
      chevron={!!role && role !== 'owner' && !canUnlink}
      onPress={role && onOpen}
      actions={
        canUnlink && (
          <IconButton
            danger
            icon="unlink"
            label={t('shared.space.link.unlinkNamed', { name: title })}
            disabled={busy}
            onPress={onUnlink}
          />
        )
      }
    />
  );
}
