/** Writes a number or date as its format asks, rounding in decimal as a spreadsheet does. */
import { dateText } from './dateFormat';
import { fractionText } from './fractions';
import { formatSection, type NumberFormat } from './numberFormat';
import { type FilledForm, isDigit, type PlainForm } from './numberForms';
import type { Separators } from './separators';

/** How the workbook and the app's language have numbers written. */
export interface NumberSetting {
  separators: Separators;
  /** Dates count from 1904, not from 1900. */
  is1904: boolean;
}

/** From here on, numbers are written with an exponent. */
const MAX_PLAIN = 1e21;

/**
 * Null when the format can't be rendered; the caller then shows the general form.
 * `digits` are the exact digits of an integer that is too long for a number to hold.
 */
export function formatSheetNumber(
  value: number,
  format: NumberFormat,
  { separators, is1904 }: NumberSetting,
  digits?: string,
): string | null {
  const choice = formatSection(format, value);
  if (!choice) return null;
  const {
    section: { date, fraction, form },
    sign,
  } = choice;
  if (date) return dateText(date, value, is1904);
  const asFraction = fraction && fractionText(fraction, Math.abs(value));
  if (asFraction) return sign + asFraction;
  if (!form) return null;
  if (form.kind === 'text') return (sign + form.text).trim();
  const power = 2 * form.percents - (form.kind === 'plain' ? 3 * form.thousands : 0);
  const magnitude = shifted(Math.abs(value), power);
  if (!Number.isFinite(magnitude)) return null;
  if (form.kind === 'scientific') {
    return (sign + form.before + scientificText(magnitude, form.decimals, separators)).trim();
  }
  const exact = power === 0 && (form.kind === 'filled' || form.decimals === 0) ? digits : undefined;
  let text: string;
  if (!exact && magnitude >= MAX_PLAIN) text = String(magnitude).replace('.', separators.decimal);
  else if (form.kind === 'filled') text = filledText(form, exact ?? roundedText(magnitude, 0));
  else text = plainText(form, exact ?? roundedText(magnitude, form.decimals), separators);
  const hasSign = sign && (form.kind === 'filled' || /[1-9]/.test(text));
  return ((hasSign ? sign : '') + form.before + text + form.after).trim();
}

/** Multiplies by a power of ten in decimal: 0.285 becomes 28.5, not 28.499999999999996. */
function shifted(value: number, power: number): number {
  if (power === 0) return value;
  const text = String(value);
  const at = text.indexOf('e');
  return Number(
    at < 0 ? `${text}e${power}` : `${text.slice(0, at)}e${Number(text.slice(at + 1)) + power}`,
  );
}

/** Halves go up in decimal, so 1.005 gives 1.01 although its binary value lies just below. */
function roundedText(magnitude: number, decimals: number): string {
  const scaled = Math.round(shifted(magnitude, decimals));
  if (scaled >= MAX_PLAIN) return magnitude.toFixed(decimals);
  if (decimals === 0) return String(scaled);
  const digits = String(scaled).padStart(decimals + 1, '0');
  return `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`;
}

function scientificText(magnitude: number, decimals: number, separators: Separators): string {
  const [mantissa = '', exponent = ''] = magnitude.toExponential(decimals).split('e');
  return `${mantissa.replace('.', separators.decimal)}E${exponent[0]}${exponent.slice(1).padStart(2, '0')}`;
}

/** Fills the pattern from the right; digits that are left over go in front. */
function filledText({ run }: FilledForm, digits: string): string {
  let left = digits.length;
  let text = '';
  for (let at = run.length - 1; at >= 0; at--) {
    const token = run[at]!;
    if (!token.isPlaceholder) text = token.text + text;
    else if (isDigit(token) && left > 0) text = digits[--left] + text;
    else if (token.text === '0') text = `0${text}`;
  }
  return digits.slice(0, left) + text;
}

function plainText(form: PlainForm, digits: string, separators: Separators): string {
  const [whole = '', fraction = ''] = digits.split('.');
  let decimals = fraction.length;
  while (decimals > form.minDecimals && fraction[decimals - 1] === '0') decimals--;
  const padded = (whole === '0' ? '' : whole).padStart(form.minDigits, '0');
  const integer = form.isGrouped ? grouped(padded, separators.group) : padded;
  return decimals > 0 ? integer + separators.decimal + fraction.slice(0, decimals) : integer;
}

function grouped(digits: string, separator: string): string {
  let at = digits.length % 3 || 3;
  let text = digits.slice(0, at);
  for (; at < digits.length; at += 3) text += separator + digits.slice(at, at + 3);
  return text;
}
