/**
 * A text as numbered monospace rows, with find and fold. Long lines are cut into rows beforehand
 * and all rows have one height, so the list can jump to any of them without measuring.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { FlatList, ScrollView, StyleSheet, Text, View } from 'react-native';
import { markLine, type PreviewLine, previewLines } from '#/model/files/previewLines';
import { foldEnds, unfolded } from '#/model/files/previewViews';
import { lineColors } from '#/preview/readers/code/lineColors';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { space } from '#/ui/theme/tokens';
import { type CharCell, GRID_TEXT, LineRow } from './LineRow';

interface LineGridProps {
  content: PreviewContent;
  locked: boolean;
  width: number;
  bottom: number;
}

/**
 * Forty characters are measured together and the width is divided by their number, which gives an
 * average that may be a fraction of a pixel.
 */
const SAMPLE = '0'.repeat(40);
/**
 * Keeps narrow windows readable: at a width of 100, (100 − 70) / 7.4 would leave only 4 columns.
 */
const MIN_COLUMNS = 16;
const UNWRAPPED_COLUMNS = 500;
/** The gutter, the fold control and the margins. */
const ROW_MARGINS = 70;
/**
 * One shared set, so that "nothing folded" keeps its identity between renders and the memo of
 * visible rows isn't recomputed.
 */
const NONE: ReadonlySet<number> = new Set();

/**
 * The list's data are indexes into `lines`, not the lines themselves, so folding only changes
 * which indexes are passed. The sideways scroll view surrounds the list, which makes all rows move
 * together.
 */
export function LineGrid({ content, locked, width, bottom }: LineGridProps) {
  const { name, gridText, matches, levels, lineNumbers, formatted, file } = content;
  const { view, wrap, query, match } = content.state;
  // A starting guess, replaced once `CellProbe` has measured. With it, a width of 360 gives
  // floor(290 / 7.4) = 39 columns.
  const [cell, setCell] = useState<CharCell>({ w: 7.4, h: 19 });
  const isWrapping = wrap || view === 'compact';
  const fitting = Math.max(MIN_COLUMNS, Math.floor((width - ROW_MARGINS) / cell.w));
  // Even without wrapping a line is cut after 500 columns, which bounds the text that one row has
  // to lay out.
  const columns = isWrapping ? fitting : UNWRAPPED_COLUMNS;
  const lines = useMemo(() => previewLines(gridText, columns), [gridText, columns]);
  const colorsOf = useMemo(() => lineColors(gridText, name), [gridText, name]);
  // Folding needs the complete, well-formed text: with a limited or truncated one, the end of a
  // block might not be there.
  const canFold = view === 'pretty' && formatted.ok && !formatted.limited && !file.truncated;
  const { visible, foldOf, toggle } = useFolds(lines, canFold, query !== '');
  const longest = useMemo(
    () => lines.reduce((n, { text }) => Math.max(n, text.length), 0),
    [lines],
  );
  // For a longest row of 99 characters at 7.4 each this is 733 + 80 = 813, but never less than the
  // visible width.
  const gridWidth = isWrapping ? width : Math.max(width, Math.ceil(longest * cell.w) + 80);

  const list = useRef<FlatList<number>>(null);
  const sideways = useRef<ScrollView>(null);
  // Brings the current match into view, and does so again when the rows, the character size or the
  // width change, since each of these moves it. The index found in `lines` also fits the list,
  // because folds are suspended while there is a query.
  useEffect(() => {
    const at = matches[match];
    if (at === undefined) return;
    // Takes the last row that starts at or before the match. With rows starting at 0, 500 and
    // 1000, a match at 620 is in the second.
    const index = lines.findLastIndex((line) => line.at <= at);
    list.current?.scrollToIndex({ index, viewPosition: 0.3, animated: false });
    // Puts the match about half a screen from the left edge: 120 characters into its row, at 7.4
    // each and a width of 360, x is 888 − 180 = 708. Near the start of a row x would be negative
    // and is raised to 0.
    const x = (at - lines[index]!.at) * cell.w - width / 2;
    sideways.current?.scrollTo({ x: Math.max(0, x), animated: false });
  }, [matches, match, lines, cell, width]);

  function renderRow({ item: index }: { item: number }) {
    const line = lines[index]!;
    // Relies on each key starting with the line's number; `parseInt` stops at the first character
    // that isn't a digit.
    const shownNumber = Number.parseInt(line.key, 10);
    // `lineNumbers`, when present, maps a shown line to another number. The log levels are looked
    // up by the mapped number, not by the shown one.
    const number = lineNumbers?.[shownNumber - 1] ?? shownNumber;
    return (
      <LineRow
        number={line.n && number}
        pieces={markLine(line, matches, query.length, match)}
        colors={colorsOf(line)}
        level={levels?.lines[number - 1]}
        fold={canFold ? foldOf(index) : undefined}
        onFold={() => toggle(index)}
        {...{ cell, locked }}
      />
    );
  }

  return (
    <>
      <CellProbe onMeasure={setCell} />
      <ScrollView
        ref={sideways}
        horizontal
        tabIndex={isWrapping ? undefined : 0}
        scrollEnabled={!isWrapping}
        keyboardShouldPersistTaps="handled"
      >
        <View style={{ width: gridWidth }}>
          <FlatList
            ref={list}
            tabIndex={0}
            data={visible}
            keyExtractor={(index) => lines[index]!.key}
            renderItem={renderRow}
            getItemLayout={(_, index) => ({
              index,
              length: cell.h,
              offset: space.sm + cell.h * index,
            })}
            initialNumToRender={50}
            maxToRenderPerBatch={50}
            windowSize={11}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={{ paddingTop: space.sm, paddingBottom: space.sm + bottom }}
          />
        </View>
      </ScrollView>
    </>
  );
}

/** Folds belong to one set of rows, and are suspended during a search so that every match shows. */
function useFolds(lines: PreviewLine[], canFold: boolean, isSuspended: boolean) {
  const ends = useMemo(() => foldEnds(canFold ? lines : []), [lines, canFold]);
  // The folds are stored with the rows they were chosen for. When `lines` is replaced, the
  // comparison below fails and the old indexes are ignored, so no effect has to reset them.
  const [chosen, setChosen] = useState({ lines, folded: NONE });
  const folded = chosen.lines === lines && !isSuspended ? chosen.folded : NONE;
  return {
    visible: useMemo(() => unfolded(lines, ends, folded), [lines, ends, folded]),
    foldOf(index: number) {
      if (isSuspended || !ends.has(index)) return 'none' as const;
      return folded.has(index) ? ('folded' as const) : ('open' as const);
    },
    // Copies the set, since changing it in place would leave the memo of visible rows stale.
    // `delete` returns false for a row that wasn't folded, and that row is then added.
    toggle(index: number) {
      const next = new Set(folded);
      if (!next.delete(index)) next.add(index);
      setChosen({ lines, folded: next });
    },
  };
}

/** An invisible text that measures one character in the user's font and font scale. */
const CellProbe = ({ onMeasure }: { onMeasure(cell: CharCell): void }) => (
  <View aria-hidden style={styles.probe}>
    <Text
      style={GRID_TEXT}
      onLayout={({ nativeEvent: { layout } }) => {
        // A layout without size is ignored: a character width of 0 would make the number of
        // columns infinite.
        if (layout.width > 0 && layout.height > 0) {
          onMeasure({ w: layout.width / SAMPLE.length, h: layout.height });
        }
      }}
    >
      {SAMPLE}
    </Text>
  </View>
);

/**
 * The box is wide enough to keep the sample on one line, and `flex-start` lets the text take its
 * own width; stretched, it would report the width of the box.
 */
const styles = StyleSheet.create({
  probe: {
    position: 'absolute',
    right: 0,
    width: 2000,
    alignItems: 'flex-start',
    opacity: 0,
    pointerEvents: 'none',
  },
});
