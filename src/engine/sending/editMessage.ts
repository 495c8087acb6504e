/**
 * Edits a message for everyone. The new text is shown at once, and taken back at once if the
 * request fails.
 */
import { ApiError } from '#/base/errors';
import { createKeyedSerial } from '#/base/serial';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { SendOwner } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { MessageRow } from '#/model/records';

interface Edit {
  chatId: string;
  id: string;
  text: string;
  onFailed?(): void;
}

/** The edits of one message that the server has not answered yet. */
interface PendingEdits {
  newest: Edit;
  /** What the server is known to have; undefined when no row shows the message. */
  confirmed?: Pick<MessageRow, 'text' | 'edited'>;
}

const editFailedText = (error?: unknown) =>
  t(
    error instanceof ApiError && error.status === 404
      ? 'shared.message.notOnServer'
      : 'shared.message.editFailed',
  );

function showEdit(engine: Engine, { chatId, id, text }: Edit, pending: PendingEdits) {
  engine.changeMessage(chatId, id, (row) => {
    pending.confirmed ??= { text: row.text, edited: row.edited };
    return { ...row, text, edited: true };
  });
}

function confirmEdit(engine: Engine, { chatId, id, text }: Edit, pending: PendingEdits) {
  pending.confirmed = { text, edited: true };
  const edited = { body: text, edited: true };
  changeLoaded(engine.state.historyPages, chatId, id, (old) => ({ ...old, ...edited }));
  engine.countEdit();
  engine.kickPass();
}

/** Leaves the row alone if something else, such as a deletion or a reload, has changed it since. */
function revertEdit(engine: Engine, { chatId, id, text }: Edit, { confirmed }: PendingEdits) {
  engine.changeMessage(chatId, id, (row) =>
    confirmed && !row.deleted && row.text === text ? { ...row, ...confirmed } : row,
  );
}

export function createEditMessage(engine: Engine): ChatOperations['edit'] {
  /** One request at a time for each message, so that the last edit wins. */
  const inTurn = createKeyedSerial();
  const pendingById = new Map<string, PendingEdits>();

  async function send(edit: Edit, owner: SendOwner) {
    const { chatId, id, text } = edit;
    const { api } = engine.input;
    const pending = pendingById.get(id) ?? { newest: edit };
    pending.newest = edit;
    pendingById.set(id, pending);
    showEdit(engine, edit, pending);
    try {
      await inTurn(id, () => {
        owner.check();
        return api.edit(chatId, id, text);
      });
      if (owner.valid()) confirmEdit(engine, edit, pending);
    } catch (error) {
      if (!owner.valid()) return;
      engine.notice(editFailedText(error));
      engine.reloadChat(chatId);
      if (pending.newest !== edit) return;
      revertEdit(engine, edit, pending);
      edit.onFailed?.();
    } finally {
      if (pending.newest === edit) pendingById.delete(id);
    }
  }

  return (chatId, id, text, onFailed) => {
    const owner = engine.sendOwner();
    if (!owner.valid()) return;
    const chat = engine.state.knownChats.get(chatId);
    if (chat && !chat.e2ee) {
      void send({ chatId, id, text, onFailed }, owner);
      return;
    }
    engine.notice(chat ? editFailedText() : t('shared.chat.stillSyncing'));
    // The caller is still closing its editor, and must not be asked to reopen it before that.
    if (onFailed) queueMicrotask(onFailed);
  };
}
