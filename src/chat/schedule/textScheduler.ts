/**
 * Hands a text to the engine for sending later. A repeated attempt with the same content reuses its
 * message id, so an answer that was lost can't lead to two scheduled messages.
 */
import { type MessageId, newMessageId } from '#/base/ids';
import type { ChatScreenProps } from '#/chat/types';
import { splitPreview } from '#/model/bodies/linkPreview';
import { chatMentionables, mentionedIds } from '#/model/text/mentions';

export function createTextScheduler(props: () => ChatScreenProps) {
  let attempt: { content: string; id: MessageId } | undefined;
  return async (body: string, when: Date, replyTo?: MessageId): Promise<void> => {
    const { chat, scheduleApi } = props();
    if (!body) throw new Error('There is nothing to schedule.');
    const content = [replyTo, when.getTime(), body].join('\n');
    if (attempt?.content !== content) attempt = { content, id: newMessageId() };
    const mentions =
      chat.type === 'group'
        ? mentionedIds(splitPreview(body).text, chatMentionables(chat))
        : undefined;
    await scheduleApi.schedule(chat.id, attempt.id, body, when, replyTo, mentions);
    attempt = undefined;
  };
}
