/** Lays out the charts whose value axis is vertical: columns, lines, areas and scatter plots. */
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
import { type Axis, type Plot, type PlotPoint, type PlotSeries, shareOf } from './plot';
import { shortNumber } from './shortNumber';

/**
 * The plot area runs from y = 14 (184 − 170) down to y = 184, and category labels sit below it.
 */
const PLOT_HEIGHT = 170;
const PLOT_BOTTOM = 184;
const LABEL_BASELINE = 198;
const HEIGHT = 204;
const LEGEND_TOP = 206;

/** The plot with its place between the axes' texts. */
interface Frame extends Plot {
  left: number;
  width: number;
  /** The width of one category. */
  slot: number;
}

export function verticalChart(plot: Plot, width: number, locale: string): ChartDrawing {
  // Room for an axis's widest tick text plus 8, so the plot's left edge moves with the length of
  // the primary axis's texts.
  const gutter = (axis: Axis) => CHAR_WIDTH * longest(axis.tickTexts) + 8;
  const left = gutter(plot.primary);
  // Without a secondary axis, 6 is left free on the right. The floor of 40 keeps the slot width
  // positive when the tick texts use up nearly all of a narrow chart.
  const inner = Math.max(width - left - (plot.secondary ? gutter(plot.secondary) : 6), 40);
  const frame = { ...plot, left, width: inner, slot: inner / plot.labels.length };
  // Only a plot made up wholly of dots gets a numeric horizontal axis; any other mix is placed by
  // category slots.
  const content = plot.series.every(({ kind }) => kind === 'dot')
    ? scatter(frame, locale)
    : [...columns(frame), ...linesAndAreas(frame), ...categoryLabels(frame)];
  const shapes = [...axes(frame), ...content];
  const hasLegend = plot.legendItems.length > 0;
  return {
    shapes,
    height: hasLegend ? legend(shapes, plot.legendItems, width, LEGEND_TOP) : HEIGHT,
  };
}

/**
 * Y grows downwards, so a larger share gives a smaller y: a share of 0.5 lands at 184 − 85 = 99.
 */
const yOn = (axis: Axis, value: number) => PLOT_BOTTOM - shareOf(axis, value) * PLOT_HEIGHT;

/**
 * A series marked as second falls back to the primary axis when the plot has no secondary one.
 */
const yOf = (frame: Frame, series: PlotSeries, value: number) =>
  yOn((series.second && frame.secondary) || frame.primary, value);

/**
 * With left 30 and slot 50, category 2 is centred at 30 + 100 + 25 = 155.
 */
const middleOf = ({ left, slot }: Frame, category: number) =>
  round1(left + slot * category + slot / 2);

function axes({ primary, secondary, left, width }: Frame): ChartShape[] {
  // Grid lines come from the primary ticks alone, and the tick at 0 is drawn in the axis tone. The
  // secondary axis adds only texts, so its ticks needn't line up with the grid.
  const shapes = primary.ticks.flatMap((tick, index): ChartShape[] => {
    const y = round1(yOn(primary, tick));
    return [
      { k: 'line', x1: left, y1: y, x2: left + width, y2: y, tone: tick ? 'grid' : 'axis' },
      label(left - 6, round1(y + 4), primary.tickTexts[index]!, 'end'),
    ];
  });
  secondary?.ticks.forEach((tick, index) => {
    const y = round1(yOn(secondary, tick) + 4);
    shapes.push(label(left + width + 6, y, secondary.tickTexts[index]!, 'start'));
  });
  return shapes;
}

function columns(frame: Frame): ChartShape[] {
  const { bars, isStacked, slot } = frame;
  // Bars fill 72% of a slot, leaving 14% free on each side. With a slot of 50 and three series
  // side by side, each bar gets 36 / 3 = 12 and the third starts 7 + 24 = 31 into the slot.
  // Stacked series share one full-width position and are told apart by their start and end values.
  const barWidth = Math.max(1, (0.72 * slot) / (isStacked ? 1 : bars.length));
  return bars.flatMap((series, place) =>
    series.points.flatMap(({ category, start, end, text, tip }) => {
      const x = frame.left + slot * category + 0.14 * slot + (isStacked ? 0 : place * barWidth);
      // The larger value is the upper edge whichever end it is, so a bar that runs below its start
      // still gets a positive height.
      const top = yOf(frame, series, Math.max(start, end));
      const bottom = yOf(frame, series, Math.min(start, end));
      // One unit is taken off the width as a gap between neighbours; the minimum of 1 keeps a bar
      // with equal start and end visible.
      const box = rounded(x, top, Math.max(barWidth - 1, 1), Math.max(bottom - top, 1));
      const bar: ChartShape = { k: 'rect', ...box, fill: series.color, tip };
      if (!frame.hasValueLabels || text.length * CHAR_WIDTH > barWidth) return bar;
      return [bar, label(round1(x + barWidth / 2), round1(top - 3), text, 'middle', 'fg')];
    }),
  );
}

/** A missing value breaks a line in two. */
function unbrokenRuns(points: PlotPoint[]): PlotPoint[][] {
  const runs: PlotPoint[][] = [];
  points.forEach((point, index) => {
    // Needs points in ascending category order. Categories 0, 1, 3, 4 give the runs [0, 1] and [3,
    // 4]; the first point has no predecessor and so opens a run.
    if (points[index - 1]?.category === point.category - 1) runs.at(-1)!.push(point);
    else runs.push([point]);
  });
  return runs;
}

function linesAndAreas(frame: Frame): ChartShape[] {
  const shapes: ChartShape[] = [];
  for (const series of frame.series) {
    if (series.kind !== 'line' && series.kind !== 'area') continue;
    for (const run of unbrokenRuns(series.points)) {
      const dots = run.map(({ category, start, end, tip }) => ({
        x: middleOf(frame, category),
        y: round1(yOf(frame, series, end)),
        base: round1(yOf(frame, series, start)),
        tip,
      }));
      // A run of one point yields only a move command, which strokes nothing, so its dot is what
      // shows.
      const line = `M ${dots.map(({ x, y }) => `${x} ${y}`).join(' L ')}`;
      if (series.kind === 'area') {
        // The outline goes forward along the values and back along the bases in reverse order;
        // without the reversal the area's edges would cross.
        const back = dots.map(({ x, base }) => `${x} ${base}`).reverse();
        shapes.push({
          k: 'path',
          d: `${line} L ${back.join(' L ')} Z`,
          fill: series.color,
          fade: true,
        });
      }
      shapes.push({ k: 'path', d: line, stroke: series.color });
      for (const { x, y, tip } of dots)
        shapes.push({ k: 'dot', x, y, r: 2.5, fill: series.color, tip });
    }
  }
  return shapes;
}

/** When the labels don't fit side by side, only every few are shown. */
function categoryLabels(frame: Frame): ChartShape[] {
  const { labels, slot } = frame;
  // Label width is capped at 10 characters, so one very long name can't thin out the rest. If a
  // label needs 66 and a slot is 25, the step is 3 and each shown label may use 75.
  const step = Math.max(1, Math.ceil((CHAR_WIDTH * Math.min(longest(labels), 10) + 6) / slot));
  return labels.flatMap((name, category) =>
    category % step === 0
      ? label(middleOf(frame, category), LABEL_BASELINE, shortened(name, slot * step), 'middle')
      : [],
  );
}

function scatter(frame: Frame, locale: string): ChartShape[] {
  // Without its own horizontal value, a point takes its 1-based position: 1, 2, 3.
  const acrossOf = (series: PlotSeries, index: number) => series.across?.[index] ?? index + 1;
  const all = frame.series.flatMap((series) => series.values.map((_, at) => acrossOf(series, at)));
  const min = Math.min(...all);
  const max = Math.max(...all);
  const xOf = (across: number) =>
    round1(frame.left + 4 + ((across - min) / (max - min || 1)) * (frame.width - 8));
  const dots = frame.series.flatMap((series) =>
    series.points.map(({ category, end, text }): ChartShape => {
      // For a scatter plot, a point's category serves as the index into its series' horizontal
      // values.
      const across = acrossOf(series, category);
      const tip = `${shortNumber(across, locale)}; ${text}`;
      return {
        k: 'dot',
        x: xOf(across),
        y: round1(yOf(frame, series, end)),
        r: 3.5,
        fill: series.color,
        tip,
      };
    }),
  );
  const marks = [min, (min + max) / 2, max].map((across) =>
    label(xOf(across), LABEL_BASELINE, shortNumber(across, locale), 'middle'),
  );
  return [...dots, ...marks];
}
