/** The ways in which a previewed file can be looked at, and folding of its indented lines. */
import type { PreviewLine } from './previewLines';
import { previewKind } from './previewText';

export type PreviewView =
  'raw' | 'pretty' | 'compact' | 'table' | 'formatted' | 'image' | 'formula' | 'diagram';

/** Index of a row that opens a fold, to the first row after the fold. */
export type FoldMap = ReadonlyMap<number, number>;

/** The first view is the default. */
export function previewViews(fileName: string): PreviewView[] {
  const kind = previewKind(fileName);
  const ends = (...endings: string[]) =>
    endings.some((ending) => fileName.toLowerCase().endsWith(`.${ending}`));
  if (ends('svg')) return ['image', 'pretty', 'raw'];
  if (ends('math')) return ['formula', 'raw'];
  if (ends('mmd')) return ['diagram', 'raw'];
  if (kind === 'json' || kind === 'xml') return ['pretty', 'compact', 'raw'];
  if (ends('csv', 'tsv')) return ['table', 'raw'];
  if (ends('jsonl', 'ndjson')) return ['pretty', 'raw'];
  if (kind === 'xlsx') return ['table'];
  return kind === 'docx' || ends('md', 'markdown') ? ['formatted', 'raw'] : ['raw'];
}

/** A line opens a fold when the next one is indented more; the fold ends at its own indentation. */
export function foldEnds(rows: readonly PreviewLine[]): FoldMap {
  const ends = new Map<number, number>();
  const open: { row: number; indent: number }[] = [];
  let previous: { row: number; indent: number } | undefined;
  rows.forEach(({ n, text }, row) => {
    if (n === undefined) return;
    const indent = text.length - text.trimStart().length;
    while (open.length > 0 && open.at(-1)!.indent >= indent) ends.set(open.pop()!.row, row);
    if (previous && indent > previous.indent) open.push(previous);
    previous = { row, indent };
  });
  for (const { row } of open) ends.set(row, rows.length);
  return ends;
}

/** The rows that stay in sight while some are folded. */
export function unfolded(
  rows: readonly PreviewLine[],
  ends: FoldMap,
  folded: ReadonlySet<number>,
): number[] {
  const shown: number[] = [];
  let row = 0;
  while (row < rows.length) {
    const end = folded.has(row) ? ends.get(row) : undefined;
    shown.push(row);
    row++;
    if (end === undefined) continue;
    for (; row < end && rows[row]!.n === undefined; row++) shown.push(row);
    row = end;
  }
  return shown;
}
