/**
 * Deletes messages for everyone. The placeholder is shown at once, and taken back at once if the
 * request fails: without a connection, no pass would show that the others still have the message.
 */
import { ApiError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { deletedCopy } from '#/engine/device/storedChanges';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { ChatOperations } from '#/engine/liveChats.types';
import { storedAt } from '#/engine/reactions/storedReactions';
import { inMessage } from '#/engine/sync/unansweredChanges';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';
import { withRows } from '#/store/withRows';

function deletedRow({ reactions: _, ...row }: MessageRow): MessageRow {
  return { ...row, text: '', deleted: true };
}

/** The undo leaves the row alone if something else has changed it since. */
function showDeleted(engine: Engine, chatId: ChatId, id: MessageId) {
  let before: MessageRow | undefined;
  let placeholder: MessageRow | undefined;
  engine.changeMessage(chatId, id, (row) => {
    before = row;
    placeholder = deletedRow(row);
    return row;
  });
  const change = inMessage(id, (row) => placeholder ?? row);
  const shown = engine.showChange(id, chatId, change);
  return {
    answered: shown.answered,
    undo() {
      shown.drop();
      // An unsent message has left the outbox, so it stays deleted.
      engine.changeMessage(chatId, id, (row) =>
        row === placeholder && before?.seq ? before : row,
      );
    },
  };
}

/** Replaces the stored copy by a placeholder. */
async function deleteStored(engine: Engine, chatId: ChatId, id: MessageId, seq: number) {
  const store = engine.input.local;
  if (!store) return;
  const placeholder = await withRows(chatId, async () => {
    const message = await storedAt(store, chatId, id, seq);
    const copy = message && deletedCopy(message);
    if (copy) await store.put(chatId, [copy]);
    return copy;
  });
  if (placeholder && engine.input.local === store) engine.showStored(chatId, placeholder);
}

function stopSending({ queues }: Engine, id: MessageId) {
  queues.outbox.remove(id).catch(() => {
    // If the leftover entry is posted after a restart, the server answers with the placeholder.
  });
}

async function deleteMessage(
  engine: Engine,
  chatId: ChatId,
  id: MessageId,
  seq: number | undefined,
  onError?: (error: unknown) => void,
) {
  const owner = engine.sendOwner();
  if (!owner.valid()) return;
  const { api } = engine.input;
  // A copy that waits to be resent must not bring the message back. But if the server has the message
  // already, the copy may be the only one with the text, and is needed if the deletion fails.
  if (!seq) stopSending(engine, id);
  const shown = showDeleted(engine, chatId, id);
  try {
    await api.deleteMessage(chatId, id, seq);
  } catch (error) {
    if (!owner.valid()) return;
    shown.undo();
    if (onError) onError(error);
    else if (error instanceof ApiError && error.code === 'device_storage') {
      engine.notice(t('mob.chat.deleteDeviceStorage'));
    }
    engine.reloadChat(chatId);
    return;
  }
  if (!owner.valid()) return;
  stopSending(engine, id);
  changeLoaded(engine.state.historyPages, chatId, id, deletedCopy);
  // The server has deleted it either way, and reports that to this device as well.
  if (seq) await deleteStored(engine, chatId, id, seq).catch(() => engine.reloadChat(chatId));
  shown.answered();
  if (!owner.valid()) return;
  engine.changeMessage(chatId, id, (row) => {
    const { preview, ...rest } = row;
    return preview === undefined ? row : rest;
  });
  engine.parts.files.discard(id);
  void api.sweepMediaCache();
  engine.kickPass(chatId);
}

export const createDeleteMessages =
  (engine: Engine): ChatOperations['remove'] =>
  (chatId, ids, onError, seqOf) => {
    for (const id of ids) void deleteMessage(engine, chatId, id, seqOf?.(id), onError);
  };
