/**
 * The styles of message text. They are made once for each theme, side and size, because a thousand
 * rows share them.
 */

import { StyleSheet } from 'react-native';
import type { Theme } from '#/ui/theme/theme';
import { alpha, MONO, radius, space } from '#/ui/theme/tokens';

/**
 * `FoldedText` limits the height to this many body lines, and `MessageText` hands it one line more
 * to draw, so the cut falls inside the drawn text.
 */
export const FOLDED_LINES = 15;
/** The width of a letter in a table cell, as a part of the font size. */
const CELL_LETTER = 0.58;
/**
 * Used by the cell style and, once for each side, by `columnPx`, which must agree or the text gets
 * too little room. Ten characters at size 15 take 10 × 13 × 0.58, rounded to 75, plus 16, which is
 * 91 pixels.
 */
const CELL_PADDING = 8;

/**
 * Size 15 gives 21 pixels, and the 13 of table cells gives 18.
 */
const lineHeightOf = (size: number) => Math.round(size * 1.4);

/** Table columns are measured in characters. */
export const columnPx = (characters: number, size: number) =>
  Math.round(characters * (size - 2) * CELL_LETTER) + 2 * CELL_PADDING;

/**
 * The result may depend on nothing but the three arguments and constants, because `textLook` keeps
 * it and hands it out again.
 */
function createLook(theme: Theme, mine: boolean, size: number) {
  const { c } = theme;
  const ink = c[mine ? 'bubble-out-fg' : 'bubble-in-fg'];
  // In the user's own bubble links have the colour of the text, and only the underline and the
  // weight set them apart.
  const linkInk = mine ? c['bubble-out-fg'] : c.accent;
  // The dark theme's accent has too little contrast on the tint of a code block.
  const buttonInk = mine ? linkInk : c['accent-strong'];
  // Half-transparent black darkens whatever colour the user's own bubble has.
  const tint = mine ? alpha('#000000', 0.2) : c.control;
  const edge = mine
    ? alpha(c['bubble-out-fg'], 0.3)
    : theme.name === 'dark'
      ? c['field-line']
      : c['line-strong'];
  // Not scaled by the system's text size. Code that uses it for a height, such as the fold and the
  // check mark, multiplies it by `fontScale` itself.
  const lineHeight = lineHeightOf(size);
  const codeSize = size - 2.5;
  // `drawSpan` looks up emphasis by the node's type, so those style names must equal the type
  // names. `bold`, `italic` and `strike` set no colour or size, which lets them take both from the
  // text around them, even inside a heading.
  const styles = StyleSheet.create({
    body: { color: ink, fontSize: size, lineHeight },
    aside: { color: ink, fontSize: size, lineHeight, fontStyle: 'italic', opacity: 0.75 },
    bold: { fontWeight: '700' },
    italic: { fontStyle: 'italic' },
    strike: { textDecorationLine: 'line-through' },
    link: { color: linkInk, fontWeight: '500', textDecorationLine: 'underline' },
    mention: { color: mine ? ink : c.accent, fontWeight: '700' },
    inlineCode: { fontFamily: MONO, fontSize: size - 1.5, backgroundColor: tint },
    quote: {
      borderLeftWidth: 3,
      borderLeftColor: mine ? alpha(c['bubble-out-fg'], 0.6) : c.accent,
      borderRadius: 2,
      paddingLeft: space.sm,
      opacity: 0.9,
    },
    code: {
      backgroundColor: tint,
      borderRadius: radius.md,
      paddingHorizontal: 10,
      paddingVertical: space.sm,
      gap: 6,
    },
    codeText: {
      color: ink,
      fontFamily: MONO,
      fontSize: codeSize,
      lineHeight: Math.round(codeSize * 1.45),
    },
    table: {
      borderTopWidth: 1,
      borderLeftWidth: 1,
      borderColor: edge,
      borderRadius: radius.sm,
      overflow: 'hidden',
    },
    headRow: { flexDirection: 'row', backgroundColor: tint },
    row: { flexDirection: 'row' },
    cell: {
      borderRightWidth: 1,
      borderBottomWidth: 1,
      borderColor: edge,
      paddingHorizontal: CELL_PADDING,
      paddingVertical: space.xs,
    },
    cellText: { color: ink, fontSize: size - 2, lineHeight: lineHeightOf(size - 2) },
    headText: {
      color: ink,
      fontSize: size - 2,
      lineHeight: lineHeightOf(size - 2),
      fontWeight: '600',
    },
    more: { color: linkInk, fontSize: size - 1, fontWeight: '700' },
  });
  // The plain values stand beside the styles for what takes a colour or number directly, such as
  // icons, buttons and column widths. Headings shrink by level but stay above body size: at 15
  // they are 20, 18 and 16 pixels, and 16 from there on.
  return {
    ...styles,
    ink,
    linkInk,
    buttonInk,
    tint,
    size,
    lineHeight,
    headings: headings(ink, size),
  };
}

/** By level, from 1 to 6; the first entry is never used. */
const headings = (ink: string, size: number) =>
  [0, 1, 2, 3, 4, 5, 6].map(
    (level) =>
      ({
        color: ink,
        fontSize: size + Math.max(1, 7 - 2 * level),
        fontWeight: '700',
        marginTop: 6,
      }) as const,
  );

/**
 * Derived from `createLook`, so a style added there is known here at once.
 */
export type TextLook = ReturnType<typeof createLook>;

/**
 * Entries are never removed; their number is limited by the themes and sizes in use, times two
 * sides.
 */
const looks = new Map<string, TextLook>();

export function textLook(theme: Theme, mine: boolean, size: number): TextLook {
  // The theme counts by name alone, so two themes of the same name would share the colours of
  // whichever came first.
  const key = `${theme.name} ${mine} ${size}`;
  const known = looks.get(key);
  if (known) return known;
  const look = createLook(theme, mine, size);
  looks.set(key, look);
  return look;
}
