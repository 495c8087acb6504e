/** The text that a cell shows, from its stored value and its number format. */
import { adjustedSerial, END_SERIAL, formatDate } from '#/preview/readers/formats/dateFormat';
import { formatSheetNumber } from '#/preview/readers/formats/formatSheetNumber';
import type { Separators } from '#/preview/readers/formats/separators';
import type { SharedStrings } from './sharedStrings';
import type { NumberShape, WorkbookStyles } from './styles/readStyles';

/** What all sheets of a workbook share. */
export interface WorkbookContext {
  styles: WorkbookStyles;
  strings: SharedStrings;
  separators: Separators;
  /** Dates count from 1904, not from 1900. */
  is1904: boolean;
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
  return value;
}

export function numberText(
  number: number,
  stored: string,
  shape: NumberShape | undefined,
  book: WorkbookContext,
): string {
  if (shape?.date && number >= 0 && number < END_SERIAL) {
    return formatDate(adjustedSerial(number, shape.date, book.is1904), shape.date);
  }
  if (shape?.code) {
    const digits = stored.length > SIGNIFICANT_DIGITS ? LONG_INTEGER.exec(stored)?.[1] : undefined;
    const text = formatSheetNumber(number, shape.code, book.separators, digits);
    if (text !== null) return text;
  }
  if (INTEGER.test(stored)) return stored;
  const rounded =
    stored.length > SIGNIFICANT_DIGITS ? Number(number.toPrecision(SIGNIFICANT_DIGITS)) : number;
  return String(rounded).replace('.', book.separators.decimal);
}
