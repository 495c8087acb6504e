/** A document as plain text, for copying and finding. */
import type { DocBlock, DocCell, DocLine, DocRun, DocTable } from './blocks';
import { scriptChars } from './text/scriptChars';

/**
 * Zones come back through here for their own blocks. A picture or break gives an empty string,
 * which still takes up a line.
 */
export const documentText = (blocks: readonly DocBlock[]): string =>
  blocks.map(blockText).join('\n');

function blockText(block: DocBlock): string {
  switch (block.t) {
    case 'p': {
      const { list } = block;
      return (list ? `${'  '.repeat(list.level)}${list.mark} ` : '') + runsText(block.runs);
    }
    case 'table':
      return tableText(block);
    case 'zone':
      return documentText(block.blocks);
    case 'notes':
      return block.notes.map(({ mark, text }) => `[${mark}] ${text}`).join('\n');
    default:
      return '';
  }
}

/**
 * Falls back to the run's own text when `v` is unset or `scriptChars` has no result.
 */
const runsText = (runs: DocRun[]) =>
  runs.map(({ text, v }) => (v && scriptChars(text, v)) ?? text).join('');

const tableText = ({ rows }: DocTable): string =>
  rows.map((row) => row.map(cellText).join('\t')).join('\n');

function cellText({ lines, span = 1 }: DocCell): string {
  const text = lines.map(lineText).join(' ');
  // Whitespace holding a newline becomes one space, so a row stays on one line, while tabs from
  // nested tables survive.
  const oneLine = text.replace(/\s+/g, (space) => (space.includes('\n') ? ' ' : space));
  // Padding follows the trim, which would remove it: a span of 3 adds two tabs.
  return oneLine.trim() + '\t'.repeat(span - 1);
}

const lineText = ({ table, mark, runs }: DocLine) =>
  table ? tableText(table) : (mark ? `${mark} ` : '') + runsText(runs);
