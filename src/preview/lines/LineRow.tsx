/** One row of the line grid: its number, its fold control and its coloured text. */
import { createElement } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { MarkedPiece } from '#/model/files/previewLines';
import { paint, type RowColors, SYNTAX_COLORS } from '#/preview/readers/code/lineColors';
import { LOG_TINT, type LogLevel } from '#/preview/records/logLevels';
import { Icon } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { alpha, MONO, space } from '#/ui/theme/tokens';

/** The measured size of one character. */
export interface CharCell {
  w: number;
  /**
   * Used as the exact height of a row. The list computes its offsets from the same number, so the
   * two must stay equal.
   */
  h: number;
}

interface LineRowProps {
  /** Absent on the rows that continue a line. */
  number?: number;
  pieces: MarkedPiece[];
  colors: RowColors;
  level?: LogLevel;
  /** Absent when the whole text can't be folded; "none" on a row that opens no block. */
  fold?: 'none' | 'open' | 'folded';
  /**
   * Called for folding and unfolding alike; the parent decides which from its own state.
   */
  onFold(): void;
  cell: CharCell;
  /**
   * Makes the row's text unselectable.
   */
  locked: boolean;
}

/**
 * Shared by the rows and the probe that measures a character. If their styles differed, the column
 * count and the scroll positions would be wrong.
 */
export const GRID_TEXT = { fontFamily: MONO, fontSize: 12, lineHeight: 19 };
const DIFF_TINT = { add: 'rgba(16,185,129,0.18)', del: 'rgba(244,63,94,0.18)' };

/**
 * Draws what it is given and keeps no state: matches arrive as marked pieces, and syntax colours
 * as spans that `paint` combines with them.
 */
export function LineRow(props: LineRowProps) {
  const { number, pieces, colors, level, fold, onFold, cell, locked } = props;
  const t = useT();
  const { c, name } = useTheme();
  const diffTint = colors.diff === 'at' ? c['surface-2'] : colors.diff && DIFF_TINT[colors.diff];
  // A log level's tint wins over a diff tint, and a row with neither has no background.
  const tint = (level && LOG_TINT[level]) ?? diffTint ?? undefined;
  const marks = {
    current: { backgroundColor: c.accent, color: c['accent-fg'] },
    found: { backgroundColor: alpha(c.accent, 0.25), color: c.fg },
  };
  // A search mark replaces the syntax colour instead of mixing with it. Pieces that need no style
  // stay plain strings, which saves a `Text` for each of them.
  const spans = paint(pieces, colors.spans, colors.from).map(({ text, mark, t: role }) => {
    const style = mark ? marks[mark] : role && { color: SYNTAX_COLORS[name][role] };
    return style ? createElement(Text, { style }, text) : text;
  });
  // Wide enough never to wrap. `numberOfLines` would collapse the indentation in a browser.
  const width = (pieces.reduce((sum, { text }) => sum + text.length, 0) + 2) * cell.w * 3;
  // A fold of "none" still reserves a slot as wide as the button, so its text lines up with that
  // of the rows that can fold. Without any folding the slot shrinks to a small gap and the number
  // column is wider.
  return (
    <View style={[styles.row, { height: cell.h, backgroundColor: tint }]}>
      <Text
        selectable={false}
        allowFontScaling={false}
        numberOfLines={1}
        style={[styles.number, { width: fold ? 32 : 40, color: c['fg-3'] }]}
      >
        {number}
      </Text>
      {fold === 'open' || fold === 'folded' ? (
        <Pressable
          role="button"
          aria-label={t(fold === 'open' ? 'shared.preview.fold' : 'shared.preview.unfold')}
          aria-expanded={fold === 'open'}
          hitSlop={{ left: space.xxl, right: space.lg }}
          onPress={onFold}
          style={styles.fold}
        >
          <Icon
            name={fold === 'open' ? 'chevronDown' : 'chevronRight'}
            size={14}
            color={c['fg-2']}
          />
        </Pressable>
      ) : (
        <View style={fold ? styles.fold : styles.gap} />
      )}
      {createElement(
        Text,
        { selectable: !locked, style: [styles.text, { width, color: c.fg }] },
        ...spans,
        fold === 'folded' && ' …',
      )}
    </View>
  );
}

/**
 * The row hides its overflow because the text is deliberately laid out wider than its characters
 * need. Number and text must not shrink, or the columns would no longer line up.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', overflow: 'hidden' },
  number: { flexShrink: 0, fontFamily: MONO, fontSize: 10, textAlign: 'right' },
  fold: { width: space.xl, alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center' },
  gap: { width: space.md },
  text: { ...GRID_TEXT, flexShrink: 0, textAlign: 'left' },
});
