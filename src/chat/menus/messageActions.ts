/**
 * What the menu of a message offers, in the order it offers it. An action is there only when the
 * chat, the message and the screen's callbacks allow it; a protected chat lets nothing out.
 */

import type { ChatStateHolder } from '#/chat/chatState';
import type { Composing } from '#/chat/composer/composing';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { shareCopyText } from '#/model/bodies/shareBody';
import { canDeleteForEveryone, deletesOnDevice } from '#/model/chats/chatRules';
import { canStar } from '#/model/marks/stars';
import { forwardPlan } from '#/model/messages/forwarding';
import type { ChatRow, MessageRow } from '#/model/records';
import { menuLink } from '#/model/text/links';
import { clipboard } from '#/platform/clipboard';
import type { IconName } from '#/ui/controls/Icon';
import { copyLink, openLink } from '#/ui/links/links';
import { Alert } from '#/ui/overlays/dialogs';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { toast } from '#/ui/overlays/toast';
import { askDelete, askDeleteForEveryone, askDiscard } from './messageQuestions';

export const isUnsent = ({ from, status }: MessageRow) =>
  from === 'me' && (status === 'sending' || status === 'failed');

const isMine = (message: MessageRow) =>
  message.from === 'me' && !message.deleted && !isUnsent(message);

export const canReply = (chat: Pick<ChatRow, 'type'>, isClosed: boolean, message: MessageRow) =>
  !isClosed && chat.type !== 'channel' && !message.deleted && !isUnsent(message);

export function canReact({ chat, closed }: ChatScreenProps, message: MessageRow): boolean {
  if (closed || chat.type === 'channel' || isUnsent(message)) return false;
  return chat.deviceOnly || !message.onlyHere;
}

const isShare = ({ kind }: MessageRow) =>
  kind === 'location' || kind === 'contact' || kind === 'poll' || kind === 'sticker';

function copyText(message: MessageRow): string | undefined {
  if (message.deleted) return undefined;
  if (isShare(message)) return shareCopyText(message.text);
  return message.text.trim() ? message.text : undefined;
}

/** True when the text lies on the clipboard. */
export async function copyToClipboard(text: string, done: string): Promise<boolean> {
  try {
    await clipboard.copyText(text);
  } catch {
    Alert.alert(t('mob.rowMenu.failedTitle'), t('mob.rowMenu.failedBody'));
    return false;
  }
  toast(done);
  return true;
}

export interface MenuContext {
  props: ChatScreenProps;
  isProtected: boolean;
  state: ChatStateHolder;
  composing: Composing;
}

interface Subject extends MenuContext {
  message: MessageRow;
}

/** Nothing when the action isn't offered. */
type Offer = SheetAction | false | undefined;

const action = (
  group: number,
  icon: IconName,
  label: string,
  onPress: () => void,
  danger = false,
): SheetAction => ({ group, icon, label: t(label), onPress, danger });

export function messageActions(
  context: MenuContext,
  message: MessageRow,
  href?: string,
): SheetAction[] {
  const subject = { ...context, message };
  return [
    ...writing(subject),
    ...links(subject, href),
    ...keeping(subject),
    ...removing(subject),
  ].filter((offer) => offer !== false && offer !== undefined);
}

function writing({ props, isProtected, composing, message }: Subject): Offer[] {
  const isPlace = message.kind === 'location' || message.kind === 'contact';
  const text = isProtected ? undefined : copyText(message);
  const canEdit = props.onEdit && isMine(message) && (message.kind === 'text' || message.mediaId);
  return [
    canReply(props.chat, Boolean(props.closed), message) &&
      action(0, 'reply', 'mob.chat.reply', () => composing.reply(message, true)),
    canEdit ? action(0, 'edit', 'mob.chat.edit', () => composing.edit(message)) : undefined,
    text !== undefined &&
      action(0, 'copy', isPlace ? 'shared.share.copy' : 'mob.chat.copyText', () => {
        void copyToClipboard(text, t(isPlace ? 'mob.attach.copied' : 'mob.chat.copiedText'));
      }),
  ];
}

function links({ isProtected, message }: Subject, href?: string): Offer[] {
  if (message.deleted || isShare(message)) return [];
  const link = menuLink(message.text, href);
  if (!link) return [];
  return [
    action(1, 'external', 'shared.url.open', () => void openLink(link)),
    !isProtected && action(1, 'link', 'shared.url.copy', () => void copyLink(link)),
  ];
}

function keeping({ props, isProtected, state, message }: Subject): Offer[] {
  const { chat, closed, onForward, onMakeTask, onPin, onRetry, onStar, isStarred } = props;
  const canForward = onForward && !isProtected && forwardPlan(message);
  const canTask = onMakeTask && !isProtected && !closed && !message.deleted && !isUnsent(message);
  const isPinned = message.id === chat.pinnedMessageId;
  const canPin = isPinned || !(chat.deviceOnly || chat.e2ee);
  const isFailed = message.status === 'failed' && !message.rejected;
  const hasStar = isStarred?.(chat.id, message.id) ?? false;
  return [
    canForward &&
      action(2, 'forward', 'web.chat.forward', () =>
        afterSheet(() => state.patch({ forwarding: [message] })),
      ),
    canTask && message.kind === 'text' && message.text.trim()
      ? action(2, 'checklist', 'mob.space.makeTask', () =>
          onMakeTask(message.text, Boolean(chat.e2ee)),
        )
      : undefined,
    canForward &&
      action(2, 'checkCircle', 'mob.chat.select', () => state.patch({ picked: [message.id] })),
    onPin && !message.deleted && !isUnsent(message) && canPin
      ? action(2, isPinned ? 'unpin' : 'pin', isPinned ? 'mob.chat.unpin' : 'mob.chat.pin', () =>
          onPin(message.id),
        )
      : undefined,
    onRetry &&
      message.from === 'me' &&
      (isFailed || message.unopened) &&
      action(2, 'refresh', 'mob.chat.retry', () => onRetry(message)),
    onStar &&
      (hasStar || canStar(chat, message)) &&
      action(2, 'star', hasStar ? 'shared.star.remove' : 'shared.star.add', () => onStar(message)),
  ];
}

function removing({ props, message }: Subject): Offer[] {
  const { chat, onDiscard, onDelete, onDeleteForEveryone } = props;
  const isOnDevice = deletesOnDevice(chat);
  const canDelete = !isUnsent(message) && (isOnDevice ? !message.deleted : isMine(message));
  const isFailed = message.from === 'me' && message.status === 'failed';
  const remove = (label: string, onPress: () => void) => action(3, 'trash', label, onPress, true);
  return [
    onDiscard && isFailed && remove('mob.chat.discard', () => void askDiscard(props, message)),
    onDelete &&
      canDelete &&
      remove(isOnDevice ? 'mob.chat.deleteDevice' : 'mob.chat.deleteEveryone', () => {
        void askDelete(props, message);
      }),
    onDeleteForEveryone &&
      isOnDevice &&
      canDeleteForEveryone(chat, message) &&
      remove('mob.chat.deleteEveryone', () => void askDeleteForEveryone(props, message)),
  ];
}
