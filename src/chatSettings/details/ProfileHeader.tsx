/** The chat's picture and name at the top of its settings. */
import { StyleSheet, useWindowDimensions } from 'react-native';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { Stack } from '#/ui/layout/stacks';
import { Avatar } from '#/ui/pictures/Avatar';
import { space } from '#/ui/theme/tokens';

/**
 * Lays out a chat's picture, name and optional second line, centred, from just the three fields of
 * the row that it needs. The picture sits in a button that is disabled when no onZoom is given. An
 * empty sub leaves its line out altogether.
 */
export interface ProfileHeaderProps {
  chat: Pick<ChatRow, 'name' | 'hue' | 'photo'>;
  sub?: string;
  onZoom?(): void;
}

export function ProfileHeader({ chat: { name, hue, photo }, sub, onZoom }: ProfileHeaderProps) {
  const t = useT();
  // The hook renders again when the window changes, so the picture follows a rotation: 800 by 400
  // gives size 52, while 400 by 800 or a square window gives 80.
  const { width, height } = useWindowDimensions();
  return (
    <Stack gap="xxs" style={styles.header}>
      <Tap
        role="button"
        aria-label={t('mob.profile.zoomOpen', { name })}
        disabled={!onZoom}
        onPress={onZoom}
        style={styles.picture}
      >
        <Avatar name={name} hue={hue} photo={photo} size={width > height ? 52 : 80} />
      </Tap>
      <AppText heading={2} size="heading" weight="700" numberOfLines={2} style={styles.name}>
        {name}
      </AppText>
      {!!sub && (
        <AppText tone="fg-2" numberOfLines={1}>
          {sub}
        </AppText>
      )}
    </Stack>
  );
}

const styles = StyleSheet.create({
  header: { alignItems: 'center', paddingTop: space.xs },
  picture: { marginBottom: space.sm },
  name: { textAlign: 'center' },
});
