/** The voice and the video call button of a conversation's header. */
import { StyleSheet } from 'react-native';
import { abilitiesIn } from '#/chat/abilities';
import type { ChatScreenProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import { IconButton } from '#/ui/controls/IconButton';
import { Alert } from '#/ui/overlays/dialogs';

export function CallButtons({ inputs: { chat, onCall } }: { inputs: ChatScreenProps }) {
  const t = useT();
  // Where calls don't exist at all, both buttons are left out. In a blocked chat they stay, but
  // faded.
  if (!abilitiesIn(chat).call) return null;
  const isGroup = chat.type === 'group';
  const refusal = chat.blocked ? t('shared.block.callRefused') : undefined;
  // A refused button isn't disabled, because it must still take the tap that shows the reason.
  // `refusal` alone decides the hint, the feedback, the tap and the look, so these can't disagree.
  const button = (icon: 'phone' | 'video', label: string, call: () => void) => (
    <IconButton
      icon={icon}
      label={label}
      accessibilityHint={refusal}
      feedback={refusal ? 'none' : undefined}
      onPress={refusal ? () => Alert.alert(label, refusal) : call}
      style={!!refusal && styles.refused}
    />
  );
  // In a group both buttons ask for a 'group' call. Only the `false` passed by the voice button
  // tells them apart.
  return (
    <>
      {button('phone', t('mob.chat.voiceCall'), () => onCall(isGroup ? 'group' : 'voice', false))}
      {button('video', t('mob.chat.videoCall'), () => onCall(isGroup ? 'group' : 'video'))}
    </>
  );
}

const styles = StyleSheet.create({ refused: { opacity: 0.4 } });
