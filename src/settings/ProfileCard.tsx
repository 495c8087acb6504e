/** Who is signed in. */

import { StyleSheet, View } from 'react-native';
import { formatPhone } from '#/model/people/contactInput';
import { AppText } from '#/ui/controls/AppText';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { Avatar } from '#/ui/pictures/Avatar';
import { useMyPhoto } from '#/ui/pictures/photoSource';
import { space } from '#/ui/theme/tokens';

/**
 * The signed-in person's picture, name, username and phone number are shown in one card. Profile
 * and phone come from the caller, while the photo comes from the `useMyPhoto` hook. The name has a
 * line in every case; the username line is left out when it is empty, and the phone line when
 * there is no number.
 */
export interface Profile {
  name: string;
  /** Without its "@"; may be empty. */
  username: string;
  /** 0 to 359. */
  hue: number;
}

export function ProfileCard({ profile, phone }: { profile: Profile; phone?: string }) {
  const photo = useMyPhoto();
  const { name, username, hue } = profile;
  return (
    <Card>
      <Row gap="lg">
        <Avatar name={name} hue={hue} size={56} photo={photo} />
        <View style={styles.texts}>
          <AppText size="title" weight="700" numberOfLines={1}>
            {name}
          </AppText>
          {username !== '' && (
            <AppText size="body" tone="accent" numberOfLines={1}>
              @{username}
            </AppText>
          )}
          {phone && (
            <AppText size="body" tone="fg-2" numberOfLines={1}>
              {formatPhone(phone)}
            </AppText>
          )}
        </View>
      </Row>
    </Card>
  );
}

/**
 * The texts take the width that the avatar leaves. This bounds their lines, so a long name is cut
 * at one line instead of widening the row.
 */
const styles = StyleSheet.create({
  texts: { flex: 1, gap: space.xxs },
});
