/**
 * Splits a text into preview rows and finds search matches in them. All positions are UTF-16
 * offsets into the whole text.
 */
export interface PreviewLine {
  /** Line number and place within the line, as "12:0". */
  key: string;
  /** Only on the first piece of a line. */
  n?: number;
  text: string;
  /** Where the piece begins in the whole text. */
  at: number;
}

export interface MarkedPiece {
  text: string;
  mark?: 'found' | 'current';
}

export const MAX_FINDS = 1000;
const DEFAULT_WIDTH = 2000;
const NOT_ASCII = /[^\p{ASCII}]/u;
const WIDE =
  /[\u1100-\u115f\u2600-\u27bf\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6\u{1f300}-\u{1faff}\u{20000}-\u{3fffd}]/u;

export function previewLines(text: string, width = DEFAULT_WIDTH): PreviewLine[] {
  const rows: PreviewLine[] = [];
  let start = 0;
  text.split('\n').forEach((line, index) => {
    const n = index + 1;
    let offset = 0;
    for (const piece of piecesOf(line, width)) {
      const row = { key: `${n}:${offset}`, text: piece, at: start + offset };
      rows.push(offset === 0 ? { ...row, n } : row);
      offset += piece.length;
    }
    start += line.length + 1;
  });
  return rows;
}

function piecesOf(line: string, width: number): string[] {
  if (line.length <= width && !NOT_ASCII.test(line)) return [line];
  const pieces: string[] = [];
  if (!NOT_ASCII.test(line)) {
    for (let at = 0; at < line.length; at += width) pieces.push(line.slice(at, at + width));
    return pieces;
  }
  let from = 0;
  let at = 0;
  let columns = 0;
  for (const character of line) {
    const needed = character >= '\u1100' && WIDE.test(character) ? 2 : 1;
    if (columns + needed > width && at > from) {
      pieces.push(line.slice(from, at));
      from = at;
      columns = 0;
    }
    columns += needed;
    at += character.length;
  }
  pieces.push(line.slice(from));
  return pieces;
}

/** The offsets of the first 1000 case-insensitive matches. */
export function findAll(text: string, query: string): number[] {
  if (!query) return [];
  const literal = new RegExp(query.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'gi');
  const places: number[] = [];
  for (let found = literal.exec(text); found; found = literal.exec(text)) {
    places.push(found.index);
    if (places.length === MAX_FINDS) break;
  }
  return places;
}

/** Splits one row at the matches that overlap it. */
export function markLine(
  row: PreviewLine,
  finds: readonly number[],
  length: number,
  current: number,
): MarkedPiece[] {
  const end = row.at + row.text.length;
  const pieces: MarkedPiece[] = [];
  let written = row.at;
  const pieceTo = (to: number, mark?: MarkedPiece['mark']) => {
    if (to <= written) return;
    const text = row.text.slice(written - row.at, to - row.at);
    pieces.push(mark ? { text, mark } : { text });
    written = to;
  };
  for (let index = firstFind(finds, row.at - length); finds[index]! < end; index++) {
    const from = finds[index]!;
    pieceTo(from);
    pieceTo(Math.min(from + length, end), index === current ? 'current' : 'found');
  }
  pieceTo(end);
  return pieces;
}

/** The index of the first match after an offset. */
function firstFind(finds: readonly number[], place: number): number {
  let low = 0;
  let high = finds.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (finds[middle]! > place) high = middle;
    else low = middle + 1;
  }
  return low;
}
