/** Resolves a workbook's colours, which are explicit, of the theme or of the legacy palette. */
import type { Attributes } from '#/preview/readers/office/scanXml';
import { tinted } from '#/preview/readers/office/theme';
import { hexColor, integerOf, numberOf } from '#/preview/readers/office/values';

/** "#rrggbb", or undefined for an automatic or malformed colour. */
export type ColorResolver = (attributes: Attributes) => string | undefined;

/** The file format's default palette of 64 indexed colours. */
const INDEXED = `
  000000 ffffff ff0000 00ff00 0000ff ffff00 ff00ff 00ffff
  000000 ffffff ff0000 00ff00 0000ff ffff00 ff00ff 00ffff
  800000 008000 000080 808000 800080 008080 c0c0c0 808080
  9999ff 993366 ffffcc ccffff 660066 ff8080 0066cc ccccff
  000080 ff00ff ffff00 00ffff 800080 800000 008080 0000ff
  00ccff ccffff ccffcc ffff99 99ccff ff99cc cc99ff ffcc99
  3366ff 33cccc 99cc00 ffcc00 ff9900 ff6600 666699 969696
  003366 339966 003300 333300 993300 993366 333399 333333`
  .trim()
  .split(/\s+/);

export function colorResolver(theme: readonly string[]): ColorResolver {
  return (attributes) => {
    const [palette, index] = attributes.has('theme') ? [theme, 'theme'] : [INDEXED, 'indexed'];
    const digits =
      attributes.get('rgb')?.slice(-6) ?? palette[integerOf(attributes.get(index), -1)];
    const color = hexColor(digits);
    const tint = numberOf(attributes.get('tint'));
    return color && tint ? `#${tinted(color, tint)}` : color;
  };
}
