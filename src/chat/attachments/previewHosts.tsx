/** Connects the file preview to the conversation: for an attachment, and for a block of a text. */
import { useEffect, useMemo } from 'react';
import type { MessageId } from '#/base/ids';
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { forwardPlan } from '#/model/messages/forwarding';
import { blockSource, type PreviewSource } from '#/model/messages/messageBlocks';
import type { MessageRow } from '#/model/records';
import { tableText } from '#/model/tables/tableView';
import { parseMarkdown } from '#/model/text/markdown';
import { copyText } from '#/preview/copyText';
import { FilePreview } from '#/preview/FilePreview';
import { shareOrCopy } from '#/ui/links/shareOrCopy';
import { afterSheet } from '#/ui/overlays/MessageSheet';
import { openElsewhere, saveMedia, shareMedia } from './fileActions';

/** The message while its preview is open, unless it has been deleted or is no longer loaded. */
function usePreviewed({ sheet, visible }: { sheet: { messageId: MessageId }; visible: boolean }) {
  const { chat } = useChatProps();
  return visible ? chat.messages.find((m) => m.id === sheet.messageId && !m.deleted) : undefined;
}

/** The props that both previews share. A preview that has nothing to show closes. */
function useFrame(message: MessageRow | undefined, isGone: boolean, onClose: () => void) {
  const { chat } = useChatProps();
  const { openSheet } = useChatView();
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  function forward({ id }: MessageRow) {
    onClose();
    afterSheet(() => openSheet({ kind: 'forward', messageIds: [id] }));
  }
  const canForward = abilitiesIn(chat).forward && message && forwardPlan(message);
  return {
    locked: isProtected(chat),
    onClose,
    onForward: canForward ? () => forward(message) : undefined,
  };
}

export function FilePreviewHost(props: SheetHostProps<'filePreview'>) {
  const t = useT();
  const message = usePreviewed(props);
  const frame = useFrame(message, props.visible && !message, props.onClose);
  if (!message) return null;
  const { id, fileName, fileSize, mediaId } = message;
  return (
    <FilePreview
      key={id}
      source={{ name: fileName || t('mob.image.fallback'), size: fileSize, mediaId }}
      onSave={() => void saveMedia(message)}
      onOpen={() => void openElsewhere(message)}
      onShare={() => void shareMedia(message)}
      {...frame}
    />
  );
}

function shareBlock({ rows, text = '' }: PreviewSource): void {
  const message = rows ? tableText(rows) : text;
  void shareOrCopy(message, () => copyText(message));
}

export function BlockPreviewHost(props: SheetHostProps<'blockPreview'>) {
  const message = usePreviewed(props);
  const text = message?.text;
  const { block } = props.sheet;
  const source = useMemo(() => text && blockSource(parseMarkdown(text)[block]), [text, block]);
  const frame = useFrame(message, props.visible && !source, props.onClose);
  if (!source) return null;
  // An edit can turn the block into another kind, which has other views.
  return (
    <FilePreview key={source.name} source={source} onShare={() => shareBlock(source)} {...frame} />
  );
}
