/** The second line of a chat's row, and the row's label for screen readers. */

import { exitLast } from '#/engine/device/removedChats';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { draftLine } from '#/model/chats/drafts';
import { previewOf } from '#/model/messages/previewOf';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, MessageRow, MessageStatus } from '#/model/records';
import { spaceRowLine } from '#/spaces/core/spaceTexts';
import { typingLine } from '#/ui/chatStatus';
import { hasUnread } from './chatLists';

export interface RowLine {
  kind: 'message' | 'typing' | 'draft';
  text: string;
  /** The prefix that names the sender. */
  author: string;
  /** Of the user's own last message. */
  status?: MessageStatus;
}

/**
 * The first state that applies wins: space, removed, typing, draft, last message. Only the final
 * return fills in an author or a status, so a draft never carries the delivery mark of the message
 * behind it.
 */
export function rowLine(chat: ChatRow, draft: string): RowLine {
  const last = chat.messages.at(-1);
  const line = (kind: RowLine['kind'], text: string) => ({ kind, text: oneLine(text), author: '' });
  if (chat.type === 'space') return line('message', spaceRowLine(chat));
  // With `exitId` 'm1' and m1 as last message, the row shows that notice. With 'm0' the preview is
  // empty and the general text steps in.
  if (chat.removed) return line('message', previewOf(exitLast(chat)) || t('mob.removed.preview'));
  if (chat.typing) return line('typing', typingLine(chat.typing));
  // A draft of nothing but white space falls through to the last message.
  if (draft.trim()) return line('draft', t('mob.row.draft', { text: draftLine(draft) }));
  return {
    ...line('message', previewOf(last)),
    author: last ? authorPrefix(last, chat) : '',
    status: last && isOwn(last) ? last.status : undefined,
  };
}

/**
 * A system notice from 'me' is not the user's own message, so it gets neither the prefix nor a
 * delivery mark.
 */
const isOwn = ({ from, kind }: MessageRow) => from === 'me' && kind !== 'system';

/** Android would show only the first line, without an ellipsis. */
export const oneLine = (text: string) => text.replace(/\s+/g, ' ');

function authorPrefix(last: MessageRow, { type }: ChatRow): string {
  if (isOwn(last)) return t('web.chat.youPrefix');
  // This is false in a direct chat or for a notice, and undefined for an unknown sender. Either
  // way the prefix stays empty.
  const name = type === 'group' && last.kind !== 'system' && PEOPLE.get(last.from)?.name;
  return name ? t('web.chat.senderPrefix', { name }) : '';
}

/**
 * A status without an entry, such as 'read', adds nothing to the label.
 */
const SPOKEN: Partial<Record<MessageStatus, TextKey>> = {
  failed: 'web.chat.status.failed',
  sending: 'web.chat.status.sending',
};

export function spokenRow(chat: ChatRow, { text, author, status }: RowLine): string {
  const spokenStatus = status && SPOKEN[status];
  // Parts that are false, undefined or empty are filtered out, so a chat without a preview leaves
  // no double comma.
  return [
    chat.name,
    author + text,
    spokenStatus && t(spokenStatus),
    chat.listTime,
    hasUnread(chat) && t('mob.row.unread', { count: chat.unread }),
    chat.muted && t('mob.row.muted'),
  ]
    .filter(Boolean)
    .join(', ');
}
