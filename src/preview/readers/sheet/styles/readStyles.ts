/** Reads a workbook's cell formats, each joined from its font, fill, border and number format. */
import type { CellStyle } from '#/model/tables/tableCells';
import { builtInDateFormat } from '#/preview/readers/formats/dateFormat';
import {
  BUILT_IN_FORMATS,
  MAX_FORMAT_CODE,
  type NumberFormat,
  parseNumberFormat,
} from '#/preview/readers/formats/numberFormat';
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import type { PartPaths } from '#/preview/readers/office/partPaths';
import { type Attributes, skipping } from '#/preview/readers/office/scanXml';
import { themeColors } from '#/preview/readers/office/theme';
import {
  clampOrMin,
  definedFields,
  integerOf,
  isNearBodySize,
  numberOf,
  sizeFactor,
} from '#/preview/readers/office/values';
import { type ColorResolver, colorResolver } from './colors';
import { type FontLook, takeFontElement } from './fonts';

export interface CellFormat {
  /** How the cell's number is written; without it, in the general format. */
  numbers?: NumberFormat;
  look?: CellStyle;
}

/** What a conditional rule applies: a look, and perhaps another way to write the number. */
export interface RuleLook extends CellStyle {
  numbers?: NumberFormat;
}

export interface WorkbookStyles {
  /** By a cell's style index. */
  cells: CellFormat[];
  /** The looks that conditional rules apply, by their `dxfId`. */
  dxfs: RuleLook[];
  colorOf: ColorResolver;
  theme: string[];
}

/** In each list, the last record is the one being read. */
interface StylesState extends WorkbookStyles {
  locale: string;
  /**
   * Codes that the workbook defines itself, by `numFmtId`.
   */
  codes: Map<number, string>;
  /**
   * Parsed formats by the same id, kept because many cell formats share one.
   */
  formats: Map<number, NumberFormat>;
  fonts: { look: FontLook; points?: number }[];
  fills: { isSolid?: boolean; color?: string }[];
  /**
   * `edges` holds a letter for each drawn side, such as `lb` for left and bottom.
   */
  borders: { edges: string }[];
  /** A differential format's border colours must not become its text colour. */
  isInBorder: boolean;
}

const MAX_RECORDS = 2000;
const MAX_CELL_FORMATS = 10_000;
const DEFAULT_POINTS = 11;
/**
 * `start` and `end` are taken as left and right, whatever the sheet's direction.
 */
const EDGES = new Map(
  Object.entries({ left: 'l', start: 'l', right: 'r', end: 'r', top: 't', bottom: 'b' }),
);

/**
 * A list in the styles part. `take` gets the element that starts a record and those nested in it,
 * so it must begin a new record on the first and add to the last one otherwise.
 */
interface Section {
  /** The element that starts a record. */
  record: string;
  max: number;
  take(state: StylesState, name: string, attributes: Attributes): void;
}

/**
 * Cell formats look up fonts, fills and borders by index as they are read, which works because the
 * file format puts those lists first. `cellStyleXfs` is absent here, so its `xf` records don't
 * shift the indexes of `cells`.
 */
const SECTIONS = new Map<string, Section>([
  ['fonts', { record: 'font', max: MAX_RECORDS, take: takeFont }],
  ['fills', { record: 'fill', max: MAX_RECORDS, take: takeFill }],
  ['borders', { record: 'border', max: MAX_RECORDS, take: takeBorder }],
  ['cellXfs', { record: 'xf', max: MAX_CELL_FORMATS, take: takeCellFormat }],
  ['dxfs', { record: 'dxf', max: MAX_RECORDS, take: takeDifferential }],
]);

export function readStyles(
  office: OfficePackage,
  parts: PartPaths,
  locale: string,
): WorkbookStyles {
  const theme = themeColors(office, parts.of('theme'));
  const styles: WorkbookStyles = { cells: [], dxfs: [], colorOf: colorResolver(theme), theme };
  // The spread shares the `cells` and `dxfs` arrays with `styles`, which is what gets returned.
  // They must be pushed to; a new array assigned in the state would not reach the result.
  const state: StylesState = {
    ...styles,
    locale,
    codes: new Map(),
    formats: new Map(),
    fonts: [],
    fills: [],
    borders: [],
    isInBorder: false,
  };
  const counts = new Map<Section, number>();
  let section: Section | undefined;
  const handler = skipping(['tableStyles'], {
    open(name, attributes) {
      // Elements that aren't lists keep the current section, so nested ones reach the right
      // `take`.
      section = SECTIONS.get(name) ?? section;
      // A differential format carries its own number format, which `takeDifferential` reads.
      // Stored here, it could replace the workbook's code of the same id.
      if (name === 'numFmt' && section?.record !== 'dxf') {
        const code = (attributes.get('formatCode') ?? '').slice(0, MAX_FORMAT_CODE);
        state.codes.set(integerOf(attributes.get('numFmtId'), -1), code);
      }
      if (!section) return;
      if (name === section.record) counts.set(section, (counts.get(section) ?? 0) + 1);
      const count = counts.get(section) ?? 0;
      // At 0 no record has begun, and the `take` functions would find an empty list. Past the
      // maximum the nested elements must be skipped along with the record, or they would alter the
      // last one kept.
      if (count > 0 && count <= section.max) section.take(state, name, attributes);
    },
    close(name) {
      // Ends the section, so that elements between the lists aren't added to its last record.
      if (SECTIONS.has(name)) section = undefined;
    },
  });
  read(office, parts.of('styles'), handler);
  return styles;
}

function takeFont({ fonts, colorOf }: StylesState, name: string, attributes: Attributes): void {
  if (name === 'font') fonts.push({ look: {} });
  const font = fonts.at(-1)!;
  takeFontElement(font.look, name, attributes, colorOf);
  // Elements other than `sz` give 0 and fail the range check. A size outside 1 to 400 points is
  // ignored, and the font then counts as body size.
  const points = (name === 'sz' && numberOf(attributes.get('val'))) || 0;
  if (points >= 1 && points <= 400) font.points = points;
}

function takeFill({ fills, colorOf }: StylesState, name: string, attributes: Attributes): void {
  if (name === 'fill') fills.push({});
  const fill = fills.at(-1)!;
  if (name === 'patternFill') fill.isSolid = attributes.get('patternType') === 'solid';
  // Needs `patternFill` to have been seen first, as it does when that element encloses the colour.
  // Other patterns get no fill, because their foreground is the colour of the pattern's lines or
  // dots.
  if (name === 'fgColor' && fill.isSolid) fill.color = colorOf(attributes);
}

function takeBorder({ borders }: StylesState, name: string, attributes: Attributes): void {
  if (name === 'border') borders.push({ edges: '' });
  const border = borders.at(-1)!;
  const edge = EDGES.get(name);
  const isDrawn = (attributes.get('style') || 'none') !== 'none';
  // A side given as both `left` and `start` is noted once.
  if (edge && isDrawn && !border.edges.includes(edge)) border.edges += edge;
}

function takeDifferential(state: StylesState, name: string, attributes: Attributes): void {
  if (name === 'dxf') state.dxfs.push({});
  // Stays set until the next font or border opens, so it covers the colours nested in each side of
  // the border.
  if (name === 'border' || name === 'font') state.isInBorder = name === 'border';
  const look = state.dxfs.at(-1)!;
  if (name !== 'color' || !state.isInBorder) takeFontElement(look, name, attributes, state.colorOf);
  // Both colours are accepted and the later one wins. That is usually `bgColor`, which
  // differential formats use for a solid fill.
  const fill = (name === 'fgColor' || name === 'bgColor') && state.colorOf(attributes);
  if (fill) look.fill = fill;
  const code = name === 'numFmt' && attributes.get('formatCode');
  if (code) look.numbers = parseNumberFormat(code, state.locale);
}

/**
 * The `xf` element starts the format with its number format and look; an `alignment` nested in it
 * adds to that look. Other nested elements, such as protection, are ignored.
 */
function takeCellFormat(state: StylesState, name: string, attributes: Attributes): void {
  if (name === 'xf')
    state.cells.push({ numbers: numberFormatOf(state, integerOf(attributes.get('numFmtId'))) });
  if (name !== 'xf' && name !== 'alignment') return;
  const format = state.cells.at(-1)!;
  // Both helpers return undefined for what isn't set. Dropping those fields keeps `look` absent
  // for a plain cell and stops them from erasing a field set before.
  const added = definedFields(name === 'xf' ? lookOf(state, attributes) : alignmentOf(attributes));
  if (Object.keys(added).length > 0) format.look = { ...format.look, ...added };
}

/**
 * An index without a record yields no look instead of failing.
 */
function lookOf({ fonts, fills, borders }: StylesState, attributes: Attributes): CellStyle {
  const font = fonts[integerOf(attributes.get('fontId'))];
  // Sizes are relative to the first font, the workbook's default: 22 points are measured against
  // 11 if that font has 11. A font without a usable size gets 1.
  const size = font?.points ? sizeFactor(font.points, fonts[0]?.points ?? DEFAULT_POINTS) : 1;
  return {
    ...font?.look,
    size: isNearBodySize(size) ? undefined : size,
    fill: fills[integerOf(attributes.get('fillId'))]?.color,
    border: borders[integerOf(attributes.get('borderId'))]?.edges || undefined,
  };
}

/**
 * Values that the table can't show, such as `justify`, come out undefined. Vertically, `center`
 * becomes `middle`, `top` stays, and the rest is left out, as is an indent of 0.
 */
function alignmentOf(attributes: Attributes): CellStyle {
  const vertical = attributes.get('vertical');
  return {
    align: (['left', 'center', 'right'] as const).find(
      (side) => side === attributes.get('horizontal'),
    ),
    valign: vertical === 'center' ? 'middle' : vertical === 'top' ? vertical : undefined,
    indent: clampOrMin(Math.round(numberOf(attributes.get('indent')) ?? 0), 0, 8) || undefined,
  };
}

function numberFormatOf(
  { codes, formats, locale }: StylesState,
  id: number,
): NumberFormat | undefined {
  // The workbook's own code goes before the built-in ones, of which dates depend on the locale. An
  // empty code of its own also ends the search, as `??` passes over nothing but missing values,
  // and the cell gets the general format.
  const code = codes.get(id) ?? builtInDateFormat(id, locale) ?? BUILT_IN_FORMATS.get(id);
  if (!code) return undefined;
  if (!formats.has(id)) formats.set(id, parseNumberFormat(code, locale));
  return formats.get(id);
}
