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

/** "1,250,000", "12,50,000" as in India, and "1,250.000" while points are typed in English. */
const GROUPED = /^[1-9]\d{0,2}(?:[.,]\d{2,3})*[.,]\d{3}$/;

/** Leaves the digits and their marks, without the point of "Rp. 50". */
const digitsAndMarks = (text: string) => text.replace(/\p{L}[.,]/gu, '').replace(/[^\d.,]/g, '');

const digitsOf = (text: string) => text.replace(/\D/g, '');

/**
 * Whether the marks in the text only group thousands. That also holds after a digit of a grouped
 * amount was typed or deleted, as when "12,500" becomes "12,50". The phone can report the next key
 * before it shows the new grouping, so the digits are compared too. A text with a decimal mark was
 * pasted over the old one.
 */
function isGrouped(text: string, before: string, decimalMark: string): boolean {
  const lastMark = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','));
  if (lastMark < 0 || GROUPED.test(text)) return true;
  if (!/^\d+$/.test(before) && !GROUPED.test(before)) return false;
  const [digits, digitsBefore] = [digitsOf(text), digitsOf(before)];
  return (
    GROUPED.test(text.slice(0, lastMark + 4)) ||
    (digits.length < digitsBefore.length &&
      digitsBefore.startsWith(digits) &&
      !text.includes(decimalMark)) ||
    before.startsWith(text.slice(0, lastMark + 1)) ||
    before.endsWith(text.slice(lastMark))
  );
}

/**
 * What an amount field shows after a keystroke. Without decimals, whole amounts are grouped. All else
 * stays as typed: "12.50" can be a fraction, because the account, and with it the currency, is often
 * chosen after the amount, and "12,50" the beginning of "12,500". `before` is what the field showed.
 */
export function typedAmount(
  typed: string,
  currency: string,
  lang: LocaleCode,
  before = '',
): string {
  const text = digitsAndMarks(typed);
  if (decimalsOf(currency) > 0 || !isGrouped(text, before, withMarksOf(lang, '.'))) return text;
  const digits = digitsOf(text).replace(/^0+(?=\d)/, '');
  return withMarksOf(lang, digits.replace(/\B(?=(\d{3})+$)/g, ','));
}

/**
 * Reads an amount field. The last mark is the decimal one, unless it must group thousands. A text that
 * fits no way of writing amounts, or has too many decimals, is refused: without its marks, it would be
 * a larger amount.
 */
export function readAmount(text: string, currency: string): number | null {
  const decimals = decimalsOf(currency);
  const number = digitsAndMarks(text).replace(/[.,]+$/, '');
  const [, head = '', mark = '', tail = ''] = /^(.*)([.,])(\d+)$/.exec(number) ?? [];
  // "1,5000" is refused as well: it isn't grouped correctly, and hardly one and a half.
  const isOneGroup = /^[1-9]\d{0,2}$/.test(head) && tail.length > (decimals < 3 ? 2 : 3);
  const isWhole = head.includes(mark) || isOneGroup;
  const [whole, fraction] = isWhole ? [number, ''] : [head, tail];
  if (!/^\d*$/.test(whole) && !GROUPED.test(whole)) return null;
  if (/[1-9]/.test(fraction.slice(decimals))) return null;
  const sign = text.startsWith('-') ? '-' : '';
  return parseAmount(`${sign}${digitsOf(whole)}.${fraction.slice(0, decimals)}`, currency);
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
