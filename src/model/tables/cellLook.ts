/** How a cell is drawn: the look that its file gives it, in colours that can be read here. */
import { type CellStyle, cellStyles, type Row, sortValues } from './tableCells';

export type CellLook = CellStyle;

const DARK_INK = '#111827';
const LIGHT_INK = '#f9fafb';
const COLOR = /^#[\da-f]{6}$/i;

const channels = (color: string) =>
  [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));

function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = channels(color);
  return 0.299 * red + 0.587 * green + 0.114 * blue > 140;
}

export const inkOn = (background: string) => (isLight(background) ? DARK_INK : LIGHT_INK);

function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = channels(color).map((channel) => {
    const c = channel / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The contrast ratio of WCAG 2, from 1 to 21. */
export function contrast(a: string, b: string): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

/**
 * The text colour if it has enough contrast, otherwise moved towards black or white until it does.
 */
export function readableInk(ink: string, ground: string, minimum = 3, target = 4.5): string {
  if (!COLOR.test(ink) || !COLOR.test(ground) || contrast(ink, ground) >= minimum) return ink;
  const pole = contrast('#ffffff', ground) >= contrast('#000000', ground) ? '#ffffff' : '#000000';
  for (let share = 0.05; share < 1; share += 0.05) {
    const mixed = mix(ink, pole, share);
    if (contrast(mixed, ground) >= target) return mixed;
  }
  return pole;
}

function mix(from: string, to: string, share: number): string {
  const target = channels(to);
  const mixed = channels(from).map((channel, index) =>
    Math.round(channel + (target[index]! - channel) * share)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${mixed.join('')}`;
}

/** Grey text in a file means ordinary text, for which the app's own colour is used. */
const isGrey = (color: string) => Math.max(...channels(color)) - Math.min(...channels(color)) < 60;

export function cellLook(row: Row, column: number, ground?: string): CellLook {
  const style = cellStyles.get(row)?.[column] ?? {};
  const hasNumber = sortValues.get(row)?.[column] !== undefined;
  return {
    ...style,
    align: style.align ?? (hasNumber ? 'right' : undefined),
    color: inkOf(style, ground),
  };
}

function inkOf({ color, fill }: CellStyle, ground: string | undefined): string | undefined {
  if (fill) return color && isLight(color) !== isLight(fill) ? color : inkOn(fill);
  if (!color || isGrey(color)) return undefined;
  return ground ? readableInk(color, ground) : color;
}
