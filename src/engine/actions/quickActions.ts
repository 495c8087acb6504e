/** The short operations of `LiveChats` that need no more than the shared state. */

import { activeApi } from '#/engine/accountWork';
import type { ChatOperations } from '#/engine/liveChats.types';
import { readTarget } from '#/engine/reads/readQueue';
import { choicesOf } from '#/engine/sending/choicesOf';
import { isDeviceKept } from '#/engine/sync/keptView';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { rememberFound } from '#/model/people/people';

type QuickActions = Pick<ChatOperations, 'markRead' | 'retry' | 'restoreContext' | 'lookup'>;

export function createQuickActions(engine: Engine): QuickActions {
  const retry: ChatOperations['retry'] = (chatId, message) => {
    const { texts, files } = engine.parts;
    const { id, text } = message;
    // An unopened message is sent as a new one, with its reply and choices carried over. Only text
    // can be sent this way; a file or an empty text just gives a notice.
    if (message.unopened) {
      if (!text || message.mediaId) engine.notice(t('shared.e2ee.unopenedFile'));
      else {
        const { replyTo, ...choices } = choicesOf(message);
        void texts.send(chatId, text, replyTo, choices);
      }
    } else if (message.rejected) {
      const tooLong = bodyTooLong(text);
      engine.notice(
        tooLong ? t('shared.message.tooLong', { max: MAX_BODY }) : t('shared.message.rejected'),
      );
    } else if (!files.retry(id)) {
      // Reached only if `files.retry` did not take the id, so one message is never retried on both
      // paths.
      texts.retry(chatId, message);
    }
  };

  return {
    retry,
    markRead(chatId) {
      const { knownChats, restoredChats, newlyMarked } = engine.state;
      const seq = readTarget(knownChats.get(chatId), restoredChats.get(chatId)?.lastSeq ?? 0);
      if (!seq) return;
      const { reads } = engine.queues;
      // With 40 pending, a target of 45 marks the chat as new. A repeated target of 40 removes
      // that mark, unless the chat is the open one. The pending value is read before `reads.mark`
      // gets the new position.
      if (seq > (reads.pending().get(chatId) ?? 0)) newlyMarked.add(chatId);
      else if (chatId !== engine.input.activeId) newlyMarked.delete(chatId);
      reads.mark(chatId, seq);
      engine.kickPass(chatId);
    },
    restoreContext() {
      // For chats kept on the device, `syncedSeq` is replaced by what is stored here. The copy
      // leaves the record in `knownChats` untouched.
      const chats = [...engine.state.knownChats.values()].map((chat) =>
        isDeviceKept(chat) ? { ...chat, syncedSeq: engine.storedSeq(chat.id) } : chat,
      );
      return { chats, serverNow: engine.input.api.serverNow() };
    },
    async lookup(query) {
      const found = await activeApi(engine).lookup(query);
      return rememberFound(found, engine.input.meId ?? '');
    },
  };
}
