/** What decides which actions a message's menu offers. A protected chat offers none that copies. */
import { abilitiesIn, type ChatAbilities } from '#/chat/abilities';
import type { ChatView } from '#/chat/chatView';
import type { ChatScreenProps } from '#/chat/types';
import { isSendingOrFailed } from '#/engine/rows';
import { isShare, shareCopyText } from '#/model/bodies/shareBody';
import { deletesOnDevice } from '#/model/chats/chatRules';
import { isProtected } from '#/model/chats/protection';
import { forwardPlan } from '#/model/messages/forwarding';
import type { ChatRow, MessageRow } from '#/model/records';
import { menuLink, type ParsedLink } from '#/model/text/links';

export interface MenuSubject {
  view: ChatView;
  props: ChatScreenProps;
  chat: ChatRow;
  message: MessageRow;
  can: ChatAbilities;
  isProtected: boolean;
  /** An own message that is being sent, or could not be. */
  isUnsent: boolean;
  /** An own message that the others have. */
  isMine: boolean;
  /** A location or a contact. */
  isPlace: boolean;
  /** What "Copy" puts on the clipboard; undefined when there is nothing or it isn't allowed. */
  copied?: string;
  /** The link that was pressed, or else the first one in the text. */
  link?: ParsedLink;
  canForward: boolean;
  isPinned: boolean;
  isStarred: boolean;
  /** The chat is stored on devices, where a message can also be deleted for the user alone. */
  isOnDevice: boolean;
}

export const canReply = (chat: Pick<ChatRow, 'type'>, mayWrite: boolean, message: MessageRow) =>
  mayWrite && chat.type !== 'channel' && !message.deleted && !isSendingOrFailed(message);

export function canReact(chat: ChatRow, message: MessageRow): boolean {
  if (message.deleted || chat.removed || chat.type === 'channel' || isSendingOrFailed(message))
    return false;
  return chat.deviceOnly || !message.onlyHere;
}

function copyText(message: MessageRow): string | undefined {
  if (message.deleted) return undefined;
  if (isShare(message)) return shareCopyText(message.text);
  return message.text.trim() ? message.text : undefined;
}

export function menuSubject(view: ChatView, message: MessageRow, href?: string): MenuSubject {
  const props = view.props();
  const { chat } = props;
  const can = abilitiesIn(chat);
  const isLocked = isProtected(chat);
  const isUnsent = isSendingOrFailed(message);
  const hasLinks = !message.deleted && !isShare(message);
  return {
    view,
    props,
    chat,
    message,
    can,
    isProtected: isLocked,
    isUnsent,
    isMine: message.from === 'me' && !message.deleted && !isUnsent,
    isPlace: message.kind === 'location' || message.kind === 'contact',
    copied: isLocked ? undefined : copyText(message),
    link: hasLinks ? menuLink(message.text, href) : undefined,
    canForward: can.forward && !isLocked && Boolean(forwardPlan(message)),
    isPinned: message.id === chat.pinnedMessageId,
    isStarred: props.isStarred(chat.id, message.id),
    isOnDevice: deletesOnDevice(chat),
  };
}
