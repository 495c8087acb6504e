/**
 * Writing: the composer's text with its draft, replies, edits, and the ways in which a text leaves.
 * While a sent message is edited, the draft stays as it was and comes back afterwards.
 */

import { patch } from '#/base/store';
import type { ChatState, ChatStore, TextRange } from '#/chat/chatState';
import type { ListPosition } from '#/chat/list/listPosition';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { drafts } from '#/model/chats/drafts';
import { bodyTooLong, codePointCount, MAX_BODY } from '#/model/chats/limits';
import { formatJson } from '#/model/files/formatJson';
import type { ChatRow, MessageRow } from '#/model/records';
import { insertMention, mentionAt, mentionSuggestions } from '#/model/text/mentionInput';
import { chatMentionables, type Mentionable } from '#/model/text/mentions';
import { confirmAsk } from '#/ui/overlays/dialogs';

/** The counter shows from here on. */
const COUNT_FROM = MAX_BODY - 200;
/** Until the sheet that asked has closed. */
const FOCUS_AFTER_SHEET_MS = 350;

export interface FieldHandle {
  focus(): void;
}

export type Composing = ReturnType<typeof createComposing>;

export function canSend({ text, editing }: Pick<ChatState, 'text' | 'editing'>): boolean {
  // Only a caption may be emptied.
  return !bodyTooLong(text) && Boolean(text.trim() || editing?.mediaId);
}

/** The length in characters once it comes near the limit. */
export function shownLength(text: string): number | undefined {
  const length = text.length > COUNT_FROM ? codePointCount(text) : 0;
  return length > COUNT_FROM ? length : undefined;
}

const isJson = (text: string) => /^[[{]/.test(text) && formatJson(text, 'compact').ok;

/** The names that fit the mention that is being typed. */
export function suggestionsFor(
  chat: ChatRow,
  { text, cursor }: Pick<ChatState, 'text' | 'cursor'>,
): Mentionable[] {
  const typed = chat.live && chat.type === 'group' ? mentionAt(text, cursor) : undefined;
  return typed ? mentionSuggestions(chatMentionables(chat), typed.query) : [];
}

/** The caret after a change, told from the texts alone: fields report it too late. */
function cursorAfter(before: string, after: string): number {
  let same = 0;
  while (same < before.length && same < after.length && before[same] === after[same]) same += 1;
  return Math.max(0, same + after.length - before.length);
}

export function createComposing(
  state: ChatStore,
  props: () => ChatScreenProps,
  position: ListPosition,
) {
  let field: FieldHandle | null = null;
  let isWritingFile = false;
  let focusTimer: ReturnType<typeof setTimeout>;

  function focus(delayMs = 0) {
    clearTimeout(focusTimer);
    if (delayMs) focusTimer = setTimeout(() => field?.focus(), delayMs);
    else field?.focus();
  }

  function setText(text: string, cursor: number, forced?: TextRange) {
    patch(state, { text, cursor, forced });
    if (!state.get().editing) drafts.put(props().chat.id, text);
  }

  function mention({ name }: Mentionable) {
    const { text, cursor } = state.get();
    const typed = mentionAt(text, cursor);
    if (!typed) return;
    const next = insertMention(text, typed.start, cursor, name);
    setText(next.text, next.cursor, { start: next.cursor, end: next.cursor });
    // A keyboard picks the name in the list, which then goes.
    focus();
  }

  function stopEditing() {
    const text = drafts.get(props().chat.id);
    patch(state, { editing: undefined, text, cursor: text.length });
  }

  /** Ends an edit, if there is one, and goes on; changes are dropped only after a question. */
  function leaveEdit(next = () => {}) {
    const { editing, text } = state.get();
    if (editing && editing.text.trim() !== text.trim()) {
      void askDiscardEdit(editing, next);
      return;
    }
    if (editing) stopEditing();
    next();
  }

  async function askDiscardEdit(message: MessageRow, next: () => void) {
    const isMeant = await confirmAsk(
      t('mob.chat.discardEditTitle'),
      t('mob.chat.discardEditBody'),
      t('mob.chat.discardEditOk'),
      { destructive: true },
    );
    if (!isMeant || state.get().editing !== message) return;
    stopEditing();
    next();
  }

  /** The text has gone out. */
  function clear() {
    props().onStopTyping?.();
    patch(state, { text: '', cursor: 0, replyTo: undefined });
    drafts.set(props().chat.id, '');
  }

  /** Gives back the text of an edit that failed, unless the user is writing something else. */
  function reopenEdit(messageId: string, text: string) {
    const now = state.get();
    const editing = props().chat.messages.find(({ id }) => id === messageId);
    if (!editing || editing.deleted || now.editing || now.text.trim()) return;
    patch(state, { editing, replyTo: undefined, text, cursor: text.length });
  }

  function finishEdit(message: MessageRow, text: string) {
    if (text !== message.text)
      props().onEdit?.(message.id, text, () => reopenEdit(message.id, text));
    stopEditing();
  }

  return {
    attach(handle: FieldHandle | null) {
      field = handle;
    },
    type(text: string) {
      setText(text, cursorAfter(state.get().text, text));
      if (text.trim()) props().onTyping?.();
      else props().onStopTyping?.();
    },
    select: ({ start }: TextRange) => patch(state, { cursor: start, forced: undefined }),
    mention,
    /** The first name that fits the mention being typed. */
    complete(): boolean {
      const [first] = suggestionsFor(props().chat, state.get());
      if (first) mention(first);
      return first !== undefined;
    },
    /** The list of names first, then the reply. */
    dismiss(): boolean {
      const now = state.get();
      // Without a caret behind the "@" there are no names, until the user types on.
      if (suggestionsFor(props().chat, now).length > 0) patch(state, { cursor: 0 });
      else if (now.replyTo) patch(state, { replyTo: undefined });
      else return false;
      return true;
    },

    send() {
      const { text, editing, replyTo } = state.get();
      if (!canSend({ text, editing })) return;
      const trimmed = text.trim();
      if (editing) {
        finishEdit(editing, trimmed);
        return;
      }
      position.toBottom();
      props().onSend(trimmed, replyTo?.id);
      clear();
    },
    /** For a text that is too long for a message. */
    async sendAsFile() {
      if (isWritingFile) return;
      const { text, replyTo } = state.get();
      const trimmed = text.trim();
      const name = isJson(trimmed) ? 'message.json' : 'message.txt';
      isWritingFile = true;
      const isSent = await props().onSendText?.(trimmed, name, replyTo?.id);
      isWritingFile = false;
      if (!isSent) return;
      position.toBottom();
      // Whatever was typed while the file was being written has not been sent.
      if (state.get().text === text) clear();
    },

    reply(message: MessageRow, isFromSheet = false) {
      const isLater = isFromSheet || state.get().editing !== undefined;
      leaveEdit(() => {
        patch(state, { replyTo: message });
        focus(isLater ? FOCUS_AFTER_SHEET_MS : 0);
      });
    },
    cancelReply: () => patch(state, { replyTo: undefined }),
    edit(message: MessageRow) {
      const { text } = message;
      leaveEdit(() => {
        patch(state, { replyTo: undefined, editing: message, text, cursor: text.length });
        focus(FOCUS_AFTER_SHEET_MS);
      });
    },
    stopEditing,
    leaveEdit,
    stop: () => clearTimeout(focusTimer),
  };
}
