/**
 * Tables as text: CSV, semicolon and tab-separated files, and cells copied from a spreadsheet.
 * One pass over the text, and never more than the caps in memory, however large the file.
 */
import { withoutCutSurrogate } from '#/model/text/cleanText';
import { type DelimitedTable, MAX_TABLE_COLUMNS, MAX_TABLE_ROWS } from './tableCells';

const MAX_CELL = 2000;

export function parseDelimited(
  text: string,
  delimiter = guessDelimiter(text),
  cap = MAX_TABLE_ROWS,
  /** The text is only the beginning of a file: its last line may be half a line. */
  truncated = false,
): DelimitedTable {
  const table = createRows(cap);
  const code = delimiter.charCodeAt(0).toString(16).padStart(4, '0');
  const special = new RegExp(`["\\n\\r\\u${code}]`, 'g');
  let at = 0;
  while (at < text.length && !table.isFull()) {
    special.lastIndex = at;
    const end = special.exec(text)?.index ?? text.length;
    table.add(text, at, end);
    at = end + 1;
    const character = text[end];
    if (character === '"' && table.isCellEmpty()) at = quoted(text, at, table);
    else if (character === '"') table.add(text, end, at);
    else if (character === delimiter) table.endCell();
    else if (character === '\n') table.endRow();
  }
  if (!truncated) table.endLast();
  return table.result(truncated);
}

/** Reads up to the closing quotation mark and returns the index after it. */
function quoted(text: string, from: number, table: Rows): number {
  let at = from;
  for (;;) {
    const found = text.indexOf('"', at);
    const end = found < 0 ? text.length : found;
    table.add(text, at, end);
    if (text[end + 1] !== '"') return end + 1;
    table.add(text, end, end + 1);
    at = end + 2;
  }
}

type Rows = ReturnType<typeof createRows>;

function createRows(cap: number) {
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let isOverflowing = false;
  let isRowClipped = false;
  let narrow: true | undefined;
  let clipped: true | undefined;

  function endCell() {
    if (row.length === MAX_TABLE_COLUMNS) narrow = true;
    else row.push(isOverflowing ? `${withoutCutSurrogate(cell)}\u2026` : cell);
    isRowClipped ||= isOverflowing;
    cell = '';
    isOverflowing = false;
  }

  function endRow() {
    endCell();
    if (row.length > 1 || row[0]) {
      if (isRowClipped && rows.length < cap) clipped = true;
      rows.push(row);
    }
    row = [];
    isRowClipped = false;
  }

  return {
    add(text: string, from: number, to: number) {
      const end = Math.min(to, from + MAX_CELL - cell.length);
      if (end > from) cell += text.slice(from, end);
      if (to > end) isOverflowing = true;
    },
    endCell,
    endRow,
    endLast() {
      if (row.length > 0 || cell) endRow();
    },
    isCellEmpty: () => cell === '',
    isFull: () => rows.length > cap,
    result: (truncated: boolean): DelimitedTable => ({
      rows: rows.slice(0, cap),
      cut: truncated || rows.length > cap,
      ...(narrow && { narrow }),
      ...(clipped && { clipped }),
    }),
  };
}

/** The separator that the first line has most of, outside quotation marks. */
function guessDelimiter(text: string): string {
  const counts = { ',': 0, ';': 0, '\t': 0 };
  let isQuoted = false;
  for (let at = 0; at < text.length && (isQuoted || text[at] !== '\n'); at++) {
    const character = text[at]!;
    if (character === '"') isQuoted = !isQuoted;
    else if (!isQuoted && character in counts) counts[character as keyof typeof counts]++;
  }
  if (counts['\t'] > Math.max(counts[','], counts[';'])) return '\t';
  return counts[';'] > counts[','] ? ';' : ',';
}

/** Rows when every line has the same two or more cells, as a spreadsheet copies them. */
export function pastedCells(text: string): string[][] | undefined {
  let end = text.length;
  while (text[end - 1] === '\n') end--;
  const lines = text.slice(0, end).split('\n');
  if (lines.length < 2 || lines.length > MAX_TABLE_ROWS) return undefined;
  const header = lines[0]!.split('\t');
  if (header.length < 2 || header.length > MAX_TABLE_COLUMNS) return undefined;
  if (!header.every((cell) => cell.trim())) return undefined;
  const rows = lines.map((line) => line.split('\t'));
  const isEven = rows.every((row) => row.length === header.length && row[0] !== '');
  return isEven ? rows : undefined;
}
