/** The rows of the table view and the frames of their cells. */

import { memo, type ReactNode } from 'react';
import { Animated, Pressable, StyleSheet, View, type ViewStyle } from 'react-native';
import { type CellLook, cellLook } from '#/model/tables/cellLook';
import type { Row } from '#/model/tables/tableCells';
import type { TableSort } from '#/model/tables/tableView';
import { Icon } from '#/ui/controls/Icon';
import { menuPress } from '#/ui/controls/menuPress';
import { selectedState } from '#/ui/controls/selectedState';
import { useTheme } from '#/ui/theme/theme';
import { type Palette, space } from '#/ui/theme/tokens';
import { cellKeys, cellRow } from './cellKeys';
import { edgesOf, SheetCell, verticalPlacement } from './SheetCell';
import type { CellPlace, TableGrid } from './tableGrid';

/** What all rows of one table share. */
export interface GridSetting {
  grid: TableGrid;
  /** Keeps the first column in view without rendering it again. */
  sticky: { transform: { translateX: Animated.AnimatedNode }[] };
  /** The first column stands at the right. */
  rtl: boolean;
  /**
   * Decides where text stands in a cell that doesn't say so itself: at the bottom in sheets, else
   * at the top.
   */
  isSheet: boolean;
  windowWidth: number;
  locked: boolean;
  /**
   * Set for tables of records only.
   */
  onPress?(row: Row): void;
  /**
   * Missing when the table is locked.
   */
  onHold?(row: Row, column: number): void;
}

interface RowProps {
  row: Row;
  /** The row's place in the table. */
  index: number;
  /**
   * The same object for all rows, so that `memo` can skip the unchanged ones.
   */
  setting: GridSetting;
}

/**
 * The order counts: the cell's own edges replace the divider colours, and a merged range that goes
 * on below loses its bottom line last of all. The background is always set, because the other
 * columns pass beneath the sticky one.
 */
function frameOf(place: CellPlace, look: CellLook, c: Palette, ground: string): ViewStyle {
  return {
    width: place.width,
    backgroundColor: look.fill ?? ground,
    borderRightColor: c.divider,
    borderBottomColor: c.divider,
    ...edgesOf(look, c['fg-3']),
    ...(place.isOpenBelow && { borderBottomWidth: 0 }),
  };
}

/**
 * Draws the places that the grid gives for this row, so cells covered by a merge or a long text
 * never reach `draw`. Only a sticky place gets an animated wrapper, which carries the key as it is
 * then the list's child. For right-to-left tables the row is reversed, while column numbers stay
 * the same.
 */
function cellsOf({ row, index, setting }: RowProps, draw: (place: CellPlace) => ReactNode) {
  return (
    <View {...cellRow(setting.rtl)} style={[styles.row, setting.rtl && styles.reversed]}>
      {setting.grid.placesOf(row, index).map((place) =>
        place.isSticky ? (
          <Animated.View key={place.column} style={[styles.sticky, setting.sticky]}>
            {draw(place)}
          </Animated.View>
        ) : (
          draw(place)
        ),
      )}
    </View>
  );
}

/**
 * Drawn again only when its row, index, setting or the theme changes, which keeps scrolling
 * through long lists cheap.
 */
export const BodyRow = memo((props: RowProps & { isAboveHeader?: boolean }) => {
  const { row, isAboveHeader } = props;
  const { isSheet, rtl, windowWidth, locked, onPress, onHold } = props.setting;
  const start = rtl ? 'right' : 'left';
  const { c } = useTheme();
  return cellsOf(props, (place) => {
    const { column } = place;
    const look = cellLook(row, column, c.surface);
    // A title that is centred over the whole sheet would begin outside the window.
    if (!look.align || (isAboveHeader && place.width > windowWidth)) look.align = start;
    // The frame must follow `styles.cell`, or the line that it removes below a merged range would
    // come back.
    const style = [
      styles.cell,
      frameOf(place, look, c, c.surface),
      verticalPlacement(look, isSheet),
    ];
    const content = <SheetCell row={row} column={column} look={look} locked={locked} />;
    // With nothing to press or hold, a plain view is enough, and the cell takes no focus.
    if (!onPress && !onHold) {
      return (
        <View key={column} style={style}>
          {content}
        </View>
      );
    }
    // In a table of records, the first cell is the row's one tab stop. The others have -1: the Tab
    // key skips them, but the arrow keys can still focus them.
    const isButton = onPress !== undefined && column === 0;
    // Stays undefined without `onHold`, so that neither the menu nor the Enter key gets an action.
    // The button cell passes no Enter action either, which leaves that key to its normal press.
    const onLongPress = onHold && (() => onHold(row, column));
    return (
      <Pressable
        key={column}
        role={isButton ? 'button' : undefined}
        tabIndex={isButton ? 0 : -1}
        onPress={onPress && (() => onPress(row))}
        onLongPress={onLongPress}
        {...menuPress(onLongPress)}
        {...cellKeys(isButton ? undefined : onLongPress)}
        style={style}
      >
        {content}
      </Pressable>
    );
  });
});

export function HeaderRow(props: RowProps & { sort?: TableSort; onSort(column: number): void }) {
  const { row, sort, onSort } = props;
  const align = props.setting.rtl ? 'right' : 'left';
  const { c } = useTheme();
  return cellsOf(props, (place) => {
    const { column } = place;
    // The later fields win: a header is bold and starts at the table's first side, whatever the
    // sheet says. The copy leaves the result of `cellLook` unchanged.
    const look: CellLook = { ...cellLook(row, column, c.surface), align, bold: true };
    const isSorted = sort?.column === column;
    // An empty heading is announced by its number counted from 1, so column 2 is "3". The content
    // is locked so that a link in it can't take the press that should sort.
    return (
      <Pressable
        key={column}
        role="button"
        aria-label={row[column] || String(column + 1)}
        {...selectedState(isSorted)}
        {...cellKeys(undefined)}
        onPress={() => onSort(column)}
        style={[styles.cell, styles.heading, frameOf(place, look, c, c['surface-2'])]}
      >
        <SheetCell row={row} column={column} look={look} locked />
        {isSorted && (
          <View style={styles.arrow}>
            <Icon
              name={sort.desc ? 'arrowDown' : 'arrowUp'}
              size={14}
              stroke={2.4}
              color={look.color ?? c.accent}
            />
          </View>
        )}
      </Pressable>
    );
  });
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  reversed: { flexDirection: 'row-reverse' },
  sticky: { zIndex: 1, flexDirection: 'row' },
  cell: {
    minHeight: space.xxl,
    paddingHorizontal: space.sm,
    paddingVertical: space.xs + space.xxs,
    borderRightWidth: 1,
    borderBottomWidth: 1,
  },
  heading: { minHeight: 40, maxHeight: 160, overflow: 'hidden', justifyContent: 'center' },
  arrow: { position: 'absolute', right: space.xxs, top: 0, bottom: 0, justifyContent: 'center' },
});
