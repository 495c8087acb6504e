/**
 * A table as a grid that scrolls both ways. The header and the rows above it stay in place, and
 * only the body rows near the screen are drawn.
 */
import { useMemo, useState } from 'react';
import {
  Animated,
  FlatList,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { t } from '#/i18n/t';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import { type Row, wholeText } from '#/model/tables/tableCells';
import { nextSort, type TableSort, tableText } from '#/model/tables/tableView';
import { copyText } from '#/preview/copyText';
import { NoteList } from '#/preview/figures/NoteList';
import { SheetFigures } from '#/preview/figures/SheetFigures';
import { useRightEnd } from '#/preview/useRightEnd';
import { Alert } from '#/ui/overlays/dialogs';
import { nativeDriver } from '#/ui/theme/nativeDriver';
import { GUTTER } from '#/ui/theme/tokens';
import { BodyRow, type GridSetting, HeaderRow } from './gridRows';
import { type ShownTable, tableGrid } from './tableGrid';

interface TableViewProps {
  table: ShownTable;
  /** The body rows after searching and sorting. */
  listed: Row[];
  query: string;
  sort?: TableSort;
  onSort(sort: TableSort | undefined): void;
  /**
   * Gets the full JSON of a pressed record as a source of its own.
   */
  onNested(source: PreviewSource): void;
  /**
   * Takes away the copy menu and the links, but records can still be opened.
   */
  locked: boolean;
  /**
   * The visible width in px, which the grid may exceed.
   */
  width: number;
  /**
   * Space left free below the last row, in px.
   */
  bottom: number;
}

/**
 * The dialog's title is the cell's text, so the user sees what will be copied. The row is passed
 * as a table of one row, to be written like a whole table.
 */
function offerCopy(row: Row, column: number): void {
  const text = row[column] ?? '';
  const buttons = [
    { text: t('shared.preview.copyRow'), onPress: () => copyText(tableText([row])) },
    { text: t('shared.preview.copyCell'), onPress: () => copyText(text) },
  ];
  Alert.alert(text, undefined, buttons, { cancelable: true });
}

/**
 * One sideways scroller holds the rows above the header, the header and the list of body rows, so
 * all columns move together. Only the list scrolls the body up and down, which is why the header
 * stays in place.
 */
export function TableView(props: TableViewProps) {
  const { table, listed, query, sort, onSort, onNested, locked, width, bottom } = props;
  const { rows, top = 0, rtl = false } = table;
  const rightEnd = useRightEnd(rtl);
  const { fontScale } = useWindowDimensions();
  // Kept in state for the whole life of the view, because the sticky cells, the footer and the
  // scroll event must share one value.
  const [scrollX] = useState(() => new Animated.Value(0));
  // Writes the scroll offset straight into `scrollX`, so that scrolling renders nothing again.
  const onScroll = useMemo(
    () =>
      Animated.event([{ nativeEvent: { contentOffset: { x: scrollX } } }], {
        useNativeDriver: nativeDriver,
      }),
    [scrollX],
  );
  const isRearranged = query !== '' || sort !== undefined;
  // `BodyRow` is memoised and compares this object by identity. A new one on every render would
  // draw all visible rows again, so `onNested` should also keep its identity between renders.
  const setting = useMemo((): GridSetting => {
    function openRecord(row: Row) {
      const text = wholeText.get(row);
      if (text) onNested({ name: `record-${row[0]}.json`, text });
    }
    const grid = tableGrid(table, isRearranged, { windowWidth: width, fontScale });
    // The part of the grid outside the window. With a grid of 900 and a window of 400 it is 500. A
    // right-to-left table starts at offset 500, where the first column needs no shift, and at
    // offset 0 it needs -500 to stay at the right edge. From left to right, the shift is the
    // offset itself.
    const hidden = Math.max(0, grid.width - width);
    return {
      grid,
      sticky: { transform: [{ translateX: rtl ? Animated.subtract(scrollX, hidden) : scrollX }] },
      rtl,
      isSheet: table.sheet ?? false,
      windowWidth: width,
      locked,
      onPress: table.records && openRecord,
      onHold: locked ? undefined : offerCopy,
    };
  }, [table, isRearranged, rtl, scrollX, width, fontScale, locked, onNested]);

  // As wide as the window, not the grid, and moved along with the offset, so that figures and
  // notes stay in view in both directions.
  const footer = (table.figures || table.notes) && (
    <Animated.View style={[styles.footer, { width, transform: [{ translateX: scrollX }] }]}>
      {table.figures && <SheetFigures figures={table.figures} room={width - 2 * GUTTER} />}
      {table.notes && <NoteList notes={table.notes} isComments locked={locked} />}
    </Animated.View>
  );
  // Each row is told its place in the whole table, since merged ranges are found by it. With `top`
  // at 2, rows 0 and 1 stand above, row 2 is the header and the first body row has index 3.
  return (
    <Animated.ScrollView
      {...rightEnd}
      horizontal
      tabIndex={0}
      onScroll={onScroll}
      scrollEventThrottle={16}
      keyboardShouldPersistTaps="handled"
    >
      <View style={{ width: Math.max(width, setting.grid.width) }}>
        {top > 0 && (
          <ScrollView tabIndex={0} style={styles.above}>
            {rows.slice(0, top).map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: these rows never move
              <BodyRow key={index} row={row} index={index} setting={setting} isAboveHeader />
            ))}
          </ScrollView>
        )}
        {rows[top] && (
          <HeaderRow
            row={rows[top]}
            index={top}
            setting={setting}
            sort={sort}
            onSort={(column) => onSort(nextSort(sort, column))}
          />
        )}
        <FlatList
          // A new order or filter starts at its first row.
          key={`${sort?.column}:${sort?.desc}:${query}`}
          tabIndex={0}
          data={listed}
          renderItem={({ item, index }) => (
            <BodyRow row={item} index={top + 1 + index} setting={setting} />
          )}
          ListFooterComponent={footer}
          initialNumToRender={30}
          windowSize={9}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={{ paddingBottom: bottom }}
        />
      </View>
    </Animated.ScrollView>
  );
}

const styles = StyleSheet.create({
  // In a low window, a long title block must leave room for the body.
  above: { flexGrow: 0, flexShrink: 0, maxHeight: '40%' },
  footer: { paddingHorizontal: GUTTER, paddingBottom: GUTTER },
});
