/** The demo's day labels are written in Indonesian. These put them into the app's language. */
import { getLocale } from '#/i18n/locale';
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
  return new Date(2023, 0, 1 + weekday).toLocaleDateString(getLocale(), { weekday: 'short' });
}

export const withDemoDays = (chat: ChatRow): ChatRow => ({
  ...chat,
  listTime: demoDay(chat.listTime),
  messages: chat.messages.map((message) => ({ ...message, day: demoDay(message.day) })),
});
