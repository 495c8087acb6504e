/** Names what a heatmap or a stacked chart draws without words: its series and its numbered rows. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { colorAt } from '#/spaces/modules/dashboards/visuals/colors';
import { GRID_LEFT } from '#/spaces/modules/dashboards/visuals/grids';
import { type DashboardVisual, visualWidth } from '#/spaces/modules/dashboards/visuals/types';
import { AppText } from '#/ui/controls/AppText';
import { Row } from '#/ui/layout/stacks';
import { space } from '#/ui/theme/tokens';
import { MAX_CANVAS_WIDTH } from './Canvas';
import { Dot } from './ValueList';

/**
 * The order of the names carries meaning: the position of a series sets its colour or letter, and
 * the position of a row sets its number.
 */
export interface GridKeyProps {
  /**
   * Not every visual has axes, and ModuleVisual mounts this component only for one that does.
   */
  axes: NonNullable<DashboardVisual['axes']>;
  /**
   * True puts the series above the drawing as column headings; false lists them with coloured
   * dots.
   */
  isHeatmap: boolean;
  /** The drawing. */
  children: ReactNode;
}

/** The characters that fit across a heatmap on a narrow phone. */
const HEADING_ROOM = 24;

/**
 * Counts from zero, so 0 gives A and 2 gives C.
 */
const letterAt = (at: number) => String.fromCharCode('A'.charCodeAt(0) + at);

/**
 * One name that is too long turns all headings into letters, so that the row stays uniform. With 4
 * series there is room for 6 characters each, as 4 × 6 = 24; a name of 7 makes 28 and brings the
 * letters. Names serve as React keys, so they must differ within the series and within the rows.
 */
export function GridKey({ axes: { rows, series }, isHeatmap, children }: GridKeyProps) {
  // Columns that are too narrow for their names get letters, which the key below explains.
  const isLettered =
    isHeatmap && series.some(({ length }) => length * series.length > HEADING_ROOM);
  return (
    <View aria-hidden style={styles.block}>
      {isHeatmap ? (
        <View style={styles.columns}>
          {series.map((name, at) => (
            <AppText key={name} size="caption" tone="fg-2" cap="chrome" style={styles.column}>
              {isLettered ? letterAt(at) : name}
            </AppText>
          ))}
        </View>
      ) : (
        <View style={styles.names}>
          {series.map((name, at) => (
            <Row key={name} gap="xs" style={styles.name}>
              <Dot color={colorAt(at)} />
              <AppText size="caption" tone="fg-2" style={styles.text}>
                {name}
              </AppText>
            </Row>
          ))}
        </View>
      )}
      {children}
      {isLettered && <Names names={series} markAt={letterAt} />}
      <Names names={rows} markAt={(at) => String(at + 1)} />
    </View>
  );
}

/**
 * The mark is worked out from the position, and must match what stands in the drawing or the
 * headings. Rows pass a function that adds one, so the first row reads "1." and not "0.".
 */
function Names({ names, markAt }: { names: readonly string[]; markAt(at: number): string }) {
  return (
    <View style={styles.names}>
      {names.map((name, at) => (
        <AppText key={name} size="caption" tone="fg-2" style={styles.name}>
          {`${markAt(at)}. ${isolate(name)}`}
        </AppText>
      ))}
    </View>
  );
}

/**
 * The block has the same greatest width as the canvas, and the left margin of the headings is a
 * percentage of it. They therefore stay above their columns at any width.
 */
const styles = StyleSheet.create({
  block: { width: '100%', maxWidth: MAX_CANVAS_WIDTH, alignSelf: 'center', gap: space.xxs },
  columns: { flexDirection: 'row', marginLeft: `${(100 * GRID_LEFT) / visualWidth}%` },
  column: { flex: 1, textAlign: 'center' },
  names: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.md },
  name: { maxWidth: '100%' },
  text: { flexShrink: 1 },
});
