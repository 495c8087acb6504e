/** The font elements that cell formats, conditional formats and rich text write in the same way. */
import type { CellRun } from '#/model/tables/tableCells';
import type { Attributes } from '#/preview/readers/office/scanXml';
import { isFalse } from '#/preview/readers/office/values';
import type { ColorResolver } from './colors';

export type FontLook = Omit<CellRun, 'text'>;

export function takeFontElement(
  font: FontLook,
  name: string,
  attributes: Attributes,
  colorOf: ColorResolver,
): void {
  const value = attributes.get('val');
  if (name === 'b' && !isFalse(value)) font.bold = true;
  if (name === 'i' && !isFalse(value)) font.italic = true;
  if (name === 'strike' && !isFalse(value)) font.strike = true;
  if (name === 'u' && value !== 'none') font.underline = true;
  const color = name === 'color' && colorOf(attributes);
  if (color) font.color = color;
}
