/** Connects the message menu, the chat menu and the forward sheet to the conversation. */

import { useEffect } from 'react';
import { patch } from '#/base/store';
import { useChatProps, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { chatMenuActions } from './chatMenu';
import { ForwardSheet } from './ForwardSheet';
import { canReact } from './menuSubject';
import { messageActions } from './messageActions';
import { sendForward } from './sendForward';

/**
 * Shows the menu for the message as it is now, not as it was when pressed: each render looks it up
 * by id and builds the actions anew.
 */
export function MessageMenuHost({ sheet, visible, onClose }: SheetHostProps<'messageMenu'>) {
  const view = useChatView();
  const props = useChatProps();
  // The message may have been sent, edited or deleted since the menu opened.
  const current = props.chat.messages.find(({ id }) => id === sheet.message.id);
  // A message counts as gone when it has left the list or is marked as deleted.
  const isGone = !current || current.deleted;
  // The sheet is already hidden by `visible && !isGone` in the same render. This effect then tells
  // the owner, so that its state agrees.
  useEffect(() => {
    if (visible && isGone) onClose();
  }, [visible, isGone, onClose]);
  // Once the message has left the list, the copy from the opening keeps the actions computable
  // while the sheet goes away.
  const message = current ?? sheet.message;
  return (
    <MessageSheet
      visible={visible && !isGone}
      onClose={onClose}
      showReactions={canReact(props.chat, message)}
      onReact={(emoji) => view.act.react(message, emoji)}
      actions={messageActions(view, message, sheet.href)}
    />
  );
}

export function ChatMenuHost({ visible, onClose }: SheetHostProps<'chatMenu'>) {
  const t = useT();
  const view = useChatView();
  const { chat } = useChatProps();
  return (
    <MessageSheet
      visible={visible}
      onClose={onClose}
      title={chat.name}
      showReactions={false}
      closeLabel={t('mob.chat.menuClose')}
      actions={chatMenuActions(view)}
    />
  );
}

/**
 * Closes the sheet before sending, so the result is not shown in it.
 */
export function ForwardHost({ sheet, visible, onClose }: SheetHostProps<'forward'>) {
  const { state } = useChatView();
  const props = useChatProps();
  async function forward(target: ChatRow) {
    onClose();
    // Read before the patch below clears it. Forwarding from a single message's menu has no
    // selection, and then none is created on failure.
    const wasPicking = state.get().picked !== undefined;
    patch(state, { picked: undefined });
    const failed = await sendForward(props, sheet.messageIds, target);
    // Selects what was not sent, so that it can be tried again: if m2 fails out of m1, m2 and m3,
    // `picked` becomes m2 and m3. A selection that the user began during the sending is left
    // alone.
    if (wasPicking && failed.length > 0 && !state.get().picked) patch(state, { picked: failed });
  }
  return (
    <ForwardSheet
      visible={visible}
      chats={props.forwardTo}
      count={sheet.messageIds.length}
      onClose={onClose}
      onPick={(target) => void forward(target)}
    />
  );
}
