/** A paragraph of a document: a heading, a list item, a line with tab stops or running text. */

import { StyleSheet, Text, type TextStyle, View } from 'react-native';
import { clamp } from '#/base/clamp';
import type { DocParagraph } from '#/preview/readers/word/blocks';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { type RunSetting, runsText } from './runs';
import { Tabbed } from './Tabbed';

export const BODY_SIZE = 15;
/** By heading level; body text is level 0. */
const SIZES = [BODY_SIZE, 21, 18, 16, 15];
const LINE_HEIGHT = 1.45;
const LIST_STEP = 22;
const MAX_MARK_WIDTH = 80;
const MAX_EM_SPACES = 6;
/** Without it, the dot of "1." would stand on the wrong side. */
const RIGHT_TO_LEFT = '\u200f';

/** Indents are made for a sheet of paper, and would leave a phone no room for the text. */
const MAX_INDENT = 110;
const indentOf = (px: number) => clamp(px, 0, MAX_INDENT);
/** Deep levels of a list go on in small steps, so that they can still be told apart. */
const listIndentOf = (px: number) => indentOf(px) + clamp((px - MAX_INDENT) / 4, 0, 60);

interface ParagraphProps {
  block: DocParagraph;
  /** In px, with the indents. */
  room: number;
  how: RunSetting;
}

export function Paragraph({ block, room, how }: ParagraphProps) {
  const { c } = useTheme();
  const { runs, heading = 0, list, tabs, first = 0, indent, rtl } = block;
  const fontSize = SIZES[heading] ?? BODY_SIZE;
  const largest = runs.reduce((most, { size = 0 }) => Math.max(most, BODY_SIZE * size), fontSize);
  const style: TextStyle = {
    fontSize,
    lineHeight: largest * LINE_HEIGHT * (block.line ?? 1),
    fontWeight: heading ? '700' : '400',
    color: c.fg,
    textAlign: block.align ?? 'left',
  };
  function margins(begin: number, markWidth = 0) {
    // It gives way until the text has half the room. Otherwise a phone shows a word a line.
    const end = clamp(room / 2 - begin - markWidth, 0, indentOf(block.right ?? 0));
    return {
      marginTop: block.before ?? (heading ? space.md : space.xxs),
      marginBottom: block.after ?? (heading ? space.xs : space.xxs),
      marginLeft: rtl ? end : begin,
      marginRight: rtl ? begin : end,
    };
  }
  const role = heading ? { role: 'heading' as const, 'aria-level': 2 } : {};
  const tabbed = tabs && <Tabbed list={runs} tabs={tabs} style={style} how={how} />;

  if (list) {
    const markWidth = first < 0 ? Math.min(-first, MAX_MARK_WIDTH) : LIST_STEP;
    const begin = Math.max(0, listIndentOf(indent ?? (list.level + 1) * LIST_STEP) - markWidth);
    return (
      <View style={[styles.item, rtl && styles.reversed, margins(begin, markWidth)]}>
        <Text
          selectable={!how.locked}
          style={[
            style,
            styles.mark,
            rtl && styles.markAtRight,
            { minWidth: markWidth, color: c['fg-3'] },
          ]}
        >
          {rtl ? RIGHT_TO_LEFT + list.mark : list.mark}
        </Text>
        <View style={styles.fill}>{tabbed ?? runsText(runs, style, how, role)}</View>
      </View>
    );
  }
  if (tabbed) return <View style={margins(indentOf(indent ?? 0))}>{tabbed}</View>;
  const lead = '\u2003'.repeat(clamp(Math.round(first / fontSize), 0, MAX_EM_SPACES));
  const begin = indentOf((indent ?? 0) + Math.min(0, first));
  return runsText(runs, [style, margins(begin)], how, { lead, ...role });
}

const styles = StyleSheet.create({
  item: { flexDirection: 'row' },
  reversed: { flexDirection: 'row-reverse' },
  mark: { textAlign: 'left', paddingRight: space.sm, maxWidth: '50%' },
  markAtRight: { textAlign: 'right', paddingRight: 0, paddingLeft: space.sm },
  fill: { flex: 1 },
});
