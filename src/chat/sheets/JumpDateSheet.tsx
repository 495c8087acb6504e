/** Lists the days of the loaded messages and jumps to the first message of the chosen one. */
import { FlatList, useWindowDimensions } from 'react-native';
import type { MessageId } from '#/base/ids';
import { useChatProps, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { daysOf } from '#/model/messages/messageLists';
import { ListRow } from '#/ui/layout/ListRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { SHEET_CLOSED_MS, type SheetHostProps } from './chatSheet';

/**
 * The largest part of the window height that the list may take: 440 in a window 800 high.
 */
const MAX_WINDOW_SHARE = 0.55;

export function JumpDateSheet({ visible, onClose }: SheetHostProps<'jumpDate'>) {
  const t = useT();
  const { position } = useChatView();
  const { messages } = useChatProps().chat;
  const { height } = useWindowDimensions();
  // The jump is announced before the sheet has closed, and carried out after it. `isWanted` is
  // asked again once the wait is over, so a jump that is no longer wanted by then is dropped.
  function pick(messageId: MessageId) {
    onClose();
    const isWanted = position.beginJump();
    setTimeout(() => isWanted() && position.jumpTo(messageId), SHEET_CLOSED_MS);
  }
  // The days are worked out only while the sheet is visible, because the host stays mounted and
  // would otherwise repeat this for each change of the messages. The id of a day's item is the
  // message to jump to.
  return (
    <Sheet list title={t('shared.jump.title')} visible={visible} onClose={onClose}>
      <FlatList
        data={visible ? daysOf(messages) : []}
        keyExtractor={({ id }) => id}
        style={{ maxHeight: Math.round(height * MAX_WINDOW_SHARE) }}
        renderItem={({ item }) => (
          <ListRow icon="calendar" title={item.day} onPress={() => pick(item.id)} />
        )}
      />
    </Sheet>
  );
}
