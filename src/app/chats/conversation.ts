/**
 * The operations of the open conversation. A live chat goes through the engine; a demo chat changes
 * only in the list. What a chat does not allow is left out.
 */

import type { Account } from '#/app/account/account';
import { loadUntil } from '#/app/account/reveal';
import type { ChatInputs } from '#/app/feature';
import { ApiError } from '#/base/errors';
import type { ChatScreenProps } from '#/chat/types';
import { dismissE2eeNotice, e2eeNoticeShown } from '#/crypto/notices';
import type { E2eeNotices } from '#/crypto/types';
import { t } from '#/i18n/t';
import { keepPreview } from '#/model/bodies/linkPreview';
import { deletesOnDevice } from '#/model/chats/chatRules';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { Alert } from '#/ui/overlays/dialogs';
import { createChatRemoval } from './chatRemoval';
import { reactInDemo, sendInDemo } from './demoMessages';
import { alertFailed } from './failures';
import { forwardMessage } from './forward';

const PAGE = 100;

type Props = ChatInputs;
type Always = Pick<ChatScreenProps, 'onBack' | 'onSend' | 'onReact' | 'onForward'>;

function alertNotDeleted(error: unknown) {
  const isKeptElsewhere = error instanceof ApiError && error.code === 'device_storage';
  const body = isKeptElsewhere ? 'mob.chat.deleteDeviceStorage' : 'mob.chat.deleteFailed';
  Alert.alert(t('mob.chat.deleteFailedTitle'), t(body));
}

function alertNotPinned(error: unknown) {
  const isForbidden = error instanceof ApiError && error.status === 403;
  const body = isForbidden ? 'mob.chat.pinAdminOnly' : 'mob.chat.pinFailed';
  Alert.alert(t('mob.chat.pinFailedTitle'), t(body));
}

/** One for each open chat: its functions stay the same while the chat's row changes. */
export function createConversation(account: Account, chatId: string) {
  const { chats, engine, navigation, notices, events } = account;
  const live = engine.snapshot();
  const row = () => chats.get().find(({ id }) => id === chatId);
  const message = (id: string) => row()?.messages.find((one) => one.id === id);
  const removal = createChatRemoval(account);

  const always: Always = {
    onBack: navigation.close,
    onSend(text, replyTo) {
      if (row()?.live) void live.send(chatId, text, replyTo);
      else sendInDemo(chats, chatId, text, { replyTo });
    },
    onReact(id, emoji) {
      if (!row()?.live) return reactInDemo(chats, chatId, id, emoji);
      const isMine = message(id)?.reactions?.[emoji]?.includes('me') ?? false;
      live.react(chatId, id, emoji, message(id)?.seq, isMine);
    },
    onForward: (copied, to) =>
      forwardMessage({ chats, operations: live, media: chatApi }, copied, to),
  };

  // Without the sequence number, the stored copy on this device would bring the message back.
  const deleteForAll = (id: string) =>
    live.remove(chatId, [id], alertNotDeleted, (of) => message(of)?.seq);

  async function removeHere(id: string) {
    try {
      await live.removeLocal(chatId, id);
      events.messageRemoved.notify(chatId, id);
    } catch (error) {
      alertFailed(error, t('mob.rowMenu.failedBody'));
    }
  }

  const liveActions: Props = {
    onRetry: (failed) => live.retry(chatId, failed),
    onCancelUpload: ({ id }) => void live.cancelUpload(chatId, id),
    onTyping: () => live.typing(chatId),
    onStopTyping: () => live.stopTyping(chatId),
    onDelete(id) {
      const chat = row();
      if (chat && deletesOnDevice(chat)) void removeHere(id);
      else deleteForAll(id);
    },
    onDeleteForEveryone: deleteForAll,
    onDiscard(id) {
      // The message may have been sent while the confirmation was open.
      if (message(id)?.seq === undefined) void removeHere(id);
    },
    onLoadOlder: (signal) => live.loadOlder(chatId, PAGE, signal),
    onLoadUntil: (isEnough) => loadUntil(chats, live.loadOlder, chatId, isEnough),
    pollApi: chatApi,
    scheduleApi: live.scheduleApi,
  };
  const onEdit = (id: string, text: string, onFailed: () => void) =>
    live.edit(chatId, id, keepPreview(text, message(id)?.linkPreview), onFailed);
  const onPin = (id: string) => live.pin(chatId, id, row()?.pinnedMessageId, alertNotPinned);
  const groupMenu = {
    onLeave() {
      const chat = row();
      if (chat) void removal.leave(chat);
    },
  };

  return {
    /** The operations that the chat currently allows. */
    actionsFor(chat: ChatRow): Always & Props {
      if (!chat.live) return always;
      return {
        ...always,
        ...liveActions,
        ...(chat.type === 'group' && { groupMenu }),
        ...(!chat.deviceOnly && !chat.e2ee && { onEdit }),
        ...((chat.type === 'private' || chat.admins?.includes('me')) && { onPin }),
      };
    },
    noticeIn(all: E2eeNotices): ChatScreenProps['notice'] {
      const kind = e2eeNoticeShown(all, chatId);
      if (!kind) return undefined;
      return {
        text: t(kind === 'key_changed' ? 'mob.app.keyChanged' : 'mob.app.cannotDecrypt'),
        onDismiss: () => notices.change((now) => dismissE2eeNotice(now, chatId)),
      };
    },
  };
}
