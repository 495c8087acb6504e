/**
 * The actions of a message's menu, in display order. Each is offered only when the chat, the
 * message and the screen's callbacks allow it. A protected chat offers none that copies content.
 */

import { patch } from '#/base/store';
import { openElsewhere, saveMedia, shareMedia } from '#/chat/attachments/fileActions';
import type { ChatView } from '#/chat/chatView';
import { canWrite } from '#/chat/composer/canWrite';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { attachmentActions } from '#/media/files/attachments';
import { shareCopyText } from '#/model/bodies/shareBody';
import { canDeleteForEveryone, deletesOnDevice } from '#/model/chats/chatRules';
import { isProtected as isChatProtected } from '#/model/chats/protection';
import { previewKind } from '#/model/files/previewText';
import { reportMessage } from '#/model/marks/reports';
import { canStar } from '#/model/marks/stars';
import { forwardPlan } from '#/model/messages/forwarding';
import { canShowInfo } from '#/model/messages/readers';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, MessageRow } from '#/model/records';
import { menuLink } from '#/model/text/links';
import type { IconName } from '#/ui/controls/Icon';
import { copyLink, openLink } from '#/ui/links/links';
import { copyToClipboard } from '#/ui/overlays/copying';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { askDelete, askDeleteForEveryone, askDiscard } from './messageQuestions';

const isSendingOrFailed = ({ from, status }: MessageRow) =>
  from === 'me' && (status === 'sending' || status === 'failed');

const isMine = (message: MessageRow) =>
  message.from === 'me' && !message.deleted && !isSendingOrFailed(message);

export const canReply = (chat: Pick<ChatRow, 'type'>, mayWrite: boolean, message: MessageRow) =>
  mayWrite && chat.type !== 'channel' && !message.deleted && !isSendingOrFailed(message);

export function canReact({ chat, closed }: ChatScreenProps, message: MessageRow): boolean {
  if (message.deleted || closed || chat.type === 'channel' || isSendingOrFailed(message))
    return false;
  return chat.deviceOnly || !message.onlyHere;
}

const isShare = ({ kind }: MessageRow) =>
  kind === 'location' || kind === 'contact' || kind === 'poll' || kind === 'sticker';

function copyText(message: MessageRow): string | undefined {
  if (message.deleted) return undefined;
  if (isShare(message)) return shareCopyText(message.text);
  return message.text.trim() ? message.text : undefined;
}

interface Subject {
  view: ChatView;
  props: ChatScreenProps;
  isProtected: boolean;
  message: MessageRow;
}

/** False or undefined when the action isn't offered. */
type Offer = SheetAction | false | undefined;

const action = (
  group: number,
  icon: IconName,
  label: string,
  onPress: () => void,
  danger = false,
): SheetAction => ({ group, icon, label: t(label), onPress, danger });

export function messageActions(view: ChatView, message: MessageRow, href?: string): SheetAction[] {
  const props = view.props();
  const subject = { view, props, message, isProtected: isChatProtected(props.chat) };
  return [
    ...writing(subject),
    ...links(subject, href),
    ...attachment(subject),
    ...keeping(subject),
    reporting(subject),
    ...removing(subject),
  ].filter((offer) => offer !== false && offer !== undefined);
}

function writing({ view, props, isProtected, message }: Subject): Offer[] {
  const { composing } = view;
  const isPlace = message.kind === 'location' || message.kind === 'contact';
  const text = isProtected ? undefined : copyText(message);
  const mayWrite = canWrite(props);
  const canEdit =
    props.onEdit && mayWrite && isMine(message) && (message.kind === 'text' || message.mediaId);
  return [
    canReply(props.chat, mayWrite, message) &&
      action(0, 'reply', 'mob.chat.reply', () => composing.reply(message, true)),
    canEdit ? action(0, 'edit', 'mob.chat.edit', () => composing.edit(message)) : undefined,
    text !== undefined &&
      action(0, 'copy', isPlace ? 'shared.share.copy' : 'mob.chat.copyText', () => {
        void copyToClipboard(text, t(isPlace ? 'mob.attach.copied' : 'mob.chat.copiedText'));
      }),
    text !== undefined &&
      !isShare(message) &&
      action(0, 'textSize', 'mob.chat.selectText', () =>
        afterSheet(() => view.openSheet({ kind: 'selectText', messageId: message.id })),
      ),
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

function attachment({ isProtected, message }: Subject): Offer[] {
  if (message.deleted || !message.mediaId) return [];
  const allowed = attachmentActions(message.kind, 'android', isProtected);
  // A press on any other file already opens it with another app.
  const hasPreview = message.kind === 'file' && previewKind(message.fileName) !== undefined;
  return [
    hasPreview &&
      !isProtected &&
      action(1, 'external', 'shared.preview.other', () => void openElsewhere(message)),
    allowed.includes('save') &&
      action(1, 'download', 'shared.msg.save', () => void saveMedia(message)),
    allowed.includes('share') &&
      action(1, 'share', 'mob.chat.share', () => void shareMedia(message)),
  ];
}

function keeping({ view, props, isProtected, message }: Subject): Offer[] {
  const { chat, closed, onForward, onMakeTask, onPin, onRetry, onStar, isStarred } = props;
  const canForward = onForward && !isProtected && forwardPlan(message);
  const canTask =
    onMakeTask && !isProtected && !closed && !message.deleted && !isSendingOrFailed(message);
  const isPinned = message.id === chat.pinnedMessageId;
  const canPin = isPinned || !(chat.deviceOnly || chat.e2ee);
  const isFailed = message.status === 'failed' && !message.rejected;
  const hasStar = isStarred?.(chat.id, message.id) ?? false;
  return [
    canForward &&
      action(2, 'forward', 'web.chat.forward', () =>
        afterSheet(() => view.openSheet({ kind: 'forward', messageIds: [message.id] })),
      ),
    canShowInfo(chat, message) &&
      action(2, 'info', 'shared.info.title', () =>
        afterSheet(() => view.openSheet({ kind: 'messageInfo', seq: message.seq ?? 0 })),
      ),
    canTask && message.kind === 'text' && message.text.trim()
      ? action(2, 'checklist', 'mob.space.makeTask', () =>
          onMakeTask(message.text, Boolean(chat.e2ee)),
        )
      : undefined,
    canForward &&
      action(2, 'checkCircle', 'mob.chat.select', () =>
        patch(view.state, { picked: [message.id] }),
      ),
    onPin && !message.deleted && !isSendingOrFailed(message) && canPin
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

function reporting({ props: { chat, onReport }, message }: Subject): Offer {
  const sender = chat.type === 'private' ? undefined : PEOPLE.get(message.from);
  const target = reportMessage(chat, message, sender?.name ?? chat.name);
  const open = onReport && target && (() => afterSheet(() => onReport(target)));
  return open && action(3, 'alert', 'shared.report.action', open, true);
}

function removing({ props, message }: Subject): Offer[] {
  const { chat, onDiscard, onDelete, onDeleteForEveryone } = props;
  const isOnDevice = deletesOnDevice(chat);
  const canDelete =
    !isSendingOrFailed(message) && (isOnDevice ? !message.deleted : isMine(message));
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
