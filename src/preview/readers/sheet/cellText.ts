/** The text that a cell shows, from its stored value and its number format. */
import { DAY_MS } from '#/base/time';
import { formatSheetNumber, type NumberSetting } from '#/preview/readers/formats/formatSheetNumber';
import type { NumberFormat } from '#/preview/readers/formats/numberFormat';
import type { SharedStrings } from './sharedStrings';
import type { WorkbookStyles } from './styles/readStyles';

/** What all sheets of a workbook share. */
export interface WorkbookContext extends NumberSetting {
  styles: WorkbookStyles;
  strings: SharedStrings;
}

export interface StoredCell {
  type: string;
  value: string;
  /** The cell has a value element, even if an empty one. */
  hasValue: boolean;
  formula: string;
}

const INTEGER = /^-?\d+$/;
/** More digits than a number holds: an account or card number. */
const LONG_INTEGER = /^-?(\d{16,100})$/;
const SIGNIFICANT_DIGITS = 15;
const ISO_DATE = /^(\d{4}-\d\d-\d\d)?T?(\d\d:\d\d:\d\d(?:\.\d{3})?)?\d*Z?$/;

/** The text of a cell that holds no number. */
export function storedText(
  { type, value, hasValue, formula }: StoredCell,
  book: WorkbookContext,
): string {
  if (value === '') {
    // A formula may have computed the empty text; only one that was never computed shows itself.
    const isComputed = type === 'str' && hasValue;
    return formula && !isComputed ? `=${formula}` : '';
  }
  if (type === 's') return book.strings.texts[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  return unescaped(value);
}

/** Office programs write the characters that XML can't hold as "_x000D_". */
export function unescaped(text: string): string {
  if (!text.includes('_x')) return text;
  return text.replace(/_x000D_(?=\n)|_x([\dA-F]{4})_/g, (_, hex = '0') => {
    const code = Number.parseInt(hex, 16);
    if (code === 10 || code === 13) return '\n';
    return code < 32 && code !== 9 ? '' : String.fromCharCode(code);
  });
}

/** The serial number of a date that a file of the strict form stores as ISO 8601 text. */
export function isoSerial(value: string, { is1904 }: WorkbookContext): number | undefined {
  const [, day, time] = ISO_DATE.exec(value) ?? [];
  if (!day && !time) return undefined;
  const dayMs = day ? Date.parse(`${day}T00:00:00Z`) - Date.UTC(1899, 11, 30) : 0;
  const timeMs = time ? Date.parse(`1970-01-01T${time}Z`) : 0;
  const serial = (dayMs + timeMs) / DAY_MS - (day && is1904 ? 1462 : 0);
  // Serials don't count the days before March 1900 correctly, so those stay as written.
  return dayMs >= (day ? 61 * DAY_MS : 0) && serial >= 0 ? serial : undefined;
}

export function numberText(
  number: number,
  stored: string,
  format: NumberFormat | undefined,
  book: WorkbookContext,
): string {
  if (format) {
    const digits = stored.length > SIGNIFICANT_DIGITS ? LONG_INTEGER.exec(stored)?.[1] : undefined;
    const text = formatSheetNumber(number, format, book, digits);
    if (text !== null) return text;
  }
  if (INTEGER.test(stored)) return stored;
  const rounded =
    stored.length > SIGNIFICANT_DIGITS ? Number(number.toPrecision(SIGNIFICANT_DIGITS)) : number;
  return String(rounded).replace('.', book.separators.decimal);
}
