/**
 * The message that the composer replies to or edits. An edit replaces the field's text, and the
 * draft comes back when it ends.
 */
import type { MessageId } from '#/base/ids';
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import { SHEET_CLOSED_MS } from '#/chat/sheets/chatSheet';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { drafts } from '#/model/chats/drafts';
import type { MessageRow } from '#/model/records';
import { confirmAsk } from '#/ui/overlays/dialogs';

const askDiscardEdit = () =>
  confirmAsk(
    t('mob.chat.discardEditTitle'),
    t('mob.chat.discardEditBody'),
    t('mob.chat.discardEditOk'),
    { destructive: true },
  );

export function createComposerTargets(
  state: ChatStore,
  props: () => ChatScreenProps,
  focus: (delayMs: number) => void,
) {
  const startEditing = (editing: MessageRow, text: string) =>
    patch(state, {
      ...{ editing, replyTo: undefined, text, cursor: text.length },
      isSearchLatest: false,
    });

  function stopEditing() {
    const text = drafts.get(props().chat.id);
    props().onStopTyping();
    patch(state, { editing: undefined, text, cursor: text.length });
  }

  /** Ends any edit and then calls `next`. It asks first if the text has been changed. */
  function leaveEdit(next = () => {}) {
    const { editing, text } = state.get();
    function leave() {
      if (editing) stopEditing();
      next();
    }
    if (!editing || editing.text.trim() === text.trim()) leave();
    else
      void askDiscardEdit().then(
        (isConfirmed) => isConfirmed && state.get().editing === editing && leave(),
      );
  }

  /** Gives back the text of an edit that failed, unless the user is writing something else. */
  function reopenEdit(messageId: MessageId, text: string, draft: string) {
    const now = state.get();
    const message = props().chat.messages.find(({ id }) => id === messageId);
    const isWriting = now.editing || (now.text.trim() && now.text !== draft);
    if (message && !message.deleted && !isWriting) startEditing(message, text);
  }

  return {
    reply(message: MessageRow, isFromSheet = false) {
      const mustWait = isFromSheet || state.get().editing !== undefined;
      leaveEdit(() => {
        patch(state, { replyTo: message, isSearchLatest: false });
        focus(mustWait ? SHEET_CLOSED_MS : 0);
      });
    },
    cancelReply: () => patch(state, { replyTo: undefined }),
    edit: (message: MessageRow) =>
      leaveEdit(() => {
        startEditing(message, message.text);
        focus(SHEET_CLOSED_MS);
      }),
    saveEdit({ id, text: before }: MessageRow, text: string) {
      const draft = drafts.get(props().chat.id);
      if (text !== before) props().onEdit(id, text, () => reopenEdit(id, text, draft));
      stopEditing();
    },
    stopEditing,
    leaveEdit,
    /** Keeps both targets up to date, so that deleted text doesn't stay on screen. */
    followMessages(messages: readonly MessageRow[]) {
      const { replyTo, editing } = state.get();
      const current = (old: MessageRow) => messages.find(({ id }) => id === old.id);
      if (editing && current(editing)?.deleted) stopEditing();
      if (!replyTo) return;
      const message = current(replyTo);
      patch(state, { replyTo: message?.deleted ? undefined : message });
    },
  };
}
