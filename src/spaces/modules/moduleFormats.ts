/** Times and amounts that the server sends with a module. A malformed one is shown as it came. */
import { formatDateTime, formatNumber } from '#/i18n/formats';
import { getLocale } from '#/i18n/locale';

/** Stands in for a value that is missing. */
export const DASH = '—';

export function formatServerTime(time: string, options = { year: true }): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : formatDateTime(date, options);
}

/** `minor` counts hundredths, whatever the currency. */
export function formatBusinessAmount(minor: number, currency: string): string {
  if (!/^[A-Za-z]{3}$/.test(currency)) return `${currency} ${formatNumber(minor / 100)}`;
  return new Intl.NumberFormat(getLocale(), {
    style: 'currency',
    currency,
    minimumFractionDigits: 0,
    maximumFractionDigits: 2,
  }).format(minor / 100);
}
