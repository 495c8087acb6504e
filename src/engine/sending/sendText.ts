/**
 * Sending a text message: its row is shown at once, and the message stays in the outbox until the
 * server has accepted it.
 */
import { type MessageId, newMessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import type { OutboxItem, SendOwner } from '#/engine/queues.types';
import type { Engine, TextSending } from '#/engine/types';
import { t } from '#/i18n/t';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { choicesOf } from './choicesOf';
import { outboxMessage } from './outboxMessage';
import { lastSeqOf, setSendStatus, showOwn } from './ownRows';
import { createTextRuns } from './textRuns';

const RESEND_AFTER_MS = 2000;

export function createTextSending(engine: Engine): TextSending {
  const runs = createTextRuns(engine);

  const entryOf = (id: MessageId) =>
    engine.queues.outbox.entries().find((entry) => entry.id === id);

  function show(id: MessageId) {
    const entry = entryOf(id);
    if (entry) showOwn(engine, entry.chatId, { ...outboxMessage(entry), isNew: true });
  }

  /** A held entry may go out now, in its turn. */
  function release({ id, chatId }: Pick<OutboxItem, 'id' | 'chatId'>, owner: SendOwner) {
    if (entryOf(id)?.state === 'held') engine.queues.outbox.mark(id, { state: undefined });
    return runs.start(chatId, owner);
  }

  async function sendNew(item: OutboxItem, owner: SendOwner) {
    const saving = engine.queues.outbox.add(item, { state: 'held' });
    // Save before the first attempt, so that the text survives if the app is killed during it.
    await saving.catch(() => {
      // The message is sent anyway, and saved later if that fails.
    });
    if (!item.rejected) await release(item, owner);
  }

  return {
    async send(chatId, text, replyTo, { id = newMessageId(), ...choices } = {}) {
      const owner = engine.sendOwner();
      if (!owner.valid()) return;
      const rejected = bodyTooLong(text) || undefined;
      if (rejected) engine.notice(t('shared.message.tooLong', { max: MAX_BODY }));
      const afterSeq = lastSeqOf(engine, chatId);
      const createdAt = new Date().toISOString();
      const item = { id, chatId, text, replyTo, ...choices, afterSeq, createdAt, rejected };
      const sending = sendNew(item, owner);
      show(id);
      await sending;
    },
    sendKept(item, owner) {
      void sendNew(item, owner);
      show(item.id);
    },
    retry(chatId, message) {
      const { id, text, fileName, afterSeq } = message;
      const known = entryOf(id);
      if (!known && (fileName || !text)) return;
      setSendStatus(engine, chatId, [id], 'sending');
      if (known) {
        if (known.state === 'left') engine.queues.outbox.mark(id, { state: undefined });
        void runs.start(chatId);
        return;
      }
      // Only its row is left, which lacks the link preview.
      const createdAt = new Date().toISOString();
      const item = { id, chatId, text, ...choicesOf(message), afterSeq, createdAt };
      void sendNew(item, engine.sendOwner());
    },
    sendWaiting: runs.startDue,
    isDue: runs.isDue,
    retryLeft: runs.retryLeft,
    retryLeftSoon(runStop) {
      sleep(RESEND_AFTER_MS, runStop).then(
        () => runs.retryLeft(false),
        () => {
          // The sleep only rejects when the run has stopped.
        },
      );
    },
  };
}
