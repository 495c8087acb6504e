/** Places the tabs of a one-line paragraph at its tab stops, estimating the text between them. */
import { definedFields } from '#/preview/readers/office/values';
import type { DocRun, TabLayout } from '#/preview/readers/word/blocks';
import type { TabStop } from '#/preview/readers/word/styles/properties';

/**
 * Splits the joined text of the runs at its tabs and walks the segments from left to right. Each
 * segment's length gives an estimated end, and the first stop beyond that, or else a default grid,
 * gives the next position. The last tab's stop also decides the end alignment and the dots.
 */
const MAX_SEGMENTS = 12;
const MAX_POSITION = 600;
const CHAR_WIDTH = 7;
const DEFAULT_STEP = 48;
const END_KINDS = ['right', 'end', 'decimal'];

/** Undefined when the text should simply flow. */
export function tabsOf(
  runs: readonly DocRun[],
  stops: readonly TabStop[],
  indent: number,
  rtl?: boolean,
): TabLayout | undefined {
  const text = runs.map((run) => run.text).join('');
  // The limit is one above the maximum, so that text with too many tabs can be told from text with
  // exactly twelve segments.
  const segments = text.split('\t', MAX_SEGMENTS + 1);
  if (segments.length < 2 || segments.length > MAX_SEGMENTS || text.includes('\n'))
    return undefined;
  const usable = stops
    .filter(({ kind }) => kind !== 'clear' && kind !== 'bar')
    .sort((a, b) => a.at - b.at);
  const at: number[] = [];
  let position = 0;
  let stop: TabStop | undefined;
  for (const segment of segments.slice(0, -1)) {
    const x = position + CHAR_WIDTH * segment.length;
    stop = usable.find((candidate) => candidate.at - indent > x + 1);
    // Stops count from the margin but positions from the indent, hence the subtraction. With no
    // stop left, text ending at 70 goes to (1 + 1) * 48 = 96.
    position = stop ? stop.at - indent : (Math.floor(x / DEFAULT_STEP) + 1) * DEFAULT_STEP;
    at.push(Math.min(position, MAX_POSITION));
  }
  // After the loop, `stop` belongs to the last tab, or is undefined if that tab fell on the
  // default grid.
  const isEnd = stop !== undefined && END_KINDS.includes(stop.kind);
  return definedFields({
    at,
    end: isEnd || undefined,
    dots: (isEnd && stop?.dots) || undefined,
    rtl,
  });
}
