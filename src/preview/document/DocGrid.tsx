/** A table of a document, or a piece of a long one. It scrolls sideways when it is too wide. */

import { createElement, type ReactNode } from 'react';
import {
  ScrollView,
  StyleSheet,
  Text,
  type TextStyle,
  useWindowDimensions,
  View,
} from 'react-native';
import { sumOf } from '#/base/lists';
import { inkOn, readableInk } from '#/model/tables/cellLook';
import { Figure } from '#/preview/figures/Figure';
import { PLACEMENT } from '#/preview/textStyles';
import { useRightEnd } from '#/preview/useRightEnd';
import { useTheme } from '#/ui/theme/theme';
import { alpha, space } from '#/ui/theme/tokens';
import { type RunSetting, runsText } from './runs';
import { Tabbed } from './Tabbed';
import { placeColumns } from './tableColumns';
import type { PieceCell, PieceLine, TablePiece } from './tablePieces';

interface DocGridProps {
  table: TablePiece;
  /**
   * The width available to the table in px; for a nested table, the inside of its cell.
   */
  room: number;
  /** Also a table with lines shrinks into the room, as one without lines always does. */
  isFitted?: boolean;
  how: RunSetting;
}

const TEXT_SIZE = 13;
const LINE_HEIGHT = 1.4;

/**
 * Column widths are settled once for the whole piece, then each row walks along them. Cell
 * contents go through `cellLines`, which may draw another `DocGrid`, so tables nest to any depth.
 * Rows, cells and lines are passed to `createElement` as separate arguments, which is why they
 * need no keys.
 */
export function DocGrid({ table, room, isFitted = table.plain ?? false, how }: DocGridProps) {
  const { first, last, rtl } = table;
  const rightEnd = useRightEnd(rtl);
  const { c } = useTheme();
  const { fontScale } = useWindowDimensions();
  const { widths, margin } = placeColumns(table.columns, { width: room, isFitted, fontScale });
  const line = table.plain ? 0 : 1;
  const rows = table.rows.map((row, index) => {
    // The index of the next free column. A cell at column 1 with a span of 2 gets the widths of
    // columns 1 and 2, and the next cell starts at 3.
    let next = 0;
    const cells = row.map((cell) => {
      const column = next;
      next += cell.span ?? 1;
      const width = sumOf(widths.slice(column, next));
      // Neighbours share one line. Left to right, every cell draws its right edge and only column
      // 0 its left one; right to left it is mirrored. A cell that continues a merge has no top
      // edge, and only the last row of the last piece draws a bottom edge, so the pieces of a long
      // table join without a double line.
      const frame = {
        width,
        paddingHorizontal: margin,
        backgroundColor: cell.fill,
        borderColor: c['line-strong'],
        borderRightWidth: column === 0 || !rtl ? line : 0,
        borderLeftWidth: column === 0 || rtl ? line : 0,
        borderTopWidth: cell.merge === 'cont' ? 0 : line,
        borderBottomWidth: last && index === table.rows.length - 1 ? line : 0,
      };
      const style = [styles.cell, frame, PLACEMENT[cell.valign ?? 'top']];
      // Padding and borders are taken off both sides: a width of 100 with a margin of 6 and a line
      // of 1 leaves 86. The minimum of 1 keeps a very narrow column from passing on zero or less.
      const lines = cellLines(cell, Math.max(1, width - 2 * (margin + line)), how, c.fg);
      return createElement(View, { style }, ...lines);
    });
    return createElement(View, { style: [styles.row, rtl && styles.reversed] }, ...cells);
  });
  return (
    <ScrollView
      {...rightEnd}
      horizontal
      contentContainerStyle={rtl && styles.fromRight}
      tabIndex={isFitted ? undefined : 0}
      style={[styles.scroller, first && styles.first, last && styles.last]}
    >
      {createElement(View, null, ...rows)}
    </ScrollView>
  );
}

function cellLines(cell: PieceCell, room: number, outer: RunSetting, ink: string): ReactNode[] {
  // Text colours are judged against what lies behind them: the cell's own fill, or else the ground
  // of whatever surrounds the table.
  const how = { ...outer, size: TEXT_SIZE, ground: cell.fill ?? outer.ground };
  const plainInk = cell.fill ? inkOn(cell.fill) : readableInk(ink, how.ground);
  const color = cell.color ? readableInk(cell.color, how.ground) : plainInk;

  // A line holding a table or a picture shows just that; its runs are not drawn.
  function drawLine({ runs, mark, align, tabs, picture, table }: PieceLine): ReactNode {
    if (table) return <DocGrid table={table} room={room} isFitted how={how} />;
    if (picture) return <Figure figure={picture} room={room} />;
    // Starting at 1 keeps small runs from squeezing the line. A run of size 2 gives a line height
    // of 13 × 2 × 1.4 = 36.4.
    const largest = runs.reduce((most, { size = 1 }) => Math.max(most, size), 1);
    const style: TextStyle = {
      fontSize: TEXT_SIZE,
      lineHeight: TEXT_SIZE * largest * LINE_HEIGHT,
      fontWeight: cell.bold ? '700' : '400',
      textAlign: align ?? 'left',
      color,
    };
    // `Tabbed` has no place for a list mark, so a marked line is drawn as running text even if it
    // has tab stops.
    if (tabs && !mark) return <Tabbed list={runs} tabs={tabs} style={style} how={how} />;
    const lead = mark && <Text style={{ color: alpha(color, 0.6) }}>{`${mark} `}</Text>;
    return runsText(runs, style, how, { lead });
  }

  return cell.lines.map(drawLine);
}

const styles = StyleSheet.create({
  scroller: { flexGrow: 0 },
  first: { marginTop: space.sm },
  last: { marginBottom: space.sm },
  fromRight: { flexGrow: 1, justifyContent: 'flex-end' },
  row: { flexDirection: 'row' },
  reversed: { flexDirection: 'row-reverse' },
  cell: { minHeight: space.xl, paddingVertical: space.xs },
});
