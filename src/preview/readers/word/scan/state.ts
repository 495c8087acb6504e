/**
 * The state of reading one document. The element rules in this folder change it in place;
 * nothing of it outlives the call.
 */
import type { ParsedLink } from '#/model/text/links';
import type { OfficePackage } from '#/preview/readers/office/officePackage';
import type { PartPaths } from '#/preview/readers/office/partPaths';
import type { LinkMap, RelationMap } from '#/preview/readers/office/relations';
import type { DrawingSize } from '#/preview/readers/office/values';
import type { PictureLookup } from '#/preview/readers/pictures/pictures';
import {
  type DocBlock,
  type DocCell,
  type DocLine,
  type DocPicture,
  type DocRun,
  type DocZone,
  MAX_DOC_BLOCKS,
  MAX_DOC_CELL_LINES,
} from '#/preview/readers/word/blocks';
import type { ListMarks } from '#/preview/readers/word/styles/listMarks';
import type { ParagraphProperties, RunLook } from '#/preview/readers/word/styles/properties';
import type { WordStyles } from '#/preview/readers/word/styles/readStyles';
import type { TableLook, TableStyles } from '#/preview/readers/word/styles/tableStyles';
import type { MathReader } from '#/preview/readers/word/text/mathLine';

export interface NoteRef {
  kind: 'footnote' | 'endnote' | 'comment';
  id: string;
  mark: string;
}

export interface ZoneRef {
  zone: DocZone['zone'];
  part: string;
  /** Not for the first page or the even pages only. */
  usual: boolean;
}

/** What the body, the notes, the headers and the footers share. */
export interface DocumentState {
  office: OfficePackage;
  parts: PartPaths;
  styles: WordStyles;
  tableStyles: TableStyles;
  marks: ListMarks;
  picture: PictureLookup;
  palette: string[];
  cut: boolean;
  /** A limit was reached after which nothing more is read. */
  isStopped: boolean;
  counts: Record<
    'text' | 'blocks' | 'runs' | 'cells' | 'cellLines' | 'charts' | NoteRef['kind'],
    number
  >;
  /** How many characters of the body are written in each font size. */
  charsBySize: Map<number, number>;
  styleOfBlock: Map<DocBlock, string>;
  noteRefs: NoteRef[];
  zoneRefs: ZoneRef[];
}

export interface OpenParagraph extends ParagraphProperties {
  runs: DocRun[];
  style: string;
  pictures: DocPicture[];
  anchors?: string[];
  /** A page break comes before the paragraph. */
  newPage?: boolean;
  /** A page break comes after it. */
  broke?: boolean;
  /** A tracked change removed the paragraph's end, and so the paragraph if nothing else is left. */
  isRemoved?: boolean;
}

export interface OpenRow {
  cells: DocCell[];
  /** The grid columns that the cells cover. */
  columns: number;
  isHeader: boolean;
  /** By a tracked change. */
  isRemoved?: boolean;
}

export interface OpenCell extends DocCell {
  span: number;
}

export interface OpenTable {
  rows: OpenRow[];
  row: OpenRow;
  cell: OpenCell;
  style: string;
  look: TableLook;
  widths: number[];
  rtl?: boolean;
  /** Whether the table's own borders draw a line; undefined when it has none. */
  lines?: boolean;
  cellLines?: boolean;
  /** How many paragraphs were open when the table began, which is more than none in a text box. */
  paragraphsAround: number;
}

export interface FieldFrame {
  code: string;
  /** The instruction isn't complete yet. Fields inside it only supply its values. */
  isInCode?: boolean;
  /** The stored result is a page number, for which "#" has been written. */
  hide?: boolean;
  /** The field set the current link. */
  link?: boolean;
}

/** The scan of one part: the body, a header or a footer. */
export interface ScanState {
  doc: DocumentState;
  isZone: boolean;
  relations: RelationMap;
  links: LinkMap;
  blocks: DocBlock[];
  /** The blocks of text boxes, which wait for the paragraph around them to end. */
  heldBack: DocBlock[];
  /** A stack, because a text box has paragraphs inside a paragraph. */
  paragraphs: OpenParagraph[];
  tables: OpenTable[];
  fields: FieldFrame[];
  /** Elements that are open but too deep for their stack. */
  overflow: { paragraphs: number; tables: number; fields: number };
  /** Whether the scan is inside each of the elements that change what their content means. */
  inside: Record<
    | 'r'
    | 'sectPr'
    | 'pPr'
    | 'rPr'
    | 't'
    | 'tabs'
    | 'trPr'
    | 'tcPr'
    | 'instrText'
    | 'positionH'
    | 'align',
    boolean
  >;
  directLook: RunLook;
  runStyle: string;
  /** The direct look merged with all styles; cleared when any of them changes. */
  cachedLook?: RunLook;
  link?: ParsedLink;
  linkDepth: number;
  jumpTarget?: string;
  drawingSize?: DrawingSize;
  drawingAlign?: DocPicture['align'];
  isChecked?: boolean;
  borders?: 'table' | 'cell';
  formula?: MathReader;
}

const MAX_HELD_BACK = 100;

export function createScanState(
  source: Pick<ScanState, 'doc' | 'isZone' | 'relations' | 'links'>,
): ScanState {
  return {
    ...source,
    blocks: [],
    heldBack: [],
    paragraphs: [],
    tables: [],
    fields: [],
    overflow: { paragraphs: 0, tables: 0, fields: 0 },
    inside: {
      r: false,
      sectPr: false,
      pPr: false,
      rPr: false,
      t: false,
      tabs: false,
      trPr: false,
      tcPr: false,
      instrText: false,
      positionH: false,
      align: false,
    },
    directLook: {},
    runStyle: '',
    linkDepth: 0,
  };
}

export function stopReading(doc: DocumentState): void {
  doc.cut = true;
  doc.isStopped = true;
}

export function addTopLevel(doc: DocumentState, blocks: DocBlock[], block: DocBlock): void {
  if (doc.counts.blocks++ < MAX_DOC_BLOCKS) blocks.push(block);
  else stopReading(doc);
}

/** The list that a finished block joins. */
export const currentBlocks = (state: ScanState) =>
  state.paragraphs.length > 0 ? state.heldBack : state.blocks;

export function addBlock(state: ScanState, block: DocBlock): void {
  if (state.paragraphs.length === 0) addTopLevel(state.doc, state.blocks, block);
  else if (state.heldBack.length < MAX_HELD_BACK) state.heldBack.push(block);
}

export function addCellLine({ doc }: ScanState, table: OpenTable, line: DocLine): void {
  if (doc.counts.cellLines++ < MAX_DOC_CELL_LINES) table.cell.lines.push(line);
  else doc.cut = true;
}

/** Whether a further paragraph would be dropped, so that working it out can be skipped. */
export function isFull({ doc, tables, paragraphs, heldBack }: ScanState): boolean {
  if (tables.length > 0) return doc.counts.cellLines > MAX_DOC_CELL_LINES;
  return paragraphs.length > 0 && heldBack.length >= MAX_HELD_BACK;
}

export function releaseHeldBack(state: ScanState): void {
  for (const block of state.heldBack.splice(0)) addBlock(state, block);
}
