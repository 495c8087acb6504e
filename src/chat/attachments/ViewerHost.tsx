/** Connects the full-screen viewer of photos and videos to the conversation. */
import { useEffect, useMemo } from 'react';
import { useChatProps, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { ImageViewer } from '#/media/viewer/ImageViewer';
import { viewerItems } from '#/media/viewer/viewerItems';
import { isProtected } from '#/model/chats/protection';
import { saveMedia, shareMedia } from './fileActions';

/**
 * OpenViewer is mounted only while the sheet is visible, so a closed viewer collects no items and
 * its closing effect can't run.
 */
export const ViewerHost = (props: SheetHostProps<'viewer'>) =>
  props.visible && <OpenViewer {...props} />;

function OpenViewer({ sheet, onClose }: SheetHostProps<'viewer'>) {
  const { openSheet } = useChatView();
  const { chat } = useChatProps();
  const items = useMemo(() => viewerItems(chat.messages), [chat.messages]);
  // This is -1 when the message isn't among the viewer's items, for instance after it has left the
  // chat. The effect below then closes the viewer.
  const index = items.findIndex(({ id }) => id === sheet.messageId);
  useEffect(() => {
    if (index < 0) onClose();
  }, [index, onClose]);
  // The position is not kept as a number. Swiping reopens the sheet with the next item's id, and
  // the index is looked up again, so the same picture stays shown when the list shifts. In a
  // protected chat the save and share handlers are absent.
  return (
    <ImageViewer
      items={items}
      index={index}
      onIndex={(next) => openSheet({ kind: 'viewer', messageId: items[next]!.id })}
      onClose={onClose}
      {...(!isProtected(chat) && { onSave: saveMedia, onShare: shareMedia })}
    />
  );
}
