/** Colours the display rows of a text preview. A line is tokenised only when it is first shown. */
import type { PreviewLine } from '#/model/files/previewLines';
import { type ColorRole, type ColorSpan, highlight, syntaxOf } from './highlight';

export type DiffKind = 'at' | 'add' | 'del' | null;

export interface RowColors {
  /** The spans of the whole line that the row is a piece of. */
  spans: readonly ColorSpan[];
  /** Where the row begins in its line. */
  from: number;
  diff: DiffKind;
}

export const SYNTAX_COLORS: Record<'light' | 'dark', Record<ColorRole, string>> = {
  light: {
    key: '#1d4ed8',
    str: '#15803d',
    num: '#b45309',
    word: '#7e22ce',
    com: '#64748b',
    tag: '#be123c',
    attr: '#0e7490',
  },
  dark: {
    key: '#93c5fd',
    str: '#86efac',
    num: '#fcd34d',
    word: '#d8b4fe',
    com: '#94a3b8',
    tag: '#fda4af',
    attr: '#67e8f9',
  },
};

const FILE_HEADER = /^(\+\+\+|---)( |$)/;

export function diffKind(line: string): DiffKind {
  if (line.startsWith('@@')) return 'at';
  if (FILE_HEADER.test(line)) return null;
  if (line.startsWith('+')) return 'add';
  return line.startsWith('-') ? 'del' : null;
}

export function lineColors(text: string, fileName: string) {
  const kind = syntaxOf(fileName);
  const lines = kind ? text.split('\n') : [];
  const spansByLine = new Map<number, ColorSpan[]>();
  return (row: Pick<PreviewLine, 'key'>): RowColors => {
    const [number = 1, from = 0] = row.key.split(':').map(Number);
    const line = lines[number - 1] ?? '';
    const spans = spansByLine.get(number) ?? highlight(line, fileName);
    spansByLine.set(number, spans);
    return { spans, from, diff: kind === 'diff' ? diffKind(line) : null };
  };
}

/** Cuts the pieces of one row at the spans' borders. `from` is where the row begins in its line. */
export function paint<Piece extends { text: string }>(
  pieces: readonly Piece[],
  spans: readonly ColorSpan[],
  from: number,
): readonly (Piece & { t?: ColorRole })[] {
  if (spans.length === 0) return pieces;
  const painted: (Piece & { t?: ColorRole })[] = [];
  let next = 0;
  let at = from;
  for (const piece of pieces) {
    const start = at;
    const end = start + piece.text.length;
    while (at < end) {
      while (next < spans.length && spans[next]!.to <= at) next++;
      const span = spans[next];
      const isInside = span !== undefined && span.from <= at;
      const to = Math.min(end, isInside ? span.to : (span?.from ?? end));
      const text = piece.text.slice(at - start, to - start);
      painted.push({ ...piece, text, t: isInside ? span.t : undefined });
      at = to;
    }
  }
  return painted;
}
