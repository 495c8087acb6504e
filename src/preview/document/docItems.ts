/** Turns a document's blocks into the items of a list, and sizes the columns of its tables. */
import { clamp } from '#/base/clamp';
import type { DocBlock, DocLine, DocTable, DocZone } from '#/preview/readers/word/blocks';

export interface DocItem {
  block: Exclude<DocBlock, DocZone>;
  /** Of a piece of a table: the columns of the whole table, and whether it begins or ends it. */
  widths?: number[];
  first?: boolean;
  last?: boolean;
  /** On the first item of the header or the footer. */
  zone?: DocZone['zone'];
  /** On the last item of the header, which the body follows. */
  endsHeader?: boolean;
}

/** Long tables are cut into pieces, so that the list can leave out those that are far away. */
const CHUNK_ROWS = 25;
const MEASURED_ROWS = 50;

export const docItems = (blocks: readonly DocBlock[]): DocItem[] => blocks.flatMap(itemsOf);

function itemsOf(block: DocBlock): DocItem[] {
  if (block.t === 'zone') {
    return docItems(block.blocks).map((item, at, all) => ({
      ...item,
      zone: at === 0 ? block.zone : undefined,
      endsHeader: block.zone === 'header' && at === all.length - 1,
    }));
  }
  if (block.t !== 'table') return [{ block }];
  const widths = tableWidths(block);
  const count = Math.ceil(block.rows.length / CHUNK_ROWS);
  return Array.from({ length: count }, (_, chunk) => ({
    block: { ...block, rows: block.rows.slice(chunk * CHUNK_ROWS, (chunk + 1) * CHUNK_ROWS) },
    widths,
    first: chunk === 0,
    last: chunk === count - 1,
  }));
}

const lengthOf = ({ mark, runs }: DocLine) =>
  runs.reduce((sum, { text }) => sum + text.length, mark ? mark.length + 1 : 0);

/** In px: the saved widths when there is one for every column, otherwise an estimate. */
export function tableWidths({ rows, widths }: DocTable): number[] {
  const spanned = rows.map((row) => row.reduce((sum, { span = 1 }) => sum + span, 0));
  const count = Math.max(0, ...spanned);
  if (widths && widths.length >= count) {
    return widths.map((width) => clamp(Math.round(width * 0.8), 44, 240));
  }
  const characters = new Array<number>(count).fill(4);
  for (const row of rows.slice(0, MEASURED_ROWS)) {
    let column = 0;
    for (const { span = 1, lines } of row) {
      if (span === 1) characters[column] = Math.max(characters[column]!, ...lines.map(lengthOf));
      column += span;
    }
  }
  return characters.map((length) => Math.min(220, 26 + 7.6 * length));
}
