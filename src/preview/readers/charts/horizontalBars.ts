/** Lays out a bar chart whose bars run from left to right, one row for each category. */
import {
  CHAR_WIDTH,
  type ChartDrawing,
  type ChartShape,
  label,
  legend,
  longest,
  round1,
  rounded,
  shortened,
} from './chartDrawing';
import { type Plot, shareOf } from './plot';

/** Room for the value label after the longest bar. */
const RIGHT_GUTTER = 34;

/**
 * Grid lines are pushed before the bars, so the bars are drawn over them.
 */
export function horizontalBars(plot: Plot, width: number): ChartDrawing {
  const { labels, bars, isStacked, primary, legendItems } = plot;
  // Long labels get at most 38 per cent of the width and are shortened to fit.
  const gutter = Math.min(0.38 * width, CHAR_WIDTH * longest(labels) + 8);
  const rowHeight = isStacked ? 18 : Math.max(18, 12 * bars.length + 10);
  // Three bars side by side give a row of 46 px and 40 / 3 px for each bar; stacked bars share one
  // track of 10 px.
  const thickness = isStacked ? rowHeight - 8 : (rowHeight - 6) / bars.length;
  const bottom = labels.length * rowHeight;
  // At a width of 300 with a gutter of 14, the axis is 300 - 14 - 34 = 252 px long, so a share of
  // 0.25 takes 63 px.
  const xOf = (value: number) => gutter + shareOf(primary, value) * (width - gutter - RIGHT_GUTTER);
  const shapes = primary.ticks.flatMap((tick, index): ChartShape[] => [
    { k: 'line', x1: xOf(tick), y1: 0, x2: xOf(tick), y2: bottom, tone: tick ? 'grid' : 'axis' },
    label(xOf(tick), bottom + 13, primary.tickTexts[index]!, 'middle'),
  ]);
  labels.forEach((name, category) => {
    const rowTop = category * rowHeight;
    shapes.push(label(gutter - 6, rowTop + rowHeight / 2 + 4, shortened(name, gutter - 8), 'end'));
    bars.forEach(({ points, color }, place) => {
      // Missing values have no point, so a point's index may differ from its category.
      const point = points.find((candidate) => candidate.category === category);
      if (!point) return;
      // A negative value ends to the left of its start.
      const left = xOf(Math.min(point.start, point.end));
      const right = xOf(Math.max(point.start, point.end));
      const top = rowTop + 3 + (isStacked ? 0 : place * thickness);
      // A zero value still gets 1 px.
      const box = rounded(left, top, Math.max(right - left, 1), thickness - 1);
      shapes.push({ k: 'rect', ...box, fill: color, tip: point.tip });
      if (!plot.hasValueLabels) return;
      shapes.push(
        label(round1(right + 4), round1(top + thickness / 2 + 3), point.text, 'start', 'fg'),
      );
    });
  });
  const hasLegend = legendItems.length > 0;
  // `legend` appends to the same array that is returned here, so its swatches and names are part
  // of the drawing.
  return {
    shapes,
    height: hasLegend ? legend(shapes, legendItems, width, bottom + 22) : bottom + 20,
  };
}
