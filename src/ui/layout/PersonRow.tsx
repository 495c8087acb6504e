/** A list row for a person or a chat, with the avatar in front. */

import type { AvatarProps } from '#/ui/pictures/Avatar';
import { Avatar } from '#/ui/pictures/Avatar';
import type { ListRowProps } from './ListRow';
import { ListRow } from './ListRow';

export interface PersonRowProps extends Omit<ListRowProps, 'title' | 'icon' | 'left'> {
  person: Pick<AvatarProps, 'name' | 'hue' | 'photo' | 'online'>;
  /** Defaults to the person's name. */
  title?: string;
}

export function PersonRow({
  person: { name, hue, photo, online },
  title = name,
  ...row
}: PersonRowProps) {
  return (
    <ListRow
      title={title}
      numberOfLines={1}
      chevron={false}
      left={<Avatar name={name} hue={hue} photo={photo} online={online} size={40} />}
      {...row}
    />
  );
}
