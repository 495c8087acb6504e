/** Lists the pictures and charts placed on a sheet, each with the cell that it is anchored at. */
import { MAX_CHARTS } from '#/preview/readers/charts/chartModel';
import { readChart } from '#/preview/readers/charts/readChart';
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { relations } from '#/preview/readers/office/relations';
import type { XmlHandler } from '#/preview/readers/office/scanXml';
import {
  clampOrMin,
  type DrawingSize,
  drawingSize,
  integerOf,
} from '#/preview/readers/office/values';
import { pictures } from '#/preview/readers/pictures/pictures';
import { columnLetters, SHEET_COLUMNS, SHEET_ROWS } from './cellReferences';
import type { FigureKind, SheetFigure } from './workbook';

/** Column and row count from 0; `picture` and `chart` are relationship ids. */
interface Anchor {
  column: number;
  row: number;
  size?: DrawingSize;
  picture?: string;
  chart?: string;
}

/**
 * The drawing limit counts parts of one sheet, and the figure limit holds across all of them.
 */
const MAX_DRAWINGS = 4;
const MAX_FIGURES = 40;
const MAX_INDEX_TEXT = 12;
const DRAWING_PART = /\/drawings\/drawing[^/]*\.xml$/;

/** `parts` are the paths that the sheet refers to. */
export function sheetFigures(
  office: OfficePackage,
  parts: readonly string[],
  palette: readonly string[],
) {
  const pictureAt = pictures(office);
  const placed: { anchor: Anchor; figure: SheetFigure }[] = [];
  const lost = new Set<FigureKind>();
  let charts = 0;

  // Null means that the figure can't be shown, and its kind is then reported in `lost`. `charts`
  // also counts attempts that fail, so unreadable charts can't cause endless reading.
  function contentOf(kind: FigureKind, path = ''): Omit<SheetFigure, 'at'> | null {
    if (kind === 'picture') return pictureAt(path);
    const chart = charts++ < MAX_CHARTS ? readChart(office, path, palette) : null;
    return chart && { chart };
  }

  for (const path of parts.filter((part) => DRAWING_PART.test(part)).slice(0, MAX_DRAWINGS)) {
    const targets = relations(office, path);
    const handler = anchorReader((anchor) => {
      // A chart takes precedence over a picture in the same anchor. An anchor with neither, such
      // as a plain shape, is passed over and not counted as lost.
      const id = anchor.chart ?? anchor.picture;
      if (id === undefined) return;
      const kind = anchor.chart ? 'chart' : 'picture';
      const content = contentOf(kind, targets.get(id));
      // The anchor counts from 0 but cell names count rows from 1: column 2 and row 4 give C5.
      const at = columnLetters(anchor.column) + (anchor.row + 1);
      if (content) placed.push({ anchor, figure: { at, ...content, ...anchor.size } });
      else lost.add(kind);
    });
    // `placed` is shared by all drawings, so a later part stops early when the earlier ones have
    // filled the list.
    read(office, path, { ...handler, done: () => placed.length >= MAX_FIGURES });
  }
  // Drawings list their figures in any order; this puts them from top to bottom and, within a row,
  // from left to right.
  placed.sort((a, b) => a.anchor.row - b.anchor.row || a.anchor.column - b.anchor.column);
  return { figures: placed.map(({ figure }) => figure), lost: [...lost] };
}

/**
 * Fills one anchor from the elements inside it and hands it over when the anchor element closes,
 * since its picture, chart and size stand after its position.
 */
function anchorReader(onAnchor: (anchor: Anchor) => void): XmlHandler {
  let anchor: Anchor | undefined;
  let isInFrom = false;
  let text = '';
  return {
    open(name, attributes) {
      // Reset at each opening and closing, so that `col` and `row` see nothing but their own
      // digits.
      text = '';
      // Covers the one-cell, two-cell and absolute anchors. An absolute one has no `from` and so
      // stays at column 0, row 0.
      if (name.endsWith('Anchor')) anchor = { column: 0, row: 0 };
      if (!anchor) return;
      if (name === 'from') isInFrom = true;
      // Extension lists use an `ext` element too, but without `cx`; they must not replace the
      // size.
      if (name === 'ext' && attributes.has('cx'))
        anchor.size = drawingSize(attributes.get('cx'), attributes.get('cy'));
      if (name === 'blip') anchor.picture = attributes.get('embed') ?? '';
      if (name === 'chart') anchor.chart = attributes.get('id') || anchor.chart;
    },
    text(piece) {
      if (text.length < MAX_INDEX_TEXT) text += piece;
    },
    close(name) {
      if (!anchor) return;
      if (name === 'from') isInFrom = false;
      // The `to` corner has `col` and `row` as well. Without the `isInFrom` check it would
      // overwrite the start of the anchor.
      if (isInFrom && name === 'col')
        anchor.column = clampOrMin(integerOf(text), 0, SHEET_COLUMNS - 1);
      if (isInFrom && name === 'row') anchor.row = clampOrMin(integerOf(text), 0, SHEET_ROWS - 1);
      text = '';
      if (!name.endsWith('Anchor')) return;
      onAnchor(anchor);
      anchor = undefined;
    },
  };
}
