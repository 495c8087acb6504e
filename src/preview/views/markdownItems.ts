/** Turns a markdown file into the items of a list, none of which is slow to render. */
import { sumOf } from '#/base/lists';
import type { BlockRange } from '#/model/messages/messageBlocks';
import { type InlineNode, parseInline } from '#/model/text/inlineMarkdown';
import { type MarkdownBlock, parseMarkdown } from '#/model/text/markdown';
import { rangesOf, textRanges, textWeight } from '#/preview/listPieces';

/**
 * A text is split into items that each carry a weight, an estimate of the work to render them. A
 * text within the length limit is parsed, and `itemsOf` cuts its blocks by weight into ranges of
 * lines, rows or entries. A longer text, or one where a single item stays too heavy, falls back to
 * unformatted pieces of the source.
 */
export interface MarkdownItem {
  /** A string is a piece of a text that is shown as it is written. */
  content: MarkdownBlock | string;
  /**
   * Set when a block is cut into several ranges that share the same `content`. Blocks in one piece
   * lack it, and so do those of the `default` case, whose pieces get a content of their own.
   */
  range?: BlockRange;
  /** It goes on where the item before it ends. */
  isContinued?: boolean;
  weight: number;
}

const MAX_FORMATTED = 200_000;
/** A single line or row can't be cut. No real text has this much formatting in one. */
const MAX_ITEM_WEIGHT = 5000;

/**
 * The fallback applies to the whole text: one item above the limit turns every item into plain
 * text, not just that one.
 */
export function markdownItems(text: string): MarkdownItem[] {
  if (text.length <= MAX_FORMATTED) {
    const items = parseMarkdown(text, { headings: true, max: MAX_FORMATTED }).flatMap(itemsOf);
    if (items.every(({ weight }) => weight <= MAX_ITEM_WEIGHT)) return items;
  }
  return textRanges(text).map(({ from, to }) => {
    const content = text.slice(from, to);
    return { content, isContinued: from > 0, weight: 1 + textWeight(content) };
  });
}

/**
 * Each node counts 1, plus its text or its children. A node that holds a single text node
 * therefore weighs 2 plus the weight of that text.
 */
const spansWeight = (nodes: readonly InlineNode[]): number =>
  sumOf(
    nodes.map((node) => 1 + ('children' in node ? spansWeight(node.children) : textWeight(node.v))),
  );

function itemsOf(block: MarkdownBlock): MarkdownItem[] {
  const inRanges = (ranges: BlockRange[], weightOf: (range: BlockRange) => number) =>
    ranges.map((range) => ({
      content: block,
      range: ranges.length > 1 ? range : undefined,
      isContinued: range.from > 0,
      weight: weightOf(range),
    }));
  // A range indexes into `weights`, with `to` excluded. If weights of 10, 20 and 30 are cut into 0
  // to 2 and 2 to 3, the two items weigh 30 each.
  const byWeight = (weights: number[]) =>
    inRanges(rangesOf(weights), ({ from, to }) => sumOf(weights.slice(from, to)));

  switch (block.t) {
    case 'heading':
      return byWeight([spansWeight(block.children)]);
    case 'code':
      return inRanges(
        textRanges(block.v),
        ({ from, to }) => 8 + textWeight(block.v.slice(from, to)),
      );
    case 'list':
      return byWeight(block.items.map((item) => 4 + spansWeight(item)));
    case 'table': {
      // Every row is charged for the columns of the widest one, even if it has fewer cells. In a
      // table of 3 columns, a row starts at 6.
      const columns = block.rows.reduce((most, row) => Math.max(most, row.length), 0);
      return byWeight(block.rows.map((row) => 2 * columns + spansWeight(row.flatMap(parseInline))));
    }
    default: {
      // These blocks are cut at line breaks, and each piece becomes a smaller block of the same
      // type. A break is put before every line and the first one is dropped again, so lines `a`
      // and `b` become `a`, break, `b`.
      const lines = linesOf(block.children);
      return byWeight(lines.map((line) => 1 + spansWeight(line))).map(({ range, ...item }) => {
        if (!range) return item;
        const children = lines.slice(range.from, range.to).flatMap((line) => [BREAK, ...line]);
        return { ...item, content: { t: block.t, children: children.slice(1) } };
      });
    }
  }
}

const BREAK: InlineNode = { t: 'text', v: '\n' };

/**
 * Splits only at line breaks in top-level text nodes; one inside a nested node stays within its
 * line. Empty strings aren't pushed, but their line is kept: `a\n\nb` gives `[a]`, `[]`, `[b]`.
 * Without any nodes the result is one empty line.
 */
function linesOf(nodes: readonly InlineNode[]): InlineNode[][] {
  const lines: InlineNode[][] = [[]];
  for (const node of nodes) {
    if (node.t !== 'text') lines.at(-1)!.push(node);
    else {
      node.v.split('\n').forEach((v, at) => {
        if (at > 0) lines.push([]);
        if (v) lines.at(-1)!.push({ t: 'text', v });
      });
    }
  }
  return lines;
}
