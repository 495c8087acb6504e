/** The header, banding and borders of the built-in table styles, which files only name. */
import type { CellStyle } from '#/model/tables/tableCells';
import type { XmlHandler } from '#/preview/readers/office/scanXml';
import { tinted } from '#/preview/readers/office/theme';
import { definedFields, integerOf, isTrue } from '#/preview/readers/office/values';
import { areasOf, type SheetArea } from '#/preview/readers/sheet/cellReferences';

export interface TableRegion {
  area: SheetArea;
  style: string;
  /** Whether rows and columns are banded, and whether the first and last columns stand out. */
  stripes: boolean;
  columns: boolean;
  first: boolean;
  last: boolean;
  /** The numbers of header rows and of totals rows. */
  header: number;
  totals: number;
}

type RowKind = 'header' | 'banded' | 'plain';

export const MAX_TABLES = 50;
const WHITE = '#ffffff';

/** Appends the table of one part to `tables`. */
export function tableReader(tables: TableRegion[]): XmlHandler {
  let table: Pick<TableRegion, 'area' | 'header' | 'totals'> | undefined;
  return {
    open(name, attributes) {
      if (name === 'table') {
        const [area] = areasOf(attributes.get('ref'));
        const header = integerOf(attributes.get('headerRowCount') ?? '1');
        table = area && { area, header, totals: integerOf(attributes.get('totalsRowCount')) };
      }
      if (name !== 'tableStyleInfo' || !table || tables.length >= MAX_TABLES) return;
      tables.push({
        ...table,
        style: attributes.get('name') ?? '',
        stripes: isTrue(attributes.get('showRowStripes')),
        columns: isTrue(attributes.get('showColumnStripes')),
        first: isTrue(attributes.get('showFirstColumn')),
        last: isTrue(attributes.get('showLastColumn')),
      });
    },
  };
}

/** Gives the look of each cell of a table; undefined when the table's style isn't built in. */
export function tableLook(table: TableRegion, theme: readonly string[]) {
  const [, family, number] = /^TableStyle(Light|Medium|Dark)(\d{1,2})$/.exec(table.style) ?? [];
  if (!family || Number(number) === 0) return undefined;
  const lookFor = (kind: RowKind) => definedFields(styleLook(family, Number(number), kind, theme));
  const looks = { header: lookFor('header'), banded: lookFor('banded'), plain: lookFor('plain') };
  const { r1, c1, r2, c2 } = table.area;
  return (row: number, column: number): CellStyle => {
    if (row < r1 + table.header) return { ...looks.header, bold: true };
    if (row > r2 - table.totals) return { ...looks.plain, bold: true };
    const isBanded =
      (table.stripes && (row - r1 - table.header) % 2 === 0) ||
      (table.columns && (column - c1) % 2 === 0);
    const isEdge = (table.first && column === c1) || (table.last && column === c2);
    const look = isBanded ? looks.banded : looks.plain;
    return isEdge ? { ...look, bold: true } : look;
  };
}

/** The styles come in groups of seven: a grey one, and one for each accent colour. */
function styleLook(
  family: string,
  number: number,
  kind: RowKind,
  theme: readonly string[],
): CellStyle {
  const accent = (number - 1) % 7;
  const group = Math.floor((number - 1) / 7);
  const grey = family === 'Dark' ? '404040' : '000000';
  const shade = (tint: number) => `#${tinted(accent === 0 ? grey : theme[accent + 3]!, tint)}`;
  if (family === 'Dark' && group === 0) {
    return {
      fill: kind === 'header' ? '#000000' : shade(kind === 'banded' ? -0.25 : 0),
      color: WHITE,
    };
  }
  if (family === 'Light') {
    if (kind === 'header' && group === 1) return { fill: shade(0), color: WHITE };
    const fill = kind === 'banded' ? shade(accent === 0 ? 0.85 : 0.8) : undefined;
    return { fill, border: group === 2 ? 'trbl' : undefined };
  }
  if (family === 'Medium' && group === 3)
    return { fill: shade(kind === 'banded' ? 0.6 : 0.8), border: 'b' };
  if (kind === 'header') return { fill: shade(0), color: WHITE, border: 'b' };
  return { fill: kind === 'banded' ? shade(0.8) : undefined, border: 'b' };
}
