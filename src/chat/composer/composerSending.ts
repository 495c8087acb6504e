/** The ways in which the composer sends: now, at a chosen time, as a file, or a sticker or poll. */
import { patch } from '#/base/store';
import type { ChatState, ChatStore } from '#/chat/chatState';
import { createLinkPreviewer } from '#/chat/linkPreview/linkPreviewer';
import { whenText } from '#/chat/schedule/sendTime';
import { createTextScheduler } from '#/chat/schedule/textScheduler';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { withPreview } from '#/model/bodies/linkPreview';
import { drafts } from '#/model/chats/drafts';
import { bodyTooLong, codePointCount, MAX_BODY } from '#/model/chats/limits';
import { formatJson } from '#/model/files/formatJson';
import type { MessageRow } from '#/model/records';
import { http } from '#/platform/http';
import { toast } from '#/ui/overlays/toast';

/** The character counter appears above this length. */
const COUNT_FROM = MAX_BODY - 200;

export function canSend({ text, editing }: Pick<ChatState, 'text' | 'editing'>): boolean {
  // Only a caption may be emptied.
  return !bodyTooLong(text) && Boolean(text.trim() || editing?.mediaId);
}

/** The length in characters, once it is near the limit. */
export function shownLength(text: string): number | undefined {
  const length = text.length > COUNT_FROM ? codePointCount(text) : 0;
  return length > COUNT_FROM ? length : undefined;
}

const isJson = (text: string) => /^[[{]/.test(text) && formatJson(text, 'compact').ok;

export function createComposerSending(
  state: ChatStore,
  props: () => ChatScreenProps,
  toBottom: () => void,
  saveEdit: (message: MessageRow, text: string) => void,
) {
  const previewer = createLinkPreviewer(http.fetch);
  const scheduleText = createTextScheduler(props);
  const bodyOf = (text: string) => withPreview(text.trim(), previewer.previewFor(text));
  let isWritingFile = false;

  /** Empties the composer, unless the user has typed something else while `sent` was on its way. */
  function clear(sent: string) {
    const chatId = props().chat.id;
    // The draft is checked by itself: the chat may have been reopened, with a new field.
    if (drafts.get(chatId) === sent) drafts.set(chatId, '');
    if (state.get().text !== sent) return;
    previewer.reset();
    props().onStopTyping();
    patch(state, { text: '', cursor: 0, replyTo: undefined });
  }

  return {
    previewer,
    send() {
      const { text, editing, replyTo } = state.get();
      if (!canSend({ text, editing })) return;
      if (editing) return saveEdit(editing, text.trim());
      if (!props().onSend(bodyOf(text), replyTo?.id)) return;
      toBottom();
      clear(text);
    },
    /** Rejects when the message was not scheduled; the text then stays in the field. */
    async schedule(when: Date) {
      const { text, replyTo } = state.get();
      await scheduleText(bodyOf(text), when, replyTo?.id);
      clear(text);
      toast(t('shared.schedule.done', { time: whenText(when) }));
    },
    /** For a text that is too long for a message. */
    async sendAsFile() {
      if (isWritingFile) return;
      const { text, replyTo } = state.get();
      const trimmed = text.trim();
      const name = isJson(trimmed) ? 'message.json' : 'message.txt';
      isWritingFile = true;
      const isSent = await props().onSendText(trimmed, name, replyTo?.id);
      isWritingFile = false;
      if (!isSent) return;
      toBottom();
      clear(text);
    },
    /** Sends the body of a sticker or a poll. False when refused. The text in the field stays. */
    share(body: string): boolean {
      if (!props().onSend(body, state.get().replyTo?.id)) return false;
      toBottom();
      patch(state, { replyTo: undefined });
      return true;
    },
  };
}
