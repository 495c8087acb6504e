/** The actions of a message's menu, in display order. */
import { patch } from '#/base/store';
import { openElsewhere, saveMedia, shareMedia } from '#/chat/attachments/fileActions';
import type { ChatView } from '#/chat/chatView';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { attachmentActions } from '#/media/files/attachments';
import { isShare } from '#/model/bodies/shareBody';
import { canDeleteForEveryone } from '#/model/chats/chatRules';
import { previewKind } from '#/model/files/previewText';
import { reportMessage } from '#/model/marks/reports';
import { canStar } from '#/model/marks/stars';
import { canShowInfo } from '#/model/messages/readers';
import { PEOPLE } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import type { IconName } from '#/ui/controls/Icon';
import { copyLink, openLink } from '#/ui/links/links';
import { copyToClipboard } from '#/ui/overlays/copying';
import { afterSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { canReply, type MenuSubject, menuSubject } from './menuSubject';
import { askDeleteForEveryone, askDeleteHere, askDiscard } from './messageQuestions';

/**
 * One entry of the menu as data. `messageActions` asks `isOffered` first and wires `run` only for
 * entries that pass, both with the same subject.
 */
interface MessageAction {
  /** A line divides the groups in the menu. */
  group: number;
  icon: IconName;
  /** The key of its text. */
  label: TextKey;
  isOffered(subject: MenuSubject): boolean;
  /**
   * Called directly on the press. An entry that opens another sheet has to wrap its step in
   * `afterSheet` itself.
   */
  run(subject: MenuSubject): void;
}

/** The last group. Its actions are drawn in red. */
const DANGER = 3;

/**
 * A deleted message can still have its `mediaId`, so both are checked.
 */
const hasMedia = ({ message }: MenuSubject) => Boolean(message.mediaId) && !message.deleted;

/**
 * The platform is fixed to 'android' here. Protection is passed along, so `attachmentActions`
 * decides what a protected chat allows.
 */
const allowsMedia = (subject: MenuSubject, action: 'save' | 'share') =>
  hasMedia(subject) &&
  attachmentActions(subject.message.kind, 'android', subject.isProtected).includes(action);

/**
 * The part that Pin and Unpin share. Each adds its own check of `isPinned`, so at most one of them
 * is offered.
 */
const canPin = ({ can, message, isUnsent }: MenuSubject) =>
  can.pin && !message.deleted && !isUnsent;

/**
 * In a private chat the name is the chat's. Elsewhere the sender is looked up in `PEOPLE`, and the
 * chat's name stands in when the sender isn't known there.
 */
function reportOf({ chat, message }: MenuSubject) {
  const sender = chat.type === 'private' ? undefined : PEOPLE.get(message.from);
  return reportMessage(chat, message, sender?.name ?? chat.name);
}

/**
 * The order here is the order in the menu, because `messageActions` only filters. Entries of a
 * group have to stay together, and several pairs exclude each other through opposite conditions.
 */
const ACTIONS: readonly MessageAction[] = [
  {
    group: 0,
    icon: 'reply',
    label: 'mob.chat.reply',
    // `can.write` goes in as `mayWrite`, so a chat without a composer offers no reply. The message
    // must also be neither deleted nor unsent.
    isOffered: ({ chat, can, message }) => canReply(chat, can.write, message),
    run: ({ view, message }) => view.composing.reply(message, true),
  },
  {
    group: 0,
    icon: 'edit',
    label: 'mob.chat.edit',
    // `isMine` already rules out deleted and unsent messages. What remains is text, or any kind
    // that carries media; a location without a `mediaId` can't be edited.
    isOffered: ({ can, message, isMine }) =>
      can.edit && can.write && isMine && (message.kind === 'text' || Boolean(message.mediaId)),
    run: ({ view, message }) => view.composing.edit(message),
  },
  {
    group: 0,
    icon: 'copy',
    label: 'shared.share.copy',
    // The same copying as "Copy text" below, under another label for a location or contact.
    // `isPlace` keeps the two from appearing together.
    isOffered: ({ copied, isPlace }) => copied !== undefined && isPlace,
    // The default only satisfies the type: the entry is not offered while `copied` is undefined.
    run: ({ copied = '' }) => void copyToClipboard(copied, t('mob.attach.copied')),
  },
  {
    group: 0,
    icon: 'copy',
    label: 'mob.chat.copyText',
    // `copied` is undefined in a protected chat, for a deleted message and for blank text, so all
    // three hide this entry.
    isOffered: ({ copied, isPlace }) => copied !== undefined && !isPlace,
    run: ({ copied = '' }) => void copyToClipboard(copied, t('mob.chat.copiedText')),
  },
  {
    group: 0,
    icon: 'textSize',
    label: 'mob.chat.selectText',
    // A share is left out although it can be copied, since its copied text is made by
    // `shareCopyText` and is not the message's own text.
    isOffered: ({ copied, message }) => copied !== undefined && !isShare(message),
    // The sheet for selecting opens only after the menu has closed.
    run: ({ view, message: { id } }) =>
      afterSheet(() => view.openSheet({ kind: 'selectText', messageId: id })),
  },

  {
    group: 1,
    icon: 'external',
    label: 'shared.url.open',
    // Protection is not asked about: opening a link stays possible in a protected chat, while
    // copying it below does not.
    isOffered: ({ link }) => Boolean(link),
    run: ({ link }) => link && void openLink(link),
  },
  {
    group: 1,
    icon: 'link',
    label: 'shared.url.copy',
    isOffered: ({ link, isProtected }) => Boolean(link) && !isProtected,
    run: ({ link }) => link && void copyLink(link),
  },
  {
    group: 1,
    icon: 'external',
    label: 'shared.preview.other',
    // A press on a file without a preview already opens it with another app.
    isOffered: (subject) =>
      hasMedia(subject) &&
      !subject.isProtected &&
      subject.message.kind === 'file' &&
      previewKind(subject.message.fileName) !== undefined,
    run: ({ message }) => void openElsewhere(message),
  },
  {
    group: 1,
    icon: 'download',
    label: 'shared.msg.save',
    isOffered: (subject) => allowsMedia(subject, 'save'),
    run: ({ message }) => void saveMedia(message),
  },
  {
    group: 1,
    icon: 'share',
    label: 'mob.chat.share',
    isOffered: (subject) => allowsMedia(subject, 'share'),
    run: ({ message }) => void shareMedia(message),
  },

  {
    group: 2,
    icon: 'forward',
    label: 'web.chat.forward',
    // `canForward` is false in a protected chat and for a message without a forward plan.
    isOffered: ({ canForward }) => canForward,
    run: ({ view, message: { id } }) =>
      afterSheet(() => view.openSheet({ kind: 'forward', messageIds: [id] })),
  },
  {
    group: 2,
    icon: 'info',
    label: 'shared.info.title',
    isOffered: ({ chat, message }) => canShowInfo(chat, message),
    // A message without a `seq` passes 0.
    run: ({ view, message: { seq = 0 } }) =>
      afterSheet(() => view.openSheet({ kind: 'messageInfo', seq })),
  },
  {
    group: 2,
    icon: 'checklist',
    label: 'mob.space.makeTask',
    // Stricter than copying: the kind must be text, and text of spaces alone is refused because it
    // trims to ''.
    isOffered: ({ can, message, isProtected, isUnsent }) =>
      can.makeTask &&
      !isProtected &&
      !isUnsent &&
      !message.deleted &&
      message.kind === 'text' &&
      message.text.trim() !== '',
    // `Boolean` turns a missing `e2ee` into false, so the handler gets a plain yes or no.
    run: ({ props, chat, message }) => props.onMakeTask(message.text, Boolean(chat.e2ee)),
  },
  {
    group: 2,
    icon: 'checkCircle',
    label: 'mob.chat.select',
    // Has the same condition as Forward, so a message that can't be forwarded can't start a
    // selection either.
    isOffered: ({ canForward }) => canForward,
    // Replaces any selection with this one message.
    run: ({ view, message }) => patch(view.state, { picked: [message.id] }),
  },
  {
    group: 2,
    icon: 'unpin',
    label: 'mob.chat.unpin',
    // Unpinning does not ask about `deviceOnly` or `e2ee`, unlike Pin below, so an existing pin
    // can be removed in those chats too.
    isOffered: (subject) => canPin(subject) && subject.isPinned,
    // Pin and Unpin make the same call with only the id, which leaves the direction to the
    // handler.
    run: ({ props, message }) => props.onPin(message.id),
  },
  {
    group: 2,
    icon: 'pin',
    label: 'mob.chat.pin',
    // A chat that is stored on devices or has `e2ee` set gets no new pins.
    isOffered: (subject) =>
      canPin(subject) && !subject.isPinned && !subject.chat.deviceOnly && !subject.chat.e2ee,
    run: ({ props, message }) => props.onPin(message.id),
  },
  {
    group: 2,
    icon: 'refresh',
    label: 'mob.chat.retry',
    // Two cases, both for own messages only: a failed one that was not rejected, and one marked
    // `unopened`. A rejected message with status 'failed' is left with Discard.
    isOffered: ({ can, message }) =>
      can.retry &&
      message.from === 'me' &&
      ((message.status === 'failed' && !message.rejected) || Boolean(message.unopened)),
    run: ({ props, message }) => props.onRetry(message),
  },
  {
    group: 2,
    icon: 'star',
    label: 'shared.star.remove',
    // `canStar` is not asked here, so a star can be taken off a message that could no longer get
    // one.
    isOffered: ({ can, isStarred }) => can.star && isStarred,
    run: ({ props, message }) => props.onStar(message),
  },
  {
    group: 2,
    icon: 'star',
    label: 'shared.star.add',
    isOffered: ({ can, chat, message, isStarred }) =>
      can.star && !isStarred && canStar(chat, message),
    run: ({ props, message }) => props.onStar(message),
  },

  {
    group: DANGER,
    icon: 'alert',
    label: 'shared.report.action',
    isOffered: (subject) => subject.can.report && reportOf(subject) !== undefined,
    // The report is made again at the press. The check narrows its type, and `onReport` waits
    // until the menu has closed.
    run(subject) {
      const report = reportOf(subject);
      if (report) afterSheet(() => subject.props.onReport(report));
    },
  },
  {
    group: DANGER,
    icon: 'trash',
    label: 'mob.chat.discard',
    // Needs the status 'failed', so a message still being sent can't be discarded. Rejected ones
    // can.
    isOffered: ({ can, message }) =>
      can.delete && message.from === 'me' && message.status === 'failed',
    run: ({ props, message }) => void askDiscard(props, message),
  },
  {
    group: DANGER,
    icon: 'trash',
    label: 'mob.chat.deleteDevice',
    // Unsent messages are left out, as a failed one has Discard instead.
    isOffered: ({ can, message, isUnsent, isOnDevice }) =>
      can.delete && isOnDevice && !isUnsent && !message.deleted,
    run: ({ props, message }) => void askDeleteHere(props, message),
  },
  {
    group: DANGER,
    icon: 'trash',
    label: 'mob.chat.deleteEveryone',
    // Where messages are stored on devices, `canDeleteForEveryone` decides alone. Elsewhere the
    // message must be an own one that was sent and not deleted.
    isOffered: ({ can, chat, message, isMine, isOnDevice }) =>
      can.delete && (isOnDevice ? canDeleteForEveryone(chat, message) : isMine),
    run: ({ props, message }) => void askDeleteForEveryone(props, message),
  },
];

/**
 * Works out the subject once, keeps the entries whose `isOffered` accepts it and translates their
 * labels. `href` is the pressed link, if any; without it the first link in the text is used. The
 * presses act on this same subject, so a caller that shows a changed message has to call this
 * again.
 */
export function messageActions(view: ChatView, message: MessageRow, href?: string): SheetAction[] {
  const subject = menuSubject(view, message, href);
  return ACTIONS.filter((action) => action.isOffered(subject)).map(
    ({ group, icon, label, run }) => ({
      group,
      icon,
      label: t(label),
      danger: group === DANGER,
      onPress: () => run(subject),
    }),
  );
}
