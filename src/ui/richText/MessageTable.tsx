/** A table in a message: its first rows and a button for all of them, or the whole table. */

import { useMemo } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import { type BlockRange, SNIPPET_ROWS } from '#/model/messages/messageBlocks';
import { columnWidths } from '#/model/tables/tableView';
import { parseInline } from '#/model/text/inlineMarkdown';
import { space } from '#/ui/theme/tokens';
import { BlockButton } from './BlockButton';
import { type TextSetting, textRun } from './inlineText';
import { Sideways } from './Sideways';
import { columnPx } from './textLook';

/**
 * In characters, the unit of `columnWidths`; `columnPx` turns the result into pixels.
 */
const WIDEST_COLUMN = 24;

export interface MessageTableProps {
  /** The first one is the header. */
  rows: string[][];
  /**
   * Counts rows with the header as row 0; `to` is exclusive.
   */
  range?: BlockRange;
  setting: TextSetting;
  onOpen?(): void;
  onHold?(isHeld: boolean): void;
}

/**
 * `onOpen` decides between the two forms: with it the table is cut to a snippet and gets a button,
 * without it all rows are drawn.
 */
export function MessageTable({ rows, range, setting, onOpen, onHold }: MessageTableProps) {
  const t = useT();
  const { look } = setting;
  const isCut = onOpen !== undefined;
  // The system enlarges the text in the cells but not the widths given in pixels, so the font
  // scale is put into the size here.
  const size = look.size * useWindowDimensions().fontScale;
  // A given range wins over the snippet. An end past the last row does no harm, since `slice`
  // stops there.
  const { from, to } = range ?? { from: 0, to: isCut ? SNIPPET_ROWS : rows.length };
  // Parsing every cell is costly, so the grid is kept until an input changes. This helps only if
  // the caller passes the same `rows` array again.
  const grid = useMemo(() => gridOf(rows, size, from, to), [rows, size, from, to]);
  const hidden = isCut && rows.length > SNIPPET_ROWS;
  // The header is not counted: a table of 10 rows is announced as 9.
  const count = t('shared.preview.rows', { count: rows.length - 1 });
  const open = t('shared.preview.openTable');
  return (
    <View style={styles.table}>
      <Sideways onHold={onHold}>
        <View style={[look.table, from > 0 && styles.continued, range && styles.piece]}>
          {grid.map(({ key, cells }) => (
            <View key={key} style={key === 0 ? look.headRow : look.row}>
              {cells.map((cell) => (
                <View key={cell.key} style={[look.cell, { width: cell.width }]}>
                  {textRun(cell.nodes, setting, key === 0 ? look.headText : look.cellText)}
                </View>
              ))}
            </View>
          ))}
        </View>
      </Sideways>
      {onOpen && (
        <BlockButton
          label={hidden ? `${open} · ${count}` : open}
          color={look.linkInk}
          fill={look.tint}
          onPress={onOpen}
        />
      )}
    </View>
  );
}

/**
 * Widths come from all rows, not just the drawn ones, so the pieces of a long table line up with
 * each other. Keys are positions in the whole table: a piece from row 20 starts with key 20, and
 * only key 0 is styled as the header. A row with too few cells is filled up with empty ones.
 */
function gridOf(rows: string[][], size: number, from: number, to: number) {
  const widths = columnWidths(rows, WIDEST_COLUMN).map((characters) => columnPx(characters, size));
  return rows.slice(from, to).map((row, at) => ({
    key: from + at,
    cells: widths.map((width, column) => ({
      key: column,
      width,
      nodes: parseInline(row[column] ?? ''),
    })),
  }));
}

/**
 * `continued` drops the top border, because the last cells of the piece above already draw a line
 * there.
 */
const styles = StyleSheet.create({
  table: { gap: space.xs },
  piece: { borderRadius: 0 },
  continued: { borderTopWidth: 0 },
});
