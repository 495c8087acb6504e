/** Pieces of text on one line, measured in physical pixels. */
import type { Box } from './box';
import { type FontStyle, textWidth } from './fonts';

export interface TextStyle extends FontStyle {
  size: number;
  letterSpacing: number;
  lineHeight?: number;
  color?: unknown;
  background?: unknown;
  decoration?: unknown;
}

export interface TextRun {
  text: string;
  style: TextStyle;
  /** A view that stands in the text like a letter. */
  inline?: Box;
}

export interface TextPiece extends TextRun {
  x: number;
  width: number;
}

/** What may hang over the end of a line. A no-break space may not. */
const SPACES = ' \\t\\u1680\\u2000-\\u2006\\u2008-\\u200a\\u205f\\u3000';
const EAST_ASIAN = '\\u2e80-\\u2fff\\u3001-\\u9fff\\uac00-\\ud7af';
const HYPHENS = '\\-/\\u2013\\u2014\\u200b';
const BREAKS = new RegExp(
  [
    '(?<=\\n)|(?=\\n)',
    `(?<=[${SPACES}])(?![${SPACES}])`,
    `(?<=[${EAST_ASIAN}])(?![${SPACES}])|(?<![${SPACES}])(?=[${EAST_ASIAN}])`,
    `(?<=[${HYPHENS}])(?![\\d${SPACES}${HYPHENS}])`,
  ].join('|'),
  'u',
);
const END_SPACES = new RegExp(`[${SPACES}]+$`, 'u');

/** The parts between which a line may break, each with the spaces after it. */
export const splitWords = (text: string): string[] => text.split(BREAKS).filter(Boolean);

export const withoutEndSpaces = (text: string): string => text.replace(END_SPACES, '');

export const widthOf = ({ text, style, inline }: TextRun, scale: number): number =>
  inline
    ? inline.width * scale
    : textWidth(text, style) * style.size + style.letterSpacing * [...text].length;

export const endOf = (pieces: TextPiece[]): number => {
  const last = pieces.at(-1);
  return last ? last.x + last.width : 0;
};
