/**
 * Sending a text message: its row is shown at once, and the message stays in the outbox until the
 * server has accepted it. The text queue keeps each chat's messages in order.
 */
import { type MessageId, newMessageId } from '#/base/ids';
import type { Engine, TextSending, UnsentMessage } from '#/engine/types';
import { t } from '#/i18n/t';
import { splitPreview } from '#/model/bodies/linkPreview';
import { shareFields } from '#/model/bodies/shareBody';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { hhmm, todayLabel } from '#/model/messages/dayLabels';
import type { MessageRow } from '#/model/records';
import { lastSeqOf, showOwn } from './ownRows';
import { listUnsent, resendUnsent } from './resendUnsent';
import { createTextQueue } from './textQueue';

function textRow(id: MessageId, message: UnsentMessage, tooLong: boolean): MessageRow {
  const { text, preview } = splitPreview(message.text);
  return {
    id,
    from: 'me',
    ...shareFields(message.text),
    text,
    ...(preview && { linkPreview: preview }),
    day: todayLabel(),
    time: hhmm(new Date()),
    status: tooLong ? 'failed' : 'sending',
    ...(tooLong && { rejected: true }),
    ...(message.replyTo && { replyTo: message.replyTo }),
    ...(message.forwarded && { forwarded: true }),
    isNew: true,
  };
}

export function createTextSending(engine: Engine): TextSending {
  const queue = createTextQueue(engine);

  const send: TextSending['send'] = async (chatId, text, replyTo, options = {}, scheduledOwner) => {
    const owner = scheduledOwner ?? engine.sendOwner();
    if (!owner.valid()) return;
    const { id = newMessageId(), forwarded } = options;
    const message = { chatId, text, ...(replyTo && { replyTo }), ...(forwarded && { forwarded }) };
    const tooLong = bodyTooLong(text);
    if (tooLong) engine.notice(t('shared.message.tooLong', { max: MAX_BODY }));
    const afterSeq = lastSeqOf(engine, chatId);
    showOwn(engine, chatId, textRow(id, message, tooLong));
    const createdAt = new Date().toISOString();
    const entry = { id, ...message, afterSeq, createdAt, rejected: tooLong || undefined };
    // Save before the first attempt, so that the text survives if the app is killed during it.
    if (!scheduledOwner) {
      await engine.queues.outbox?.add(entry).catch(() => {
        // The message is sent anyway, and saved later if that fails.
      });
    }
    if (!engine.state.isOutboxListed) {
      await listUnsent(engine).catch(() => {
        // The text goes out anyway. What can't be read now follows later.
      });
    }
    if (!tooLong) await queue.startDelivery(id, message, owner);
  };

  return {
    send,
    startDelivery: queue.startDelivery,
    resendUnsent: () => resendUnsent(engine, queue),
    resetResendCounts: queue.resetResendCounts,
    cancel: queue.cancel,
    reset: queue.reset,
  };
}
