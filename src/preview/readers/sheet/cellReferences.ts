/** References such as "B3" and "A1:C9". Sheet rows count from 1 and sheet columns from 0. */
export interface SheetArea {
  r1: number;
  c1: number;
  r2: number;
  c2: number;
}

export const SHEET_ROWS = 1_048_576;
export const SHEET_COLUMNS = 16_384;
const MAX_AREAS = 20;
const AREA = /^\$?([A-Z]{1,3})\$?(\d{1,7})(?::\$?([A-Z]{1,3})\$?(\d{1,7}))?$/;
const LETTER_A = 0x41;

/** The column of the capitals that begin a reference; -1 when there are none. */
export function columnOf(reference: string): number {
  let column = 0;
  for (let at = 0; at < 4; at++) {
    const letter = reference.charCodeAt(at) - LETTER_A;
    if (!(letter >= 0 && letter < 26)) break;
    column = column * 26 + letter + 1;
  }
  return column - 1;
}

export function columnLetters(column: number): string {
  const last = String.fromCharCode(LETTER_A + (column % 26));
  return column < 26 ? last : columnLetters(Math.floor(column / 26) - 1) + last;
}

/** Reads a list of cells and ranges; pieces that are neither are skipped. */
export function areasOf(references = ''): SheetArea[] {
  return references.split(/\s+/, MAX_AREAS).flatMap((reference) => {
    const [, from, fromRow, to = from, toRow = fromRow] = AREA.exec(reference) ?? [];
    if (!from || !to) return [];
    return { r1: Number(fromRow), c1: columnOf(from), r2: Number(toRow), c2: columnOf(to) };
  });
}
