/** How a cell is drawn: the look that its file gives it, in colours that can be read here. */
import { channelsOf, contrast, isHexColor, mixColors } from '#/model/colors';
import { type CellStyle, cellStyles, type Row, sortValues } from './tableCells';

export type CellLook = CellStyle;

const DARK_INK = '#111827';
const LIGHT_INK = '#f9fafb';

function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = channelsOf(color);
  return 0.299 * red + 0.587 * green + 0.114 * blue > 140;
}

export const inkOn = (background: string) => (isLight(background) ? DARK_INK : LIGHT_INK);

/**
 * The text colour if it has enough contrast, otherwise moved towards black or white until it does.
 */
export function readableInk(ink: string, ground: string, minimum = 3, target = 4.5): string {
  if (!isHexColor(ink) || !isHexColor(ground) || contrast(ink, ground) >= minimum) return ink;
  const pole = contrast('#ffffff', ground) >= contrast('#000000', ground) ? '#ffffff' : '#000000';
  for (let share = 0.05; share < 1; share += 0.05) {
    const mixed = mixColors(ink, pole, share);
    if (contrast(mixed, ground) >= target) return mixed;
  }
  return pole;
}

/** Grey text in a file means ordinary text, for which the app's own colour is used. */
const isGrey = (color: string) =>
  Math.max(...channelsOf(color)) - Math.min(...channelsOf(color)) < 60;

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
