/** Turns a document's blocks into the items of a list, none of which is slow to render. */
import { sumOf } from '#/base/lists';
import { rangesOf, textWeight } from '#/preview/listPieces';
import type { DocBlock, DocTable, DocZone } from '#/preview/readers/word/blocks';
import { lineWeight, type TablePiece, tablePieces, tableWeight } from './tablePieces';

export interface DocItem {
  block: Exclude<DocBlock, DocZone | DocTable> | TablePiece;
  /** On all pieces of a notes section but the first, which has the title. */
  isContinued?: boolean;
  /** On the first item of the header or the footer. */
  zone?: DocZone['zone'];
  /** On the last item of the header, which the body follows. */
  endsHeader?: boolean;
}

export const docItems = (blocks: readonly DocBlock[]): DocItem[] => blocks.flatMap(itemsOf);

const noteWeight = ({ text }: { text: string }) => 3 + textWeight(text);

function itemsOf(block: DocBlock): DocItem[] {
  switch (block.t) {
    case 'zone':
      return docItems(block.blocks).map((item, at, all) => ({
        ...item,
        zone: at === 0 ? block.zone : undefined,
        endsHeader: block.zone === 'header' && at === all.length - 1,
      }));
    case 'table':
      return tablePieces(block).map((piece) => ({ block: piece }));
    case 'notes':
      return rangesOf(block.notes.map(noteWeight)).map(({ from, to }) => ({
        block: { ...block, notes: block.notes.slice(from, to) },
        isContinued: from > 0,
      }));
    default:
      return [{ block }];
  }
}

export function itemWeight({ block }: DocItem): number {
  switch (block.t) {
    case 'p':
      return lineWeight(block);
    case 'picture':
      return lineWeight({ runs: [], picture: block });
    case 'table':
      return tableWeight(block);
    case 'notes':
      return sumOf(block.notes.map(noteWeight));
    case 'break':
      return 1;
  }
}
