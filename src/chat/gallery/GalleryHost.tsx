/** Connects the gallery to the conversation. It starts on its first tab every time. */

import { useChatProps, useChatView } from '#/chat/chatContext';
import { isHistoryMissing, MissingHistory } from '#/chat/list/MissingHistory';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import type { MessageRow } from '#/model/records';
import { afterSheet } from '#/ui/overlays/MessageSheet';
import { MediaGallerySheet } from './MediaGallerySheet';

/**
 * Only shows the sheet; which message was tapped comes back through `onImage` and `onFile`. The
 * hooks run before the check of `visible`, so their order stays the same when the sheet opens or
 * closes.
 */
export function GalleryHost({ visible, onClose }: SheetHostProps<'gallery'>) {
  const { act } = useChatView();
  const inputs = useChatProps();
  // Closes the gallery first and hands the opening to `afterSheet`, so that the picture or file
  // isn't opened in the same step as the sheet closes.
  const afterClosing = (open: (message: MessageRow) => void) => (message: MessageRow) => {
    onClose();
    afterSheet(() => open(message));
  };
  if (!visible) return null;
  return (
    <MediaGallerySheet
      chat={inputs.chat}
      failure={isHistoryMissing(inputs) ? <MissingHistory /> : undefined}
      onClose={onClose}
      onImage={afterClosing(act.openImage)}
      onFile={afterClosing(act.openFile)}
    />
  );
}
