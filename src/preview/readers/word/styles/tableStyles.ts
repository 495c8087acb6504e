/** Reads table styles: whether they draw lines, and how they shade header rows, bands and edges. */
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { type Attributes, NO_ATTRIBUTES } from '#/preview/readers/office/scanXml';
import { hexColor, isFalse, isTrue } from '#/preview/readers/office/values';
import { valOf } from './properties';
import { styleChain } from './styleChain';

/**
 * A field is present only when a style sets it, so merging two tones never erases a value that
 * just one of them has.
 */
export interface CellTone {
  fill?: string;
  bold?: boolean;
  color?: string;
}

/** Which of its style's conditional parts a table uses. */
export interface TableLook {
  firstRow: boolean;
  lastRow: boolean;
  firstColumn: boolean;
  lastColumn: boolean;
  rowStripes: boolean;
  columnStripes: boolean;
}

/**
 * Both positions count from 0, while `rows` and `columns` are totals. The last row of a table with
 * 4 rows is therefore 3.
 */
export interface CellPlace {
  row: number;
  rows: number;
  column: number;
  columns: number;
}

export interface TableStyles {
  lines(styleId: string): boolean;
  cell(styleId: string, look: TableLook, place: CellPlace): CellTone;
}

interface TableStyleRecord {
  /** By the name of the conditional part; the style's own properties are "whole". */
  parts: Map<string, CellTone>;
  based?: string;
  lines?: boolean;
}

export const EDGE_NAMES = ['top', 'left', 'bottom', 'right', 'start', 'end', 'insideH', 'insideV'];
const MAX_STYLES = 500;
const MAX_CHAIN = 8;
const NO_VERTICAL_BANDS = 0x400;

export const drawnEdge = (value = '') => value !== '' && value !== 'nil' && value !== 'none';

/** Older files give the flags as the bits of one hexadecimal number. */
export function tableLookOf(attributes: Attributes = NO_ATTRIBUTES): TableLook {
  // The value "04A0" has the bits 0x400, 0x80 and 0x20: first row, first column and row stripes
  // are on, and column stripes are off. An unreadable number counts as 0, which leaves both kinds
  // of stripes on. Without the number only column stripes are off by default.
  const bits = attributes.has('val')
    ? Number.parseInt(valOf(attributes), 16) || 0
    : NO_VERTICAL_BANDS;
  // A named attribute wins over its bit, even when it says false.
  const flag = (name: string, bit: number) =>
    attributes.has(name) ? isTrue(attributes.get(name)) : (bits & bit) !== 0;
  return {
    firstRow: flag('firstRow', 0x20),
    lastRow: flag('lastRow', 0x40),
    firstColumn: flag('firstColumn', 0x80),
    lastColumn: flag('lastColumn', 0x100),
    rowStripes: !flag('noHBand', 0x200),
    columnStripes: !flag('noVBand', NO_VERTICAL_BANDS),
  };
}

/** `path` is the part of all styles. */
export function readTableStyles(office: OfficePackage, path: string): TableStyles {
  // Most documents have no styled table, and the styles are often their largest part.
  let records: Map<string, TableStyleRecord> | undefined;
  // The styles are read on the first call with an id and then kept for later calls. An empty id
  // returns before that, so it costs no reading.
  function chainOf(id: string): TableStyleRecord[] {
    if (!id) return [];
    records ??= readRecords(office, path);
    return styleChain(records, id, MAX_CHAIN);
  }
  return {
    // One style in the chain that draws lines is enough. A record only ever gets `lines` set to
    // true, so a style can't take back what another one draws.
    lines: (id) => chainOf(id).some(({ lines }) => lines),
    cell(id, look, place) {
      const chain = chainOf(id);
      // The order of the parts outranks the order of the chain: a "firstRow" tone from any style
      // in the chain beats a "whole" tone from any other. Styles without the part give undefined,
      // which `Object.assign` skips.
      const tones = partsAt(look, place).flatMap((part) =>
        chain.map(({ parts }) => parts.get(part)),
      );
      return Object.assign({}, ...tones);
    },
  };
}

/** The parts that apply to a cell; later ones win. */
function partsAt(look: TableLook, { row, rows, column, columns }: CellPlace): string[] {
  const isFirstRow = look.firstRow && row === 0;
  const isLastRow = look.lastRow && row === rows - 1;
  // Bands start after a header: with one, row 1 gives (1 - 1) % 2 = 0 and so band 1, and row 2
  // gives band 2. Index 0 gives -1 there, hence band 2, but for columns "firstCol" is then laid
  // over it.
  const band = (index: number, skipsFirst: boolean) => ((index - Number(skipsFirst)) % 2 ? 2 : 1);
  const parts = ['whole'];
  if (look.columnStripes) parts.push(`band${band(column, look.firstColumn)}Vert`);
  // Header and last rows take no row band, though they still take the column bands pushed above.
  if (look.rowStripes && !isFirstRow && !isLastRow)
    parts.push(`band${band(row, look.firstRow)}Horz`);
  if (look.firstColumn && column === 0) parts.push('firstCol');
  if (look.lastColumn && column === columns - 1) parts.push('lastCol');
  if (isFirstRow) parts.push('firstRow');
  if (isLastRow) parts.push('lastRow');
  return parts;
}

/**
 * Gives at most one field for each element. Bold that is switched off and the colour #000000 give
 * nothing, so they leave the tone as it is.
 */
function toneOf(name: string, attributes: Attributes): CellTone | undefined {
  if (name === 'b') return isFalse(valOf(attributes)) ? undefined : { bold: true };
  const fill = name === 'shd' && hexColor(attributes.get('fill'));
  if (fill) return { fill };
  const color = name === 'color' && hexColor(valOf(attributes));
  return color && color !== '#000000' ? { color } : undefined;
}

function readRecords(office: OfficePackage, path: string): Map<string, TableStyleRecord> {
  const records = new Map<string, TableStyleRecord>();
  const isBorders = (name: string) => name === 'tblBorders' || name === 'tcBorders';
  let record: TableStyleRecord | undefined;
  let part = 'whole';
  let isInBorders = false;
  read(office, path, {
    open(name, attributes) {
      if (name === 'style') {
        // For other kinds of style, and once the limit is reached, `record` stays undefined and
        // everything up to the next style is skipped.
        const isKept = attributes.get('type') === 'table' && records.size < MAX_STYLES;
        record = isKept ? { parts: new Map() } : undefined;
        if (record) records.set(attributes.get('styleId') ?? '', record);
        part = 'whole';
      }
      if (!record) return;
      if (name === 'basedOn') record.based = valOf(attributes);
      // A conditional part without a type is stored under the empty name, which `partsAt` never
      // asks for.
      if (name === 'tblStylePr') part = attributes.get('type') ?? '';
      if (isBorders(name)) isInBorders = true;
      // Edge names count only inside a border element of the style itself. Borders of a
      // conditional part don't make the whole table a lined one.
      const isOuterEdge = isInBorders && part === 'whole' && EDGE_NAMES.includes(name);
      if (isOuterEdge && drawnEdge(valOf(attributes))) record.lines = true;
      const tone = toneOf(name, attributes);
      // Fill, bold and colour come from separate elements, so each is merged into what the part
      // already has.
      if (tone) record.parts.set(part, { ...record.parts.get(part), ...tone });
    },
    close(name) {
      if (name === 'style') record = undefined;
      // Properties that follow a conditional part belong to the style itself again.
      if (name === 'tblStylePr') part = 'whole';
      if (isBorders(name)) isInBorders = false;
    },
  });
  return records;
}
