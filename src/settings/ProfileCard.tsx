/** Who is signed in. */
import { StyleSheet, View } from 'react-native';
import { formatPhone } from '#/model/people/contactInput';
import { AppText } from '#/ui/controls/AppText';
import { Avatar } from '#/ui/pictures/Avatar';
import { useMyPhoto } from '#/ui/pictures/photoSource';
import { SectionCard } from './Section';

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
    <SectionCard>
      <View style={styles.row}>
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
      </View>
    </SectionCard>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14, padding: 14 },
  texts: { flex: 1, gap: 2 },
});
