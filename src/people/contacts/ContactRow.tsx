/** One person in the list of contacts. */
import { memo } from 'react';
import { View } from 'react-native';
import { useT } from '#/i18n/t';
import { presenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { AVATAR_SIZE, rowStyles } from '#/ui/frame/listLayout';
import { Avatar } from '#/ui/pictures/Avatar';

export interface ContactRowProps {
  /** The direct chat with the person. */
  chat: ChatRow;
  height: number;
  onOpen(chatId: string): void;
  onProfile?(userId: string): void;
}

export const ContactRow = memo(function ContactRow(props: ContactRowProps) {
  const { chat, height, onOpen, onProfile } = props;
  const { name, hue, photo, online, memberIds } = chat;
  const t = useT();
  const presence = online ? t('mob.chat.online') : presenceLabel(chat);
  const userId = memberIds[0];
  const showProfile = onProfile && userId ? () => onProfile(userId) : undefined;
  const picture = <Avatar name={name} hue={hue} size={AVATAR_SIZE} photo={photo} online={online} />;
  return (
    <Tap
      role="button"
      aria-label={[name, presence].filter(Boolean).join(', ')}
      accessibilityActions={showProfile && [{ name: 'profile', label: t('mob.profile.view') }]}
      onAccessibilityAction={showProfile}
      onPress={() => onOpen(chat.id)}
      style={[rowStyles.row, { height }]}
    >
      {showProfile ? (
        <Tap accessible={false} tabIndex={-1} feedback="none" onPress={showProfile}>
          {picture}
        </Tap>
      ) : (
        picture
      )}
      <View style={rowStyles.texts}>
        <AppText size="lead" weight="600" numberOfLines={1}>
          {name}
        </AppText>
        {!!presence && (
          <AppText tone={online ? 'success' : 'fg-2'} numberOfLines={1}>
            {presence}
          </AppText>
        )}
      </View>
    </Tap>
  );
});
