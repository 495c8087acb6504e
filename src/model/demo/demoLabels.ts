/**
 * Puts the demo's labels into the app's language. Its data has Indonesian day names, a bare count in
 * `members`, and a day with a time in `lastSeen`.
 */
import { formatDate } from '#/i18n/formats';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';

const WEEKDAYS = ['Min', 'Sen', 'Sel', 'Rab', 'Kam', 'Jum', 'Sab'];

/** Anything that is not a day, such as a clock time, stays as it is. */
export function demoDay(label: string): string {
  if (label === 'Hari ini') return t('shared.time.today');
  if (label === 'Kemarin') return t('shared.time.yesterday');
  const weekday = WEEKDAYS.indexOf(label);
  if (weekday < 0) return label;
  // 1 January 2023 was a Sunday.
  return formatDate(new Date(2023, 0, 1 + weekday), { weekday: 'short' });
}

function lastSeenText(dayAndTime: string): string {
  const [day = '', time = ''] = dayAndTime.split(', ');
  const label = demoDay(day);
  return t('shared.lastSeen.day', { day: day === 'Kemarin' ? label.toLowerCase() : label, time });
}

const membersText = ({ type, members }: ChatRow) =>
  t(type === 'channel' ? 'shared.channel.subscribers' : 'shared.members', { n: Number(members) });

export const withDemoLabels = (chat: ChatRow): ChatRow => ({
  ...chat,
  listTime: demoDay(chat.listTime),
  lastSeen: chat.lastSeen && lastSeenText(chat.lastSeen),
  members: chat.members && membersText(chat),
  messages: chat.messages.map((message) => ({ ...message, day: demoDay(message.day) })),
});
