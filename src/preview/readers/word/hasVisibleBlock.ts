/** Tells whether a document shows anything. One made only of shapes doesn't, but isn't empty. */
import type { DocBlock, DocCell, DocLine, DocRun } from './blocks';

const hasText = (runs: DocRun[]) => runs.some(({ text }) => text.trim() !== '');

/**
 * A nested table goes back through `hasVisibleBlock`, so the two functions recurse as deep as the
 * tables do.
 */
const isLineVisible = ({ runs, mark, picture, table }: DocLine) =>
  hasText(runs) || Boolean(mark || picture) || (table !== undefined && hasVisibleBlock([table]));

const isCellVisible = ({ fill, lines }: DocCell) => Boolean(fill) || lines.some(isLineVisible);

export const hasVisibleBlock = (blocks: readonly DocBlock[]): boolean =>
  blocks.some((block) => {
    switch (block.t) {
      case 'p':
        // A list item shows its mark even without text.
        return block.list !== undefined || hasText(block.runs);
      case 'table':
        // A table that isn't `plain` draws lines, so it counts even with empty cells.
        return !block.plain || block.rows.flat().some(isCellVisible);
      case 'zone':
        return hasVisibleBlock(block.blocks);
      case 'break':
        return false;
      default:
        return true;
    }
  });
