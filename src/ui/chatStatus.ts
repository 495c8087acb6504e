/**
 * The line under a conversation's name, as written and as spoken. In order of priority: no
 * connection, then typing, then presence or the number of members.
 */
import { formatClock } from '#/i18n/formats';
import { getLocale } from '#/i18n/locale';
import { t } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { dayLabel, todayLabel } from '#/model/messages/dayLabels';
import { presenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import type { ColorToken } from './theme/tokens';

export interface StatusLine {
  /** Empty when there is no status line. */
  text: string;
  tone: ColorToken;
}

const quiet = (text = ''): StatusLine => ({ text, tone: 'fg-2' });

/** Short, because it shares its row with the buttons of the header. */
function seenLabel(at: number, now = Date.now()): string {
  const minutes = Math.floor((now - at) / 60_000);
  if (minutes < 1) return t('mob.chat.seenNow');
  if (minutes < 60) return t('mob.chat.seenMinutes', { n: minutes });
  const date = new Date(at);
  const day = dayLabel(date, new Date(now));
  if (day === todayLabel()) return t('mob.chat.seenToday', { time: formatClock(date) });
  // Names of months keep their capital in English, "Yesterday" doesn't inside a sentence.
  const isLower = getLocale() === 'id' || day === t('shared.time.yesterday');
  return t('mob.chat.seenDay', { day: isLower ? day.toLowerCase() : day });
}

/** The translated sentence is singular, so several names are listed before a colon instead. */
export const typingLine = (names: string) =>
  names.includes(', ')
    ? t('web.chat.senderPrefix', { name: names }) + t('mob.chat.typing')
    : t('mob.chat.typingBy', { name: names });

function ownStatus(chat: ChatRow): StatusLine {
  if (chat.type !== 'private') {
    return chat.typing ? { text: typingLine(chat.typing), tone: 'accent' } : quiet(chat.members);
  }
  if (chat.typing) return { text: t('mob.chat.typing'), tone: 'accent' };
  if (chat.online) return { text: t('mob.chat.online'), tone: 'success' };
  return quiet(chat.lastSeenAt ? seenLabel(chat.lastSeenAt) : chat.lastSeen);
}

export function statusLine(chat: ChatRow, isOffline: boolean): StatusLine {
  if (isOffline) return quiet(t('mob.chat.connecting'));
  const status = ownStatus(chat);
  return !status.text && chat.e2ee ? quiet(t('mob.chat.encrypted')) : status;
}

function spokenStatus(chat: ChatRow): string {
  const isAway = chat.type === 'private' && !chat.typing && !chat.online;
  const status = (isAway ? presenceLabel(chat) : ownStatus(chat).text) ?? '';
  if (!chat.e2ee || chat.typing) return status;
  return status ? t('mob.chat.encryptedWith', { status }) : t('mob.chat.encrypted');
}

/** Name and status in one sentence, with what the icons beside the name say. */
export const spokenTitle = (chat: ChatRow, isOffline: boolean) =>
  [
    chat.name,
    isOffline ? t('mob.chat.connecting') : spokenStatus(chat),
    isProtected(chat) ? t('shared.protect.indicator') : '',
  ]
    .filter(Boolean)
    .join(', ');
