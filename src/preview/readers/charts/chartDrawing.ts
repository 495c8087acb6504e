/**
 * The shapes that a chart is laid out into, in px from the top left corner, and the labels and the
 * legend that all kinds of chart share. Text is never measured; its width is estimated.
 */
type Anchor = 'start' | 'middle' | 'end';

/** A `tip` is shown when the shape is tapped. A text's `y` is its baseline. */
export type ChartShape =
  | { k: 'line'; x1: number; y1: number; x2: number; y2: number; tone: 'axis' | 'grid' }
  | { k: 'text'; x: number; y: number; text: string; anchor: Anchor; tone: 'dim' | 'fg' }
  | { k: 'rect'; x: number; y: number; w: number; h: number; fill: string; tip?: string }
  | { k: 'path'; d: string; fill?: string; stroke?: string; fade?: boolean; tip?: string }
  | { k: 'dot'; x: number; y: number; r: number; fill: string; tip: string };

export interface ChartDrawing {
  height: number;
  /** Later shapes are drawn on top. */
  shapes: ChartShape[];
}

export interface LegendItem {
  name: string;
  color: string;
}

export const CHAR_WIDTH = 6;
const LEGEND_ROW = 18;

export const round1 = (value: number) => Math.round(value * 10) / 10;

export const longest = (texts: readonly string[]) => Math.max(...texts.map(({ length }) => length));

export function label(
  x: number,
  y: number,
  text: string,
  anchor: Anchor,
  tone: 'dim' | 'fg' = 'dim',
): ChartShape {
  return { k: 'text', x, y, text, anchor, tone };
}

export function rounded(x: number, y: number, w: number, h: number) {
  return { x: round1(x), y: round1(y), w: round1(w), h: round1(h) };
}

export function shortened(text: string, width: number): string {
  const room = Math.max(1, Math.floor(width / CHAR_WIDTH));
  return text.length > room ? `${text.slice(0, Math.max(1, room - 1))}…` : text;
}

/** Appends the legend's shapes and returns the new height of the drawing. */
export function legend(
  shapes: ChartShape[],
  items: readonly LegendItem[],
  width: number,
  top: number,
): number {
  let x = 0;
  let y = top;
  for (const { name, color } of items) {
    const text = shortened(name, width - 16);
    const itemWidth = 14 + CHAR_WIDTH * text.length + 12;
    if (x > 0 && x + itemWidth > width) {
      x = 0;
      y += LEGEND_ROW;
    }
    shapes.push(
      { k: 'rect', x, y: y + 4, w: 9, h: 9, fill: color },
      label(x + 14, y + 12, text, 'start'),
    );
    x += itemWidth;
  }
  return y + LEGEND_ROW;
}
