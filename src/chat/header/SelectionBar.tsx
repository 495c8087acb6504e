/** Replaces the header while messages are selected. */

import { StyleSheet, View } from 'react-native';
import { patch } from '#/base/store';
import { useChatProps, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { forwardPlan } from '#/model/messages/forwarding';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { copyToClipboard } from '#/ui/overlays/copying';
import { space } from '#/ui/theme/tokens';

/** The texts of the selected messages, in the order of the chat. */
export function selectionText(messages: readonly MessageRow[], picked: readonly string[]): string {
  // Goes through `messages` and not `picked`, which is what gives the order of the chat. For a
  // message with media the text is its caption. Empty texts are dropped before joining: "Hi ", ""
  // and "Bye" become "Hi" and "Bye" with a single blank line between them.
  return messages
    .filter((m) => picked.includes(m.id) && !m.deleted && (m.kind === 'text' || m.mediaId))
    .map((m) => m.text.trim())
    .filter(Boolean)
    .join('\n\n');
}

/** The selected messages that can still be forwarded; one may have been deleted meanwhile. */
export const selectionToForward = (messages: readonly MessageRow[], picked: readonly string[]) =>
  messages.filter((m) => picked.includes(m.id) && forwardPlan(m));

/**
 * `picked` holds only ids, so the text and the messages to forward are worked out from the current
 * chat on each render. A message deleted meanwhile drops out of both, while the number shown still
 * follows `picked`.
 */
export function SelectionBar({ picked }: { picked: readonly string[] }) {
  const view = useChatView();
  const t = useT();
  const { chat } = useChatProps();
  // In a protected chat the text is empty, and this is also what removes the copy button below.
  const text = isProtected(chat) ? '' : selectionText(chat.messages, picked);
  const end = () => patch(view.state, { picked: undefined });
  const forwarding = selectionToForward(chat.messages, picked);
  // The selection ends only once the copying has succeeded. After a failure it stays, and the user
  // can try again without picking the messages anew.
  const copy = async () => {
    if (await copyToClipboard(text, t('mob.chat.copiedText'))) end();
  };
  // Forwarding passes on the filtered ids, not `picked`, and is disabled when none are left.
  // Opening the sheet doesn't clear the selection here.
  return (
    <View style={styles.row}>
      <IconButton icon="close" label={t('mob.common.cancel')} onPress={end} />
      <AppText size="lead" weight="600" aria-live="polite" style={styles.count}>
        {t('mob.chat.selected', { n: picked.length })}
      </AppText>
      {text !== '' && (
        <IconButton icon="copy" label={t('mob.chat.copyText')} onPress={() => void copy()} />
      )}
      <IconButton
        icon="forward"
        label={t('web.chat.forward')}
        disabled={forwarding.length === 0}
        onPress={() =>
          view.openSheet({ kind: 'forward', messageIds: forwarding.map(({ id }) => id) })
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: space.xs,
    paddingVertical: space.xs,
  },
  count: { flex: 1, marginLeft: space.sm },
});
