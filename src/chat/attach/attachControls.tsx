/** Connects the attach button and its sheet to the conversation. */
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { useT } from '#/i18n/t';
import type { AttachKind } from '#/media/attach/types';
import { canCreatePoll } from '#/model/messages/polls';
import { IconButton } from '#/ui/controls/IconButton';
import { AttachSheet } from './AttachSheet';

/** A message that is being edited can't get an attachment. */
export function useCanAttach(): boolean {
  const can = abilitiesIn(useChatProps().chat);
  // Being edited is reduced to a boolean here, so it doesn't matter which message is edited.
  const isEditing = useChatState(({ editing }) => editing !== undefined);
  // Both conditions must hold: the chat grants the ability to attach, and no edit is in progress.
  return can.attach && !isEditing;
}

export function AttachButton() {
  const t = useT();
  const { openSheet } = useChatView();
  // Opens the sheet through the view's shared sheet state. AttachHost is typed for the same kind,
  // 'attach'.
  const onPress = () => openSheet({ kind: 'attach' });
  return <IconButton icon="plus" label={t('mob.attach.button')} onPress={onPress} />;
}

export function AttachHost({ visible, onClose }: SheetHostProps<'attach'>) {
  const { position, props, openSheet } = useChatView();
  const { chat } = useChatProps();
  // AttachSheet calls this after its delay. `props()` is called at that moment and not during
  // rendering, and the list moves to its end before the attachment is handed on.
  function onSelect(kind: AttachKind) {
    position.toBottom();
    props().onAttach(kind);
  }
  // An undefined handler makes AttachSheet drop the row: stickers need a live chat, and polls need
  // `canCreatePoll` to agree.
  return (
    <AttachSheet
      visible={visible}
      onClose={onClose}
      onSelect={onSelect}
      onSticker={chat.live ? () => openSheet({ kind: 'sticker' }) : undefined}
      onPoll={canCreatePoll(chat) ? () => openSheet({ kind: 'poll' }) : undefined}
    />
  );
}
