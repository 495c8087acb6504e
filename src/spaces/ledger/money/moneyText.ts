/**
 * Amounts as they are shown and typed. Everything works on the digits of whole minor units, so
 * that no amount ever passes through a fraction.
 */
import type { LocaleCode } from '#/i18n/locale';
import { decimalsOf, groupDigits, isCurrency } from '#/spaces/core/values/money';

export const COMMON_CURRENCIES = 'IDR USD EUR SGD MYR JPY SAR AUD GBP CNY'.split(' ');

const SYMBOLS = new Map(
  Object.entries({ IDR: 'Rp', USD: 'US$', EUR: '€', GBP: '£', JPY: '¥', SGD: 'S$', AUD: 'A$' }),
);

/** Indonesian swaps the grouping mark and the decimal mark. */
const withMarksOf = (lang: LocaleCode, digits: string) =>
  lang === 'id' ? digits.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.')) : digits;

const minusOf = (amount: number) => (amount < 0 ? '-' : '');

export function moneyText(amount: number, currency: string, lang: LocaleCode): string {
  const digits = withMarksOf(lang, groupDigits(amount, decimalsOf(currency)));
  return `${minusOf(amount)}${SYMBOLS.get(currency) ?? currency} ${digits}`;
}

/** For an amount within a sentence: the line doesn't break between the symbol and the digits. */
export const inlineMoneyText = (amount: number, currency: string, lang: LocaleCode) =>
  moneyText(amount, currency, lang).replace(' ', '\u00a0');

/** With a plus before an amount above zero. */
export const signedMoneyText = (amount: number, currency: string, lang: LocaleCode) =>
  (amount > 0 ? '+' : '') + moneyText(amount, currency, lang);

/** "-1234.50", the same in every language. */
export const plainDecimal = (amount: number, currency: string) =>
  minusOf(amount) + groupDigits(amount, decimalsOf(currency)).replaceAll(',', '');

/** What an amount field shows after a keystroke. With decimals, the user's own marks stay. */
export function typedAmount(text: string, currency: string, lang: LocaleCode): string {
  if (decimalsOf(currency) > 0) return text.replace(/[^\d.,]/g, '');
  const digits = text.replace(/\D/g, '').replace(/^0+(?=\d)/, '');
  return withMarksOf(lang, digits.replace(/\B(?=(\d{3})+$)/g, ','));
}

/** A stored amount as the starting text of a field. */
export const amountText = (amount: number, currency: string, lang: LocaleCode) =>
  minusOf(amount) + typedAmount(withMarksOf(lang, plainDecimal(amount, currency)), currency, lang);

export function typedCurrency(text: string): string | undefined {
  const code = text.trim().toUpperCase();
  return isCurrency(code) ? code : undefined;
}
