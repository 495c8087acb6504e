/**
 * Deletes messages for everyone. The placeholder is shown at once; if the server refuses, the next
 * pass reloads the message.
 */
import { ApiError } from '#/base/errors';
import { deletedCopy, storePlaceholders } from '#/engine/device/placeholders';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { ChatOperations } from '#/engine/liveChats.types';
import { storedAt } from '#/engine/reactions/storedReactions';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';
import { withRows } from '#/store/withRows';

function deletedRow({ reactions: _, ...row }: MessageRow): MessageRow {
  return { ...row, text: '', deleted: true };
}

/** Replaces the stored copy by a placeholder. */
async function deleteStored(engine: Engine, chatId: string, id: string, seq: number) {
  const store = engine.input.local;
  if (!store) return;
  const placeholder = await withRows(chatId, async () => {
    const message = await storedAt(store, chatId, id, seq);
    const copy = message && deletedCopy(message);
    if (copy) await storePlaceholders(store, chatId, [copy]);
    return copy;
  });
  if (placeholder && engine.input.local === store) engine.showStored(chatId, placeholder);
}

async function deleteMessage(
  engine: Engine,
  chatId: string,
  id: string,
  seq: number | undefined,
  onError?: (error: unknown) => void,
) {
  const owner = engine.sendOwner();
  if (!owner.valid()) return;
  const { api } = engine.input;
  // A copy that waits to be resent must not bring the message back.
  engine.parts.texts.cancel(id);
  engine.queues.outbox?.remove(id).catch(() => {
    // If the leftover entry is posted after a restart, the server answers with the placeholder.
  });
  engine.changeMessage(chatId, id, deletedRow);
  try {
    await api.deleteMessage(chatId, id, seq);
  } catch (error) {
    if (!owner.valid()) return;
    if (onError) onError(error);
    else if (error instanceof ApiError && error.code === 'device_storage') {
      engine.notice(t('mob.chat.deleteDeviceStorage'));
    }
    engine.reloadChat(chatId);
    return;
  }
  if (!owner.valid()) return;
  changeLoaded(engine.state.historyPages, chatId, id, deletedCopy);
  // The server has deleted it either way. Reloading the chat stores a placeholder left pending.
  if (seq) await deleteStored(engine, chatId, id, seq).catch(() => engine.reloadChat(chatId));
  if (!owner.valid()) return;
  engine.changeMessage(chatId, id, ({ preview: _, ...row }) => row);
  engine.parts.files.releasePreview(id);
  void api.sweepMediaCache();
  engine.kickPass();
}

export const createDeleteMessages =
  (engine: Engine): ChatOperations['remove'] =>
  (chatId, ids, onError, seqOf) => {
    for (const id of ids) void deleteMessage(engine, chatId, id, seqOf?.(id), onError);
  };
