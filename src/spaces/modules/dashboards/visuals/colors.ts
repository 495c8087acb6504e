/** The colours of visuals. They are the same in both themes, except for the three inks. */

import { clamp } from '#/base/clamp';
import { contrast, isHexColor, mixColors } from '#/model/colors';
import type { ColorToken, Palette } from '#/ui/theme/tokens';
import type { VisualShape } from './types';

export const VISUAL_PALETTE = [
  '#5874ec',
  '#129288',
  '#c25e24',
  '#9b52cf',
  '#bd477a',
  '#557c25',
  '#157fae',
  '#a86c10',
  '#7052a5',
  '#836155',
];

/** Placeholders that `themedFill` replaces. */
export const VISUAL_INK = { ring: '#161d37', pin: '#77b6ff', label: '#7b8cac' };
/** Text on a coloured shape; the view replaces it by `inkOnShape`. */
export const ON_SHAPE = '#fff';

const INK_TOKENS = new Map<string, ColorToken>([
  [VISUAL_INK.ring, 'fg'],
  [VISUAL_INK.pin, 'accent'],
  [VISUAL_INK.label, 'fg-2'],
]);

/** A category keeps the colour of its position among the options, whatever the counts. */
export const colorAt = (position: number) => VISUAL_PALETTE[position % VISUAL_PALETTE.length]!;

export function themedFill(fill: string, c: Palette): string {
  const token = INK_TOKENS.get(fill);
  return token ? c[token] : fill;
}

export function blendOver(top: string, bottom: string, alpha = 1): string {
  return isHexColor(top) && isHexColor(bottom)
    ? mixColors(bottom, top, clamp(alpha, 0, 1))
    : bottom;
}

/** The theme's text colour that is easier to read on the shape. */
export function inkOnShape(fill: string | undefined, opacity: number | undefined, c: Palette) {
  const ground = fill ? blendOver(fill, c.surface, opacity) : c.surface;
  return contrast(c.fg, ground) >= contrast(c['accent-fg'], ground) ? c.fg : c['accent-fg'];
}

/** The first rectangle of each item, which its label stands on. */
export function rectsByItem(shapes: readonly VisualShape[]): Map<string, VisualShape> {
  const rects = new Map<string, VisualShape>();
  for (const shape of shapes) {
    if (shape.kind === 'rect' && shape.item && !rects.has(shape.item)) rects.set(shape.item, shape);
  }
  return rects;
}
