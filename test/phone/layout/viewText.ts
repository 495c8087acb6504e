/** The text of a native text or field, in the style that React Native gives it on Android. */
import type { ShadowNode } from '../harness/shadowNode';
import { WINDOW } from '../harness/standIn';
import type { Props } from '../harness/view';
import type { Box } from './box';
import { layOutParagraph, type Paragraph } from './paragraph';
import type { TextRun, TextStyle } from './textPieces';

export interface TextOptions {
  /** Shows a text in another language. */
  translate(text: string): string;
  layOutInline(view: ShadowNode): Box;
}

/** Lays the text out in a width given in physical pixels. */
export type TextIn = (maxWidth: number) => Paragraph;

const DEFAULT_FONT_SIZE = 14;
const WEIGHTS: Record<string, number> = { normal: 400, bold: 700 };
/**
 * A nested text takes over these props from the text around it unless it sets them itself. Any
 * other prop stops at its own node.
 */
const INHERITED = [
  ...['fontSize', 'fontWeight', 'fontStyle', 'fontFamily', 'letterSpacing', 'lineHeight', 'color'],
  ...['allowFontScaling', 'maxFontSizeMultiplier', 'textDecorationLine', 'textTransform'],
  'backgroundColor',
];
/** Steps of `adjustsFontSizeToFit`. */
const [SHRINK_STEP, MIN_SHARE] = [0.04, 0.3];

/** As `TextAttributeProps` does: the cap holds for the size of the font only, not for its lines. */
function textStyle(props: Props): TextStyle {
  const isScaled = props.allowFontScaling !== false;
  const scale = WINDOW.scale * (isScaled ? WINDOW.fontScale : 1);
  const fontSize = Number(props.fontSize ?? DEFAULT_FONT_SIZE);
  const cap = Number(props.maxFontSizeMultiplier ?? 0);
  // A cap below 1 counts as none, and one at or above the user's font scale changes nothing. With
  // a window scale of 3, a font scale of 2 and a cap of 1.5, size 14 becomes 63 pixels instead of
  // 84, while the line height is still multiplied by 6.
  const isCapped = isScaled && cap >= 1 && cap < WINDOW.fontScale;
  const weight = String(props.fontWeight ?? 'normal');
  // The size is rounded up to whole pixels. The small subtraction keeps rounding noise such as
  // 42.0000001 at 42, while 36.75 still becomes 37.
  return {
    size: Math.ceil(fontSize * (isCapped ? WINDOW.scale * cap : scale) - 1e-3),
    weight: WEIGHTS[weight] ?? Number(weight),
    italic: props.fontStyle === 'italic',
    mono: String(props.fontFamily).includes('mono'),
    letterSpacing: Number(props.letterSpacing ?? 0) * scale,
    lineHeight: props.lineHeight ? Number(props.lineHeight) * scale : undefined,
    color: props.color,
    background: props.backgroundColor,
    decoration: props.textDecorationLine,
  };
}

/**
 * Flattens nested texts into one list in reading order. Each level passes its resolved props down,
 * so the nearest text that sets a style wins.
 */
function runsOf(node: ShadowNode, inherited: Props, options: TextOptions): TextRun[] {
  const props = { ...inherited };
  for (const name of INHERITED) props[name] = node.props[name] ?? inherited[name];
  const style = textStyle(props);
  return node.children.flatMap((child): TextRun[] => {
    if (child.type === 'RCTVirtualText') return runsOf(child, props, options);
    // Any other view takes the place of one character, so its run isn't empty and its width comes
    // from the box in `inline`.
    if (child.type !== 'RCTRawText') {
      return [{ text: '\ufffc', style, inline: options.layOutInline(child) }];
    }
    // Translation comes before the change to capitals, so `translate` gets the text as the app
    // wrote it.
    const text = options.translate(String(child.props.text));
    return [{ text: props.textTransform === 'uppercase' ? text.toUpperCase() : text, style }];
  });
}

/** A field shows its text, or else its placeholder. */
function fieldRuns(node: ShadowNode, options: TextOptions): TextRun[] {
  const { props } = node;
  const style = textStyle({ ...props, backgroundColor: undefined });
  // The text can come from the `text` prop and from children. Empty runs are dropped, so an empty
  // field falls through to its placeholder.
  const runs = [{ text: String(props.text ?? ''), style }, ...runsOf(node, {}, options)];
  const filled = runs.filter(({ text }) => text);
  if (filled.length > 0) return filled;
  const placeholder = options.translate(String(props.placeholder ?? ''));
  return [{ text: placeholder, style: { ...style, color: props.placeholderTextColor } }];
}

/** The largest font with which everything fits. */
function shrinkToFit(runs: TextRun[], layOut: (runs: TextRun[]) => Paragraph): Paragraph {
  let paragraph = layOut(runs);
  // The shares go 0.96, 0.92 and so on, down to about 0.32. If the text still doesn't fit then,
  // the last and smallest attempt is returned.
  for (let share = 1 - SHRINK_STEP; share > MIN_SHARE; share -= SHRINK_STEP) {
    if (!paragraph.isShortened && !paragraph.brokenWord) break;
    // Each try starts from the original runs, so the rounding down doesn't add up: size 40 at 0.96
    // gives 38. Only the font size shrinks; line height and letter spacing stay.
    const shrink = ({ style, ...run }: TextRun) => ({
      ...run,
      style: { ...style, size: Math.floor(style.size * share) },
    });
    paragraph = layOut(runs.map(shrink));
  }
  return paragraph;
}

export function viewText(node: ShadowNode, options: TextOptions): TextIn {
  const { props } = node;
  const isField = node.type === 'AndroidTextInput';
  const isSingleLineField = isField && !props.multiline;
  // Only the outermost text loses its background here; nested texts keep theirs. The node is
  // copied, so the original stays unchanged.
  const withoutBackground = { ...node, props: { ...props, backgroundColor: undefined } };
  // The runs are made once, when `viewText` is called, so a new width doesn't translate the text
  // or lay out inline views again.
  const runs = isField ? fieldRuns(node, options) : runsOf(withoutBackground, {}, options);
  const limits = {
    maxLines: isField ? 0 : Number(props.numberOfLines ?? 0),
    hasEllipsis: props.ellipsizeMode !== 'clip',
  };
  // Paragraphs by width, so that asking again for the same width costs nothing.
  const known = new Map<number, Paragraph>();
  return (maxWidth) => {
    // A field with a single line never wraps. All its widths become the same key, so it is laid
    // out once.
    const width = isSingleLineField ? Number.POSITIVE_INFINITY : maxWidth;
    let paragraph = known.get(width);
    if (!paragraph) {
      const layOut = (some: TextRun[]) => layOutParagraph(some, textStyle(props), width, limits);
      paragraph = props.adjustsFontSizeToFit ? shrinkToFit(runs, layOut) : layOut(runs);
      known.set(width, paragraph);
    }
    return paragraph;
  };
}
