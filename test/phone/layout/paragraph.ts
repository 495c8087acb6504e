/**
 * Lays out a text as Android does with React Native's styles: lines break between words, font sizes
 * and line heights are whole pixels, and the font's own padding lies above and below.
 * All sizes are physical pixels.
 */
import { WINDOW } from '../harness/standIn';
import {
  endOf,
  splitWords,
  type TextPiece,
  type TextRun,
  type TextStyle,
  widthOf,
  withoutEndSpaces,
} from './textPieces';

export interface TextLine {
  pieces: TextPiece[];
  width: number;
  top: number;
  /**
   * Measured from the top of the whole text, like `top`, and not from the top of the line.
   */
  baseline: number;
}

export interface Paragraph {
  lines: TextLine[];
  width: number;
  height: number;
  /** The width without any line break. */
  naturalWidth: number;
  /** Some of the text is left out. */
  isShortened: boolean;
  /** A word that is wider than the text, and so is broken anywhere. */
  brokenWord?: string;
}

export interface ParagraphOptions {
  /** 0 is without a limit. */
  maxLines: number;
  hasEllipsis: boolean;
}

/** Roboto's, in units of the font size. */
const FONT = { ascent: 0.92773438, descent: 0.24414062, top: 1.0561523, bottom: 0.27099609 };
/** Rounding must not wrap a text that has just fitted. */
const SLACK = 0.5;

const measure = (run: TextRun) => widthOf(run, WINDOW.scale);

/**
 * Fills rows greedily, word by word. Spaces at the end of a word don't count when it is fitted,
 * but are added with it: with a room of 100 and a row that ends at 60, a word of 40 plus a space
 * of 4 stays, and the row reaches 104. trimEnd takes such spaces off the shown rows later.
 */
function breakLines(runs: TextRun[], room: number) {
  const rows: TextPiece[][] = [[]];
  let brokenWord: string | undefined;
  function add(run: TextRun) {
    const row = rows.at(-1)!;
    const last = row.at(-1);
    const width = measure(run);
    // Neighbours join into one piece only if they share the same style object. Views within the
    // text always stay pieces of their own.
    if (!last || run.inline || last.inline || last.style !== run.style) {
      row.push({ ...run, x: endOf(row), width });
    } else {
      last.text += run.text;
      last.width += width;
    }
  }
  function addWord(word: TextRun) {
    const visibleWidth = measure({ ...word, text: withoutEndSpaces(word.text) });
    // An empty row is never left behind for a new one, because a word too wide for it wouldn't fit
    // the next row either.
    const isNewRowNeeded = () =>
      endOf(rows.at(-1)!) > 0 && endOf(rows.at(-1)!) + visibleWidth > room;
    if (isNewRowNeeded()) rows.push([]);
    if (visibleWidth <= room || word.inline) return add(word);
    if (word.text.trim().length > 1) brokenWord ??= word.text.trim();
    for (const text of word.text) {
      const letter = { ...word, text };
      const end = endOf(rows.at(-1)!);
      // Spaces don't begin a row here, even when they stick out.
      if (end > 0 && text.trim() && end + measure(letter) > room) rows.push([]);
      add(letter);
    }
  }
  for (const run of runs) {
    for (const text of run.inline ? [run.text] : splitWords(run.text)) {
      if (text === '\n') rows.push([]);
      else addWord({ ...run, text });
    }
  }
  return { rows, brokenWord };
}

function naturalWidthOf(runs: TextRun[]): number {
  let widest = 0;
  let width = 0;
  for (const run of runs) {
    for (const [index, text] of run.text.split('\n').entries()) {
      // The width runs on from one run to the next and starts again only at a line break within
      // the text.
      if (index > 0) width = 0;
      width += measure({ ...run, text });
      widest = Math.max(widest, width);
    }
  }
  return widest;
}

/** Fills the last line letter by letter, also with the words that would have followed. */
function withEllipsis(rows: TextPiece[][], room: number, style: TextStyle): TextPiece[] {
  const dots = measure({ text: '…', style });
  const row: TextPiece[] = [];
  for (const piece of rows.flat()) {
    for (const text of piece.inline ? [piece.text] : piece.text) {
      const letter = { ...piece, text };
      const width = measure(letter);
      const x = endOf(row);
      // Stops at the first letter that would leave no room for the dots. With a room of 100 and
      // dots of 10, a letter of 8 at 80 still fits (98), but the next one at 88 doesn't (106), so
      // the dots go to 88.
      if (x + width + dots > room) return [...row, { text: '…', style, x, width: dots }];
      const last = row.at(-1);
      if (last && !last.inline && !piece.inline && last.style === piece.style) {
        row[row.length - 1] = { ...last, text: last.text + text, width: last.width + width };
      } else row.push({ ...letter, x, width });
    }
  }
  return [...row, { text: '…', style, x: endOf(row), width: dots }];
}

function trimEnd(row: TextPiece[]): TextPiece[] {
  const last = row.at(-1);
  if (!last || last.inline) return row;
  const text = withoutEndSpaces(last.text);
  if (text === last.text) return row;
  const before = row.slice(0, -1);
  // A piece of nothing but spaces is dropped, and the piece before it is trimmed in turn.
  return text ? [...before, { ...last, text, width: measure({ ...last, text }) }] : trimEnd(before);
}

function lineMetrics({ style, inline }: TextRun, isFirst: boolean, isLast: boolean) {
  if (inline) return { above: inline.height * WINDOW.scale, below: 0 };
  const ascent = Math.round(FONT.ascent * style.size);
  const descent = Math.round(FONT.descent * style.size);
  if (style.lineHeight !== undefined) {
    const leading = Math.ceil(style.lineHeight) - ascent - descent;
    // The two halves add up to the whole leading, also when it is odd or negative. Size 14 has an
    // ascent of 13 and a descent of 3; a line height of 19 leaves 3, which gives 15 above and 4
    // below.
    return { above: ascent + Math.ceil(leading / 2), below: descent + Math.floor(leading / 2) };
  }
  return {
    above: isFirst ? Math.ceil(FONT.top * style.size) : ascent,
    below: isLast ? Math.ceil(FONT.bottom * style.size) : descent,
  };
}

export function layOutParagraph(
  runs: TextRun[],
  base: TextStyle,
  maxWidth: number,
  { maxLines, hasEllipsis }: ParagraphOptions,
): Paragraph {
  const room = maxWidth + SLACK;
  const { rows, brokenWord } = breakLines(runs, room);
  const isShortened = maxLines > 0 && rows.length > maxLines;
  const shown = (isShortened ? rows.slice(0, maxLines) : rows).map(trimEnd);
  if (isShortened && hasEllipsis) {
    // The dots look like the end of the last visible row. An empty row has no piece to take a
    // style from, so the text's base style steps in.
    const style = rows[maxLines - 1]!.at(-1)?.style ?? base;
    shown[maxLines - 1] = withEllipsis(rows.slice(maxLines - 1), room, style);
  }
  const emptyLine = { text: '', style: runs[0]?.style ?? base };
  let height = 0;
  const lines = shown.map((pieces, index): TextLine => {
    const metrics = (pieces.length > 0 ? pieces : [emptyLine]).map((piece) =>
      lineMetrics(piece, index === 0, index === rows.length - 1),
    );
    const top = height;
    // Pieces of different sizes share one baseline, so the tallest part above it and the deepest
    // below it set the height.
    const baseline = top + Math.max(...metrics.map(({ above }) => above));
    height = baseline + Math.max(...metrics.map(({ below }) => below));
    return { pieces, width: endOf(pieces), top, baseline };
  });
  const naturalWidth = naturalWidthOf(runs);
  // A text that wraps takes the full width on offer, even if its lines are shorter: a natural
  // width of 250.3 gives 200 when 200.7 is offered, and 251 when the width is infinite.
  const width = Math.min(Math.ceil(naturalWidth), Math.floor(maxWidth));
  return { lines, width, height, naturalWidth, isShortened, brokenWord };
}
