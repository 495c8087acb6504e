/** Draws a paragraph line by line where the layout has put it. */
import { WINDOW } from '../harness/standIn';
import { type Box, isFieldBox } from '../layout/box';
import type { TextLine } from '../layout/paragraph';
import type { TextPiece } from '../layout/textPieces';
import { cssColor, escapeHtml, placedHtml } from './css';

/** Roboto's, in units of the font size. */
const [ASCENT, LINE_HEIGHT] = [0.927734, 1.171875];

/**
 * Layout measures are in physical pixels and are divided by the scale. CSS places the top of the
 * text, not its baseline, so the ascent is subtracted: at size 16 and a baseline of 20 dp, the top
 * is 20 - 14.84 = 5.16. An inline piece draws nothing here.
 */
function pieceHtml({ text, style, x, inline }: TextPiece, { baseline }: TextLine): string {
  if (inline) return '';
  const size = style.size / WINDOW.scale;
  const css = {
    left: x / WINDOW.scale,
    top: baseline / WINDOW.scale - ASCENT * size,
    font: `${style.italic ? 'italic ' : ''}${style.weight} ${size}px/${LINE_HEIGHT} ${style.mono ? 'PhoneMono' : 'Phone'}`,
    color: cssColor(style.color) ?? '#000',
    'white-space': 'pre',
    'letter-spacing': style.letterSpacing / WINDOW.scale,
    background: cssColor(style.background),
    'text-decoration': style.decoration,
  };
  return placedHtml(css, escapeHtml(text));
}

/** The empty space before a line, in dp. */
export function lineIndent({ props, width, padding }: Box, line: TextLine): number {
  // A box 200 wide with paddings of 10 and a line of 300 pixels at scale 2 leaves 180 - 150 = 30,
  // so a centred line starts at 15.
  const free = width - padding.left - padding.right - line.width / WINDOW.scale;
  if (props.textAlign === 'center') return free / 2;
  return props.textAlign === 'right' ? free : 0;
}

/** The empty space above a text. It is negative where a field is too low for its text. */
export function textTop(box: Box): number {
  // The box must have a paragraph. `lookFaults` uses this and `lineIndent` too, so a change here
  // moves both the drawing and the places where faults are found.
  const { props, height, padding, paragraph } = box;
  const free = height - padding.top - padding.bottom - paragraph!.height / WINDOW.scale;
  const isSingleLineField = isFieldBox(box) && !props.multiline;
  const place = props.textAlignVertical ?? (isSingleLineField ? 'center' : 'top');
  // Only a single-line field may go negative: a text of 24 in a height of 20 starts at -2 and
  // loses as much above as below. Other texts that are too high start at 0 and run over the
  // bottom.
  if (place === 'center') return isSingleLineField ? free / 2 : Math.max(0, free / 2);
  return place === 'bottom' ? Math.max(0, free) : 0;
}

export function textHtml(box: Box): string {
  const { padding, width, height } = box;
  // Baselines count from the top of the whole paragraph, so every line gets the same top and only
  // the indent differs.
  const lines = box.paragraph!.lines.map((line) => {
    const pieces = line.pieces.map((piece) => pieceHtml(piece, line));
    return placedHtml({ left: lineIndent(box, line), top: textTop(box) }, pieces.join(''));
  });
  // Only a field cuts off its text at the padding. Other texts get no size, so letters that run
  // out of the box stay visible unless a view around them clips.
  const place = {
    left: padding.left,
    top: padding.top,
    ...(isFieldBox(box) && {
      width: width - padding.left - padding.right,
      height: height - padding.top - padding.bottom,
      overflow: 'hidden',
    }),
  };
  return placedHtml(place, lines.join(''));
}
