/**
 * The engine's part of the open conversation. A command that the chat doesn't allow any more is
 * refused by the engine or the server, and the user is told.
 */

import type { Account } from '#/app/account/account';
import { loadUntil } from '#/app/account/reveal';
import { ApiError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { readOnlyReason } from '#/chat/abilities';
import { alertRefused } from '#/chat/refusingCommands';
import type { ChatCommands, ChatScreenProps } from '#/chat/types';
import { dismissE2eeNotice, e2eeNoticeShown } from '#/crypto/notices';
import type { E2eeNotices } from '#/crypto/types';
import { t } from '#/i18n/t';
import { keepPreview } from '#/model/bodies/linkPreview';
import { Alert } from '#/ui/overlays/dialogs';
import { createChatRemoval } from './chatRemoval';
import { alertFailed } from './failures';

const PAGE = 100;

/**
 * Only the code `device_storage` gets a text of its own. Any other error, including one that is no
 * `ApiError`, gets the general text.
 */
function alertNotDeleted(error: unknown) {
  const isKeptElsewhere = error instanceof ApiError && error.code === 'device_storage';
  const body = isKeptElsewhere ? 'mob.chat.deleteDeviceStorage' : 'mob.chat.deleteFailed';
  Alert.alert(t('mob.chat.deleteFailedTitle'), t(body));
}

/**
 * Status 403 is told as a matter of admin rights; every other failure gets the general text.
 */
function alertNotPinned(error: unknown) {
  const isForbidden = error instanceof ApiError && error.status === 403;
  const body = isForbidden ? 'mob.chat.pinAdminOnly' : 'mob.chat.pinFailed';
  Alert.alert(t('mob.chat.pinFailedTitle'), t(body));
}

/** One for each open chat. Its commands read the chat's latest row. */
export function createConversation(account: Account, chatId: ChatId) {
  const { chats, engine, notices, events } = account;
  const live = engine.snapshot();
  // Looked up again on every call, so a command sees the row as it is when pressed, not as it was
  // when the screen was drawn. Undefined once the chat has left the list.
  const row = () => chats.get().find(({ id }) => id === chatId);
  const message = (id: MessageId) => row()?.messages.find((one) => one.id === id);
  const removal = createChatRemoval(account);

  // Handles its own failure, which is why callers can drop the promise with `void`. The event
  // follows only a removal that succeeded.
  async function removeHere(id: MessageId) {
    try {
      await live.removeLocal(chatId, id);
      events.messageRemoved.notify(chatId, id);
    } catch (error) {
      alertFailed(error, t('mob.rowMenu.failedBody'));
    }
  }

  const commands = {
    onSend(text, replyTo) {
      const chat = row();
      // A chat that is gone from the list counts as a refusal too, with its own reason.
      const reason = chat ? readOnlyReason(chat) : 'mob.app.chatGone';
      if (reason) alertRefused(t(reason));
      else void live.send(chatId, text, replyTo);
      // True means only that the text was handed to the engine. The sending isn't awaited, so a
      // later failure doesn't show here.
      return !reason;
    },
    onTyping: () => live.typing(chatId),
    onStopTyping: () => live.stopTyping(chatId),
    onReact(id, emoji) {
      // Tells the engine whether this press takes a reaction back: `{ '👍': ['me'] }` gives true
      // for that emoji, while `['ani']`, another emoji or a missing message gives false.
      const isMine = message(id)?.reactions?.[emoji]?.includes('me') ?? false;
      live.react(chatId, id, emoji, message(id)?.seq, isMine);
    },
    onEdit: (id, text, onFailed) =>
      live.edit(chatId, id, keepPreview(text, message(id)?.linkPreview), onFailed),
    onDeleteHere: (id) => void removeHere(id),
    // Without the sequence number, the stored copy on this device would bring the message back.
    onDeleteForEveryone: (id) =>
      live.remove(chatId, [id], alertNotDeleted, (of) => message(of)?.seq),
    onPin: (id) => live.pin(chatId, id, row()?.pinnedMessageId, alertNotPinned),
    // A message that is no longer in the row has no sequence number either, so it also goes on to
    // `removeHere`.
    onDiscard(id) {
      // The message may have been sent while the confirmation was open.
      if (message(id)?.seq === undefined) void removeHere(id);
    },
    onRetry: (failed) => live.retry(chatId, failed),
    onCancelUpload: ({ id }) => void live.cancelUpload(chatId, id),
    // The confirmation belongs to the removal, which needs the whole row for its texts. Without a
    // row nothing happens.
    onLeave() {
      const chat = row();
      if (chat) void removal.leave(chat);
    },
    onForget() {
      const chat = row();
      if (chat) void removal.forget(chat);
    },
    onLoadOlder: (signal) => live.loadOlder(chatId, PAGE, signal),
    onLoadUntil: (isEnough) => loadUntil(chats, live.loadOlder, chatId, isEnough),
  } satisfies Partial<ChatCommands>;

  return {
    commands,
    // The notices come in as an argument so that the screen can subscribe to the store itself and
    // draw again when they change.
    noticeIn(all: E2eeNotices): ChatScreenProps['notice'] {
      const kind = e2eeNoticeShown(all, chatId);
      if (!kind) return undefined;
      // Only `key_changed` has its own text; any other kind is shown as a message that can't be
      // decrypted.
      return {
        text: t(kind === 'key_changed' ? 'mob.app.keyChanged' : 'mob.app.cannotDecrypt'),
        // Changes the notices as they are at the press, so one that arrived for another chat since
        // the last drawing isn't lost.
        onDismiss: () => notices.change((now) => dismissE2eeNotice(now, chatId)),
      };
    },
  };
}
