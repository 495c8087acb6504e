/**
 * Amounts as they are shown and typed. Everything works on the digits of whole minor units, so
 * that no amount ever passes through a fraction.
 */
import type { LocaleCode } from '#/i18n/locale';
import { decimalsOf, groupDigits, isCurrency, parseAmount } from '#/spaces/core/values/money';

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

/**
 * The digits after the decimal mark of a typed or pasted amount. A mark of the other kind than the
 * first one is decimal in every language, and so is one after ungrouped thousands: "15.000,00" and
 * "15000.00".
 */
function fractionOf(text: string, decimalMark: string): string | undefined {
  const [, before = '', mark, fraction = ''] = /(\d*)([.,])(\d{0,2})$/.exec(text) ?? [];
  const isDecimal = before.length > 3 || mark !== /[.,]/.exec(text)?.[0];
  return mark === decimalMark || (fraction && isDecimal) ? fraction : undefined;
}

/**
 * What an amount field shows after a keystroke. With decimals, the user's own marks stay. Without,
 * a fraction stays too: the account, and with it the currency, is often chosen after the amount, and
 * "12.50" must not have become 1,250 by then.
 */
export function typedAmount(typed: string, currency: string, lang: LocaleCode): string {
  // A pasted amount can end with a blank or its currency. A second mark after a fraction, as in
  // "12.50.", would make the first one group thousands.
  const text = typed.replace(/[^\d.,]+$/, '').replace(/([.,]\d{0,2})[.,]+$/, '$1');
  if (decimalsOf(currency) > 0) return text.replace(/[^\d.,]/g, '');
  const decimalMark = withMarksOf(lang, '.');
  const fraction = fractionOf(text, decimalMark);
  const whole = fraction === undefined ? text : text.slice(0, -fraction.length - 1);
  const digits = whole.replace(/\D/g, '').replace(/^0+(?=\d)/, '');
  const grouped = withMarksOf(lang, digits.replace(/\B(?=(\d{3})+$)/g, ','));
  return fraction === undefined ? grouped : grouped + decimalMark + fraction;
}

/** Reads an amount field. In a currency without decimals, only a fraction of zeros is accepted. */
export function readAmount(text: string, currency: string): number | null {
  const [tail = '', fraction = ''] = /[.,](\d{1,2})$/.exec(text) ?? [];
  if (decimalsOf(currency) > 0 || !tail) return parseAmount(text, currency);
  return Number(fraction) === 0 ? parseAmount(text.slice(0, -tail.length), currency) : null;
}

/** "12.5" for 12.50 dollars. Undefined for a text that isn't an amount. */
function typedNumber(text: string, currency: string): string | undefined {
  const amount = readAmount(text, currency);
  if (amount === null) return undefined;
  return plainDecimal(amount, currency)
    .replace(/(\.\d*?)0+$/, '$1')
    .replace(/\.$/, '');
}

/**
 * A typed amount after another currency was chosen. Its marks may count otherwise there: "1,500"
 * rupiah would be one and a half dinars. Empty when the new currency has too few decimals.
 */
export function retypedAmount(text: string, from = '', to = '', lang: LocaleCode): string {
  const number = typedNumber(text, from);
  const typed = typedAmount(text, to, lang);
  if (number === undefined) return typed;
  const isSame = (other: string) => [number, undefined].includes(typedNumber(other, to));
  return [typed, typedAmount(withMarksOf(lang, number), to, lang)].find(isSame) ?? '';
}

/** A stored amount as the starting text of a field. */
export const amountText = (amount: number, currency: string, lang: LocaleCode) =>
  minusOf(amount) + typedAmount(withMarksOf(lang, plainDecimal(amount, currency)), currency, lang);

export function typedCurrency(text: string): string | undefined {
  const code = text.trim().toUpperCase();
  return isCurrency(code) ? code : undefined;
}
