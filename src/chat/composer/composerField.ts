/** The composer's text field: typing with its draft, the selection, mentions and formatting. */
import { patch } from '#/base/store';
import type { ChatState, ChatStore, TextRange } from '#/chat/chatState';
import type { ChatScreenProps } from '#/chat/types';
import { drafts } from '#/model/chats/drafts';
import type { ChatRow } from '#/model/records';
import { formatText, type TextFormat } from '#/model/text/formatText';
import { insertMention, mentionAt, mentionSuggestions } from '#/model/text/mentionInput';
import { chatMentionables, type Mentionable } from '#/model/text/mentions';

interface FieldHandle {
  focus(): void;
}

/** The members whose names match the mention that is being typed. */
export function suggestionsFor(
  chat: ChatRow,
  { text, cursor }: Pick<ChatState, 'text' | 'cursor'>,
): Mentionable[] {
  const typed = chat.live && chat.type === 'group' ? mentionAt(text, cursor) : undefined;
  return typed ? mentionSuggestions(chatMentionables(chat), typed.query) : [];
}

/** Works out the cursor from the two texts, because the field reports its selection too late. */
function cursorAfter(before: string, after: string): number {
  let same = 0;
  while (same < before.length && same < after.length && before[same] === after[same]) same += 1;
  return Math.max(0, same + after.length - before.length);
}

export function createComposerField(state: ChatStore, props: () => ChatScreenProps) {
  let field: FieldHandle | null = null;
  let focusTimer: ReturnType<typeof setTimeout>;

  function focus(delayMs = 0) {
    clearTimeout(focusTimer);
    if (delayMs) focusTimer = setTimeout(() => field?.focus(), delayMs);
    else field?.focus();
  }

  /** While a sent message is being edited, the draft is left alone. */
  function setText(text: string, cursor: number, forced?: TextRange) {
    patch(state, { text, cursor, forced, selection: forced });
    if (!state.get().editing) drafts.put(props().chat.id, text);
  }

  function mention({ name }: Mentionable) {
    const { text, cursor } = state.get();
    const typed = mentionAt(text, cursor);
    if (!typed) return;
    const next = insertMention(text, typed.start, cursor, name);
    setText(next.text, next.cursor, { start: next.cursor, end: next.cursor });
    // A keyboard user had the focus in the mention list, which now disappears.
    focus();
  }

  return {
    attach(handle: FieldHandle | null) {
      field = handle;
    },
    focus,
    type(text: string) {
      setText(text, cursorAfter(state.get().text, text));
      if (text.trim()) props().onTyping();
      else props().onStopTyping();
    },
    select: (selection: TextRange) =>
      patch(state, { cursor: selection.start, selection, forced: undefined }),
    deselect: () => patch(state, { selection: undefined }),
    format(format: TextFormat) {
      const { text, selection } = state.get();
      if (!selection) return;
      const { text: next, start, end } = formatText(text, selection.start, selection.end, format);
      setText(next, end, { start, end });
      // A keyboard user had the focus in the format bar.
      focus();
    },
    mention,
    /** Shows text that was added to the draft from outside. During an edit it waits in the draft. */
    followDraft() {
      const draft = drafts.get(props().chat.id);
      const { text, editing } = state.get();
      if (draft && draft !== text && !editing) setText(draft, draft.length);
    },
    /** Inserts the first suggested name. False when there is none. */
    complete(): boolean {
      const [first] = suggestionsFor(props().chat, state.get());
      if (first) mention(first);
      return first !== undefined;
    },
    stop: () => clearTimeout(focusTimer),
  };
}
