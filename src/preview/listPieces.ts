/**
 * Cuts long content into the items of a virtualised list. Content is measured by weight, which is
 * about the number of views and text spans that it takes to render.
 */
import type { BlockRange } from '#/model/messages/messageBlocks';

/** What one list item should weigh at most. */
export const PIECE_WEIGHT = 600;
/** What is rendered in one go, before the screen answers to touches again. */
const BATCH_WEIGHT = 1500;
const FIRST_ITEMS = 20;
const BATCH_ITEMS = 10;
const PIECE_CHARACTERS = 4000;
const PIECE_LINES = 100;

/** Laying out a hundred characters takes about as long as making a view. */
export const textWeight = (text: string) => text.length / 100;

/** Groups neighbours. One that is too heavy by itself gets a range of its own. */
export function rangesOf(
  weights: readonly number[],
  maxWeight = PIECE_WEIGHT,
  maxCount = Infinity,
): BlockRange[] {
  const ranges: BlockRange[] = [];
  let room = 0;
  weights.forEach((weight, at) => {
    const open = ranges.at(-1);
    if (open && weight <= room && at - open.from < maxCount) {
      open.to++;
      room -= weight;
    } else {
      ranges.push({ from: at, to: at + 1 });
      room = maxWeight - weight;
    }
  });
  return ranges;
}

/** Cuts at line breaks where it can. The break between two ranges belongs to neither. */
export function textRanges(text: string): BlockRange[] {
  const ranges: BlockRange[] = [];
  for (let from = 0; ; ) {
    const lines = text.slice(from, from + PIECE_CHARACTERS).split('\n', PIECE_LINES + 1);
    if (text.length - from <= PIECE_CHARACTERS && lines.length <= PIECE_LINES) {
      return [...ranges, { from, to: text.length }];
    }
    const hasBreak = lines.length > 1;
    const to = from + (hasBreak ? lines.slice(0, -1).join('\n').length : cutInLine(lines[0]!));
    ranges.push({ from, to });
    from = hasBreak ? to + 1 : to;
  }
}

/** After the last space, and never between the two halves of an emoji. */
const cutInLine = (line: string) =>
  line.lastIndexOf(' ') + 1 || line.length - Number(/[\ud800-\udbff]$/.test(line));

/** The props of a `FlatList` whose items have these weights. */
export function renderBatches(weights: readonly number[]) {
  const heaviest = weights.reduce((most, weight) => Math.max(most, weight), 1);
  const [first] = rangesOf(weights.slice(0, FIRST_ITEMS), BATCH_WEIGHT);
  return {
    initialNumToRender: first?.to ?? 1,
    maxToRenderPerBatch: Math.max(1, Math.min(BATCH_ITEMS, Math.floor(BATCH_WEIGHT / heaviest))),
    windowSize: 7,
  };
}
