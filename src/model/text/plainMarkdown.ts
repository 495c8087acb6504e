/** A message text without its marks, for places that show one plain text. */
import { plainInline, plainNodes } from './inlineMarkdown';
import { type ListBlock, type MarkdownBlock, parseMarkdown } from './markdown';

/**
 * A cheap test that spares most plain text the parser. Text with none of these characters is
 * returned unchanged, so a mark written with other characters would stay visible unless it is
 * added here.
 */
const MAY_HOLD_MARKS = /[*_~`>|]|\[[ xX]\]/;

export const plainMarkdown = (text: string) =>
  MAY_HOLD_MARKS.test(text) ? parseMarkdown(text).map(plainBlock).join('\n') : text;

function plainBlock(block: MarkdownBlock): string {
  switch (block.t) {
    case 'code':
      return block.v;
    case 'table':
      return block.rows.map((row) => row.map(plainInline).join(' \u00b7 ')).join('\n');
    case 'list':
      return plainList(block);
    default:
      return plainNodes(block.children);
  }
}

function plainList({ items, checks, ordered, start }: ListBlock): string {
  const bullet = (index: number) => (ordered ? `${start + index}.` : '\u2022');
  const box = (isTicked: boolean) => (isTicked ? '\u2611' : '\u2610');
  return items
    .map((item, index) => {
      // `undefined` means that the item has no box, whereas `false` is an unticked one, so a truth
      // test would mix them up. Without a box, the second item of a list that starts at 3 gets
      // "4.".
      const check = checks?.[index];
      return `${check === undefined ? bullet(index) : box(check)} ${plainNodes(item)}`;
    })
    .join('\n');
}
