/**
 * Edits a message for everyone. The new text is shown at once, and taken back at once if the
 * request fails.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { createKeyedSerial } from '#/base/serial';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { SendOwner } from '#/engine/queues.types';
import { sendTarget } from '#/engine/sendTarget';
import { inMessage } from '#/engine/sync/unansweredChanges';
import type { Engine } from '#/engine/types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { splitPreview } from '#/model/bodies/linkPreview';
import { refusalOf } from '#/model/chats/refusals';
import type { MessageRow } from '#/model/records';

interface Edit {
  chatId: ChatId;
  id: MessageId;
  /** The text, with its link preview. */
  body: string;
  onFailed?(): void;
}

/** The edits of one message that the server has not answered yet. */
interface PendingEdits {
  newest: Edit;
  /** What the server is known to have; undefined when no row shows the message. */
  confirmed?: Pick<MessageRow, 'text' | 'linkPreview' | 'edited'>;
}

/** By the status of the server's answer. */
const FAILED_KEYS = new Map<number, TextKey>([
  [404, 'shared.message.notOnServer'],
  [409, 'shared.message.editEncrypted'],
]);

const editFailedText = (error: unknown) =>
  t(FAILED_KEYS.get(refusalOf(error).status ?? 0) ?? 'shared.message.editFailed');

function shownEdit({ body }: Edit) {
  const { text, preview: linkPreview } = splitPreview(body);
  return { text, linkPreview, edited: true as const };
}

function showEdit(engine: Engine, edit: Edit, pending: PendingEdits) {
  const { chatId, id } = edit;
  engine.changeMessage(chatId, id, (row) => {
    const { text, linkPreview, edited } = row;
    pending.confirmed ??= { text, linkPreview, edited };
    return row;
  });
  const change = (row: MessageRow) => ({ ...row, ...shownEdit(edit) });
  return engine.showChange(id, chatId, inMessage(id, change));
}

function confirmEdit(engine: Engine, edit: Edit, pending: PendingEdits) {
  const { chatId, id, body } = edit;
  pending.confirmed = shownEdit(edit);
  changeLoaded(engine.state.historyPages, chatId, id, (old) => ({ ...old, body, edited: true }));
  engine.kickPass(chatId);
}

/** Leaves the row alone if something else, such as a deletion or a reload, has changed it since. */
function revertEdit(engine: Engine, edit: Edit, { confirmed }: PendingEdits) {
  const { text } = shownEdit(edit);
  engine.changeMessage(edit.chatId, edit.id, (row) =>
    confirmed && !row.deleted && row.text === text ? { ...row, ...confirmed } : row,
  );
}

export function createEditMessage(engine: Engine): ChatOperations['edit'] {
  /** One request at a time for each message, so that the last edit wins. */
  const inTurn = createKeyedSerial();
  const pendingById = new Map<MessageId, PendingEdits>();

  async function send(edit: Edit, owner: SendOwner) {
    const { chatId, id, body } = edit;
    const { api } = engine.input;
    const pending = pendingById.get(id) ?? { newest: edit };
    pending.newest = edit;
    pendingById.set(id, pending);
    const shown = showEdit(engine, edit, pending);
    try {
      await inTurn(id, () => {
        owner.check();
        return api.edit(chatId, id, body);
      });
      shown.answered();
      if (owner.valid()) confirmEdit(engine, edit, pending);
    } catch (error) {
      shown.drop();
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

  return (chatId, id, body, onFailed) => {
    const owner = engine.sendOwner();
    if (!owner.valid()) return;
    const chat = sendTarget(engine, chatId);
    if (chat && !chat.e2ee) {
      void send({ chatId, id, body, onFailed }, owner);
      return;
    }
    engine.notice(t(chat ? 'shared.message.editEncrypted' : 'shared.chat.stillSyncing'));
    // The caller is still closing its editor, and must not be asked to reopen it before that.
    if (onFailed) queueMicrotask(onFailed);
  };
}
