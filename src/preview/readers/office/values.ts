/**
 * Turns attribute texts into values that are safe to hand to a view: finite numbers, well-formed
 * colours and texts of bounded length.
 */
import { MAX_CELL_TEXT } from './limits';

const EMU_PER_PX = 9525;
const MAX_DRAWING_WIDTH = 2000;
const MAX_DRAWING_HEIGHT = 4000;

export interface DrawingSize {
  width: number;
  height: number;
}

export const clip = (text: string, max: number) =>
  text.length > max ? `${text.slice(0, max)}…` : text;

/** Appends a piece to a cell's or note's text, unless that has been clipped already. */
export const appendClipped = (text: string, piece: string) =>
  text.length > MAX_CELL_TEXT ? text : clip(text + piece, MAX_CELL_TEXT);

/** Undefined unless the text is a finite number. */
export function numberOf(text: string | undefined): number | undefined {
  const value = Number(text);
  return Number.isFinite(value) && (value !== 0 || text?.trim()) ? value : undefined;
}

/** For counts and indices: drops any fraction. */
export const integerOf = (text: string | undefined, fallback = 0) =>
  Math.trunc(numberOf(text) ?? fallback);

/** NaN gives `min`. */
export const clampOrMin = (value: number, min: number, max: number) =>
  value > min ? Math.min(value, max) : min;

export const round2 = (value: number) => Math.round(value * 100) / 100;

export const isTrue = (text: string | undefined) => text === '1' || text === 'true';

export const isFalse = (text: string | undefined) => text === '0' || text === 'false';

/** "#" and the digits in lower case, or undefined unless the text is six hexadecimal digits. */
export const hexColor = (digits: string | undefined) =>
  digits !== undefined && /^[\da-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : undefined;

/** A text size as a factor of the body text's size. */
export const sizeFactor = (size: number, base: number) =>
  round2(clampOrMin(size / base, 0.75, 2.5));

/** A factor this close to 1 isn't worth showing. */
export const isNearBodySize = (factor: number) => factor > 0.95 && factor < 1.05;

/** The size in px of an extent given in EMU; undefined unless both sides are above 0. */
export function drawingSize(cx?: string, cy?: string): DrawingSize | undefined {
  const width = Math.min(Math.round((numberOf(cx) ?? 0) / EMU_PER_PX), MAX_DRAWING_WIDTH);
  const height = Math.min(Math.round((numberOf(cy) ?? 0) / EMU_PER_PX), MAX_DRAWING_HEIGHT);
  return width > 0 && height > 0 ? { width, height } : undefined;
}

/** A copy without the undefined fields, so that it can be laid over another record. */
export function definedFields<T extends object>(record: T): T {
  const copy = {} as T;
  for (const key in record) if (record[key] !== undefined) copy[key] = record[key];
  return copy;
}
