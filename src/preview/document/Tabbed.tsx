/** A line with tab stops, as pieces side by side. The stops are scaled down to fit a phone. */
import { createElement } from 'react';
import { StyleSheet, Text, type TextStyle, useWindowDimensions, View } from 'react-native';
import { sumOf } from '#/base/lists';
import { type DocRun, splitTabs, type TabLayout } from '#/preview/readers/word/blocks';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { type RunSetting, runsText } from './runs';

interface TabbedProps {
  list: readonly DocRun[];
  tabs: TabLayout;
  style: TextStyle;
  how: RunSetting;
}

const FITTED_WIDTH = 220;
const MIN_PIECE = 16;
const GAP = space.xs;
/** Up to this many characters before the last tab are a label, whose words don't break. */
const MAX_LABEL = 12;
/** Up to this many characters at a right stop are an amount or a date, which doesn't break either. */
const MAX_AMOUNT = 16;
const DOTS = '.'.repeat(300);

const lengthOf = (runs: DocRun[]) => sumOf(runs.map(({ text }) => text.length));

export function Tabbed({ list, tabs: { at, end, dots, rtl }, style, how }: TabbedProps) {
  const { c } = useTheme();
  const { fontScale } = useWindowDimensions();
  // With large text the pieces move to further lines, where shrinking would break their words.
  const row = [styles.row, rtl && styles.reversed, useIsTextLarge() && styles.wrapping];
  const [near, far] = rtl ? (['right', 'left'] as const) : (['left', 'right'] as const);
  const gap = rtl ? styles.gapAtLeft : styles.gapAtRight;
  const pieces = splitTabs(list);
  const last = pieces.pop()!;
  const scale = Math.min(1, FITTED_WIDTH / Math.max(1, at.at(end ? -2 : -1) ?? 1));
  const flexShrink = lengthOf(pieces.flat()) <= MAX_LABEL ? 0 : 1;
  const leading = pieces.map((runs, index) => {
    const toStop = ((at[index] ?? 0) - (at[index - 1] ?? 0)) * scale;
    const isBeforeEnd = end && index === pieces.length - 1;
    const minWidth = isBeforeEnd ? 0 : Math.max(MIN_PIECE, toStop) - GAP;
    return runsText(runs, [style, gap, { minWidth, flexShrink, textAlign: near }], how);
  });
  const leader = dots && (
    <View
      aria-hidden
      style={[styles.leader, gap, { height: style.lineHeight && style.lineHeight * fontScale }]}
    >
      <Text selectable={false} style={[style, styles.dots, { color: c['fg-3'] }]}>
        {DOTS}
      </Text>
    </View>
  );
  const rest = [
    style,
    dots ? styles.afterDots : styles.rest,
    { textAlign: end ? far : near },
    end && lengthOf(last) <= MAX_AMOUNT && styles.whole,
  ];
  return createElement(View, { style: row }, ...leading, leader, runsText(last, rest, how));
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  reversed: { flexDirection: 'row-reverse' },
  gapAtLeft: { marginLeft: GAP },
  gapAtRight: { marginRight: GAP },
  wrapping: { flexWrap: 'wrap', columnGap: space.sm },
  rest: { flexGrow: 1, flexShrink: 1 },
  // The dots follow the last line of a long text.
  afterDots: { alignSelf: 'flex-end', flexShrink: 1 },
  whole: { flexShrink: 0 },
  leader: {
    flexGrow: 1,
    minWidth: MIN_PIECE,
    alignSelf: 'flex-end',
    overflow: 'hidden',
  },
  dots: { position: 'absolute', width: 3000, textAlign: 'left', fontWeight: '400' },
});
