/**
 * Numbers as people type and read them. What is stored, sent or exported is plain text such as
 * "-1234.5"; only screens use the marks of the app's language.
 */
import type { LocaleCode } from '#/i18n/locale';

const GROUPED = /^-?[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*$/;
const WITH_ONE_MARK = /^(-?)(\d*)(?:[.,](\d*))?$/;

const groupingMark = (lang: LocaleCode) => (lang === 'id' ? '.' : ',');

/** The plain text of a typed number, or undefined when it can't be read. */
export function readNumber(typed: string, lang: LocaleCode): string | undefined {
  const text = typed.trim();
  const mark = GROUPED.exec(text)?.[1];
  // One group may also be a fraction: "15.000" is fifteen in English. Several are always thousands.
  const areThousands = mark && (mark === groupingMark(lang) || text.split(mark).length > 2);
  const number = areThousands ? text.replaceAll(mark, '') : text;
  const [, sign = '', whole = '', fraction = ''] = WITH_ONE_MARK.exec(number) ?? [];
  if (!whole && !fraction) return undefined;
  // With its zeros, fifteen would look like fifteen thousand again.
  const decimals = fraction.replace(/0+$/, '');
  return `${sign}${whole || '0'}${decimals && `.${decimals}`}`;
}

/** `String` uses an exponent below a millionth. */
function plainText(value: number): string {
  const [significant = '', zeros] = String(value).split('e-');
  if (!zeros) return significant;
  const digits = significant.replace(/\D/g, '');
  return `${value < 0 ? '-' : ''}0.${'0'.repeat(Number(zeros) - 1)}${digits}`;
}

/**
 * A number as a screen or a field shows it: unrounded, and ungrouped, so that the only mark in it is
 * the decimal one. `readNumber` gives the same number again.
 */
export function numberText(value: number | string, lang: LocaleCode): string {
  const plain = typeof value === 'number' ? plainText(value) : value;
  return lang === 'id' ? plain.replace('.', ',') : plain;
}
