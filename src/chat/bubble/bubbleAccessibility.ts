/** The label and the actions that a bubble offers to screen readers. */

import type { PrimaryAction } from '#/chat/cards/messageCard';
import type { BubbleProps, RowSummary } from '#/chat/types';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { previewOf } from '#/model/messages/previewOf';
import { PEOPLE } from '#/model/people/people';
import type { MessageRow, MessageStatus } from '#/model/records';

/**
 * The record must name each MessageStatus, so a status added to the type fails the type check
 * until it has a text here.
 */
const STATUS_KEYS: Readonly<Record<MessageStatus, TextKey>> = {
  sending: 'mob.bubble.sending',
  sent: 'mob.bubble.sent',
  delivered: 'mob.bubble.delivered',
  read: 'mob.bubble.read',
  failed: 'mob.bubble.failedLabel',
};

/** Own messages only. */
export function statusText({ from, status, unopened, rejected }: MessageRow): string {
  if (from !== 'me') return '';
  if (unopened) return t('mob.bubble.unopenedLabel');
  // A rejected message also has the status 'failed', so this test must come before the table,
  // which would give the general text for a failure.
  if (status === 'failed' && rejected) return t('mob.bubble.rejectedLabel');
  return status ? t(STATUS_KEYS[status]) : '';
}

/**
 * A sender that PEOPLE doesn't hold gets the name of the chat, so in a group the label then names
 * the group instead of a person.
 */
export const senderOf = (m: MessageRow, chat: RowSummary): string =>
  m.from === 'me' ? t('mob.bubble.you') : (PEOPLE.get(m.from)?.name ?? chat.name);

export const isNamed = ({ m, chat, first }: BubbleProps): boolean =>
  chat.type === 'group' && m.from !== 'me' && first;

export function bubbleLabel({ m, chat, starred }: BubbleProps): string {
  const parts = [
    senderOf(m, chat),
    starred && t('shared.star.label'),
    m.forwarded && !m.deleted && t('shared.message.forwarded'),
    previewOf(m),
    m.edited && !m.deleted && t('mob.bubble.edited'),
    m.time,
    statusText(m),
  ];
  // Drops the conditions that came out false and the empty status of a received message. One that
  // is not starred, forwarded or edited is read as sender, preview and time.
  return parts.filter(Boolean).join(', ');
}

export interface BubbleAction {
  name: 'activate' | 'reply' | 'menu' | 'profile' | 'cancelUpload';
  label: string;
  run(): void;
}

export function bubbleActions(
  props: BubbleProps,
  primary?: PrimaryAction,
  cancelUpload?: () => void,
): BubbleAction[] {
  const { onReply, onMenu, onProfile } = props;
  const actions: BubbleAction[] = [];
  if (primary) actions.push({ name: 'activate', ...primary });
  // The name 'activate' is given out once: to the card's own command if there is one, otherwise to
  // the reply. Names in the list therefore stay unique.
  if (onReply)
    actions.push({
      name: primary ? 'reply' : 'activate',
      label: t('mob.bubble.reply'),
      run: onReply,
    });
  if (onMenu) {
    // The wrapper keeps any argument given to `run` from reaching onMenu.
    actions.push({ name: 'menu', label: t('mob.bubble.menuAction'), run: () => onMenu() });
  }
  if (onProfile && isNamed(props)) {
    actions.push({ name: 'profile', label: t('mob.profile.view'), run: onProfile });
  }
  if (cancelUpload) {
    actions.push({ name: 'cancelUpload', label: t('mob.bubble.cancelUpload'), run: cancelUpload });
  }
  return actions;
}
