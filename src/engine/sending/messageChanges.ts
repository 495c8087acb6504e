/**
 * Edits and deletions for everyone. Both show at once; what the server refuses is read again from
 * it by the next pass.
 */
import { ApiError } from '#/base/errors';
import { createKeyedSerial } from '#/base/serial';
import { deletedCopy } from '#/engine/device/storedChanges';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';

/**
 * The preview stays for now: removeOne drops it only after the server has agreed.
 */
function deletedRow({ reactions: _, ...row }: MessageRow): MessageRow {
  return { ...row, text: '', deleted: true };
}

/**
 * Without an error, as for an encrypted chat, this gives the general text.
 */
const editFailedText = (error?: unknown) =>
  t(
    error instanceof ApiError && error.status === 404
      ? 'shared.message.notOnServer'
      : 'shared.message.editFailed',
  );

export function createMessageChanges(engine: Engine): Pick<ChatOperations, 'edit' | 'remove'> {
  /** Two quick edits of a message must not overtake each other on their way. */
  const inTurn = createKeyedSerial();

  // The revision must be forgotten before the pass is kicked, or that pass could take the chat as
  // already loaded.
  function readAgain(chatId: string) {
    engine.countEdit();
    engine.state.loadedRev.delete(chatId);
    engine.kickPass();
  }

  // The owner is asked again after each wait, and once it is no longer valid, neither a result nor
  // an error changes anything. Unknown and encrypted chats are turned away before the new text
  // shows.
  async function edit(chatId: string, id: string, text: string) {
    const owner = engine.sendOwner();
    if (!owner.valid()) return;
    const chat = engine.state.knownChats.get(chatId);
    if (!chat || chat.e2ee) {
      engine.notice(chat ? editFailedText() : t('shared.chat.stillSyncing'));
      return;
    }
    const { api } = engine.input;
    engine.changeMessage(chatId, id, (row) => ({ ...row, text, edited: true }));
    try {
      // The key is the message, so edits of different messages don't wait for each other. The
      // owner is checked when the turn comes, as an earlier edit may have taken long.
      await inTurn(id, () => {
        owner.check();
        return api.edit(chatId, id, text);
      });
      if (!owner.valid()) return;
      const edited = { body: text, edited: true };
      // Loaded history pages are separate from the rows and need the new text too.
      changeLoaded(engine.state.historyPages, chatId, id, (old) => ({ ...old, ...edited }));
      engine.countEdit();
      engine.kickPass();
    } catch (error) {
      if (!owner.valid()) return;
      engine.notice(editFailedText(error));
      readAgain(chatId);
    }
  }

  async function removeOne(
    chatId: string,
    id: string,
    seq: number | undefined,
    onError?: (error: unknown) => void,
  ) {
    const owner = engine.sendOwner();
    if (!owner.valid()) return;
    const { api } = engine.input;
    // A copy that waits to be sent must not bring the message back.
    engine.parts.texts.giveUp(id);
    engine.queues.outbox?.remove(id).catch(() => {});
    engine.changeMessage(chatId, id, deletedRow);
    try {
      await api.deleteMessage(chatId, id, seq);
    } catch (error) {
      if (!owner.valid()) return;
      if (onError) onError(error);
      else if (error instanceof ApiError && error.code === 'device_storage') {
        engine.notice(t('mob.chat.deleteDeviceStorage'));
      }
      readAgain(chatId);
      return;
    }
    if (!owner.valid()) return;
    changeLoaded(engine.state.historyPages, chatId, id, deletedCopy);
    // Without a seq, the stored copy isn't touched here. A failure is ignored, because the server
    // has already deleted the message.
    if (seq) await engine.parts.reactions.deleteStored(chatId, id, seq).catch(() => {});
    if (!owner.valid()) return;
    // The row lets go of the preview before it is released, so that it doesn't show one that is
    // gone.
    engine.changeMessage(chatId, id, ({ preview: _, ...row }) => row);
    engine.parts.files.releasePreview(id);
    void api.sweepMediaCache();
    engine.kickPass();
  }

  return {
    edit: (chatId, id, text) => void edit(chatId, id, text),
    remove(chatId, ids, onError, seqOf) {
      // The deletions run side by side and fail one by one: if three are refused, onError is
      // called three times.
      for (const id of ids) void removeOne(chatId, id, seqOf?.(id), onError);
    },
  };
}
