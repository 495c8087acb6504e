/** Who is signed in. In the demo it is plain text, otherwise it leads to the account page. */
import { formatPhone } from '#/model/people/contactInput';
import type { Profile } from '#/settings/types';
import { AppText } from '#/ui/controls/AppText';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { Avatar } from '#/ui/pictures/Avatar';
import { useMyPhoto } from '#/ui/pictures/photoSource';
import { space } from '#/ui/theme/tokens';

export interface ProfileCardProps {
  profile: Profile;
  phone?: string;
  onPress(): void;
}

/**
 * The phone decides two things at once: which contact line is shown and whether the row reacts to
 * a press. Without it the row gets no handler, even though the caller still passes `onPress`.
 */
export function ProfileCard({ profile, phone, onPress }: ProfileCardProps) {
  const photo = useMyPhoto();
  const { name, username, hue } = profile;
  const contact = phone ? formatPhone(phone) : `@${username}`;
  return (
    <Card flush style={{ paddingVertical: space.xs }}>
      <ListRow
        left={<Avatar name={name} hue={hue} size={56} photo={photo} />}
        title={name}
        numberOfLines={1}
        subtitle={<AppText tone="accent">{contact}</AppText>}
        label={`${name}, ${contact}`}
        onPress={phone ? onPress : undefined}
      />
    </Card>
  );
}
