/** The pinned message: a tap jumps to it, a long press unpins it for everyone. */

import { StyleSheet, View } from 'react-native';
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { previewOf } from '#/model/messages/previewOf';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

export function PinnedBar() {
  const view = useChatView();
  const t = useT();
  const { c } = useTheme();
  const { chat, onPin } = useChatProps();
  const can = abilitiesIn(chat);
  const { pinnedMessageId: id } = chat;
  if (!id) return null;
  // The pinned message may not be among the loaded ones. Then both `message` and `preview` are
  // undefined, and the bar works from the id alone.
  const message = chat.messages.find((m) => m.id === id);
  const preview = message && previewOf(message);
  const show = t('mob.chat.pinnedShow');

  // A loaded message is jumped to directly. Otherwise `reveal` gets the id, but only where history
  // can be loaded; in other chats the tap does nothing.
  function open() {
    if (message) view.position.jumpTo(message.id);
    else if (can.loadHistory && id) void view.reveal(id);
  }

  // Unpinning calls the same `onPin` as pinning, with the id that is pinned now. The dialog may
  // stay open for long, so the current chat is read through `view.props()` after it, while `id` is
  // still the one from the render in which the press was made.
  async function unpin() {
    const title = t('mob.chat.unpin');
    const isConfirmed = await confirmAsk(title, t('mob.chat.unpinAsk'), title);
    // If somebody has pinned another message meanwhile, this would pin the old one again.
    if (isConfirmed && id && view.props().chat.pinnedMessageId === id) onPin(id);
  }

  // The second line has three cases: the preview of a loaded message, the invitation to show it if
  // only other messages are loaded, and a single space while there are none. The space keeps the
  // line's height, so the bar doesn't jump when messages arrive.
  return (
    <Tap
      role="button"
      aria-label={message ? `${show}: ${preview}` : t('mob.chat.pinnedMessage')}
      accessibilityHint={can.pin ? t('mob.chat.unpinHint') : undefined}
      onPress={open}
      onLongPress={can.pin ? () => void unpin() : undefined}
      style={[styles.bar, { borderTopColor: c.line }]}
    >
      <Icon name="pin" size={18} color={c.accent} />
      <View style={styles.lines}>
        <AppText size="meta" tone="accent" weight="600">
          {t('mob.chat.pinnedMessage')}
        </AppText>
        <AppText size="small" tone="fg-2" numberOfLines={1}>
          {preview ?? (chat.messages.length > 0 ? show : ' ')}
        </AppText>
      </View>
    </Tap>
  );
}

const styles = StyleSheet.create({
  bar: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.lg,
    paddingVertical: space.sm,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  lines: { flex: 1, minWidth: 0 },
});
