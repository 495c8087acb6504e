/** A chart of a document or a sheet. Pressing a bar, slice or point shows its value underneath. */

import { createElement, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Line, Path, Rect, Text as SvgText } from 'react-native-svg';
import { clamp } from '#/base/clamp';
import { getLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { ChartShape } from '#/preview/readers/charts/chartDrawing';
import type { ChartModel } from '#/preview/readers/charts/chartModel';
import { chartShapes } from '#/preview/readers/charts/chartShapes';
import { AppText } from '#/ui/controls/AppText';
import { shapePress } from '#/ui/controls/shapePress';
import { arrowKeys } from '#/ui/keyboard/arrowKeys';
import { useTheme } from '#/ui/theme/theme';
import { type Palette, space } from '#/ui/theme/tokens';

/** The layout estimates the width of labels, so they can reach a little beyond the drawing. */
const BLEED = space.sm;

/**
 * Maps one shape to its svg element. `press` reaches only rectangles, paths and dots; lines and
 * texts are drawn without it, so a tip on one of those would not react to a press.
 */
function drawShape(shape: ChartShape, c: Palette, press: object) {
  switch (shape.k) {
    case 'rect': {
      const { x, y, w, h, fill } = shape;
      return <Rect x={x} y={y} width={w} height={h} fill={fill} {...press} />;
    }
    case 'path': {
      // A path without a fill needs the explicit 'none', because svg would otherwise fill it with
      // black. A faded fill keeps its stroke at full strength.
      const { d, fill = 'none', fade, stroke } = shape;
      const outline = stroke ? { stroke, strokeWidth: 2 } : {};
      return <Path d={d} fill={fill} fillOpacity={fade ? 0.3 : 1} {...outline} {...press} />;
    }
    case 'dot':
      return <Circle cx={shape.x} cy={shape.y} r={shape.r} fill={shape.fill} {...press} />;
    case 'line': {
      const { x1, y1, x2, y2, tone } = shape;
      const opacity = tone === 'axis' ? 0.8 : 0.25;
      return <Line {...{ x1, y1, x2, y2 }} stroke={c['fg-3']} strokeOpacity={opacity} />;
    }
    case 'text': {
      const { x, y, text, anchor, tone } = shape;
      const look = {
        fontSize: 11,
        fontFamily: 'sans-serif',
        fill: c[tone === 'fg' ? 'fg' : 'fg-3'],
      };
      return createElement(SvgText, { x, y, textAnchor: anchor, ...look }, text);
    }
  }
}

/** `room` is the width that the chart may take. */
export function ChartView({ chart, room }: { chart: ChartModel; room: number }) {
  const t = useT();
  const { c } = useTheme();
  // The lower bound wins over the room: with a room of 150 the chart is still 200 wide.
  const width = clamp(room, 200, 560);
  // An index into `shapes`, with -1 for no choice. `tips[-1]` is undefined, so the line underneath
  // then falls back to the notice about a cut chart or to nothing.
  const [picked, pick] = useState(-1);
  // Picking a shape only changes `picked`, so the layout is not computed again for it.
  const { height, shapes } = useMemo(() => chartShapes(chart, width, getLocale()), [chart, width]);
  // Has one entry for each shape, so that an index means the same in `tips`, `shapes` and
  // `picked`.
  const tips = shapes.map((shape) => ('tip' in shape ? shape.tip : undefined));
  const pickable = tips.flatMap((tip, at) => (tip ? at : []));
  // Moves among the shapes with a tip and stops at the ends. With `pickable` [2, 5, 7] and 5
  // picked, a step of 1 picks 7, and a further one finds nothing and stays. From -1, `indexOf`
  // gives -1, so a step of 1 lands on the first.
  const step = (by: number) => pick(pickable[pickable.indexOf(picked) + by] ?? picked);
  // The bleed is added on both sides and the viewBox starts at -BLEED, so the scale stays 1 and x
  // = 0 is still the chart's left edge. The negative margins of `bleed` make up for the extra
  // width.
  const canvas = { width: width + 2 * BLEED, height };
  return (
    <View style={[styles.chart, { width }]}>
      {!!chart.title && (
        <AppText size="small" weight="700" style={styles.centred}>
          {chart.title}
        </AppText>
      )}
      <View
        role="img"
        aria-label={chart.title || t('shared.preview.picture')}
        style={styles.bleed}
        {...(pickable.length > 0 && arrowKeys(step))}
      >
        {createElement(
          Svg,
          { ...canvas, viewBox: `${-BLEED} 0 ${canvas.width} ${height}` },
          ...shapes.map((shape, at) =>
            drawShape(shape, c, tips[at] ? shapePress(() => pick(at)) : {}),
          ),
        )}
      </View>
      <AppText size={12} tone="fg-3" aria-live="polite" style={styles.centred}>
        {tips[picked] ?? (chart.cut ? t('shared.preview.officeCut') : '')}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  chart: { gap: space.xs, marginVertical: space.sm },
  bleed: { marginHorizontal: -BLEED },
  centred: { textAlign: 'center' },
});
