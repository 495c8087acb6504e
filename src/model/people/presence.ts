/** The "last seen …" line under a person's name, and when it must be refreshed. */
import { useEffect, useReducer } from 'react';
import { formatClock } from '#/i18n/formats';
import { getLocale } from '#/i18n/locale';
import { t } from '#/i18n/t';
import { dayLabel, todayLabel } from '#/model/messages/dayLabels';
import type { ChatRow } from '#/model/records';

type Seen = Pick<ChatRow, 'lastSeen' | 'lastSeenAt'>;

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

export function lastSeenLabel(at: number, now = Date.now()): string {
  const minutes = Math.floor((now - at) / MINUTE);
  if (minutes < 1) return t('shared.lastSeen.justNow');
  if (minutes < 60) return t('shared.lastSeen.minutes', { n: minutes });
  const date = new Date(at);
  const time = formatClock(date);
  const day = dayLabel(date, new Date(now));
  if (day === todayLabel()) return t('shared.lastSeen.today', { time });
  // English writes "Yesterday" with a capital anywhere; Indonesian doesn't inside a sentence.
  const inSentence = getLocale() === 'id' ? day.toLowerCase() : day;
  return t('shared.lastSeen.day', { day: inSentence, time });
}

/** Whether the person is online now is for the caller to test. */
export const presenceLabel = ({ lastSeenAt, lastSeen }: Seen, now = Date.now()) =>
  lastSeenAt ? lastSeenLabel(lastSeenAt, now) : lastSeen;

/** Just past the next whole minute, from one hour on the next whole hour. */
export function labelRefreshMs(lastSeenAt: number, now = Date.now()): number {
  const since = Math.max(0, now - lastSeenAt);
  const step = since < HOUR ? MINUTE : HOUR;
  return step - (since % step) + 50;
}

/** The presence line, which renders again whenever its text may have changed. */
export function usePresenceLabel(row: Seen): string | undefined {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const { lastSeenAt } = row;
  useEffect(() => {
    if (!lastSeenAt) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    const arm = () => {
      timer = setTimeout(() => {
        redraw();
        arm();
      }, labelRefreshMs(lastSeenAt));
    };
    arm();
    return () => clearTimeout(timer);
  }, [lastSeenAt]);
  return presenceLabel(row);
}
