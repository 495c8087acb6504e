/** What every chart with axes needs before it is laid out: stacked spans, scales and texts. */
import { clampOrMin } from '#/preview/readers/office/values';
import type { LegendItem } from './chartDrawing';
import type { ChartModel, ChartSeries } from './chartModel';
import { shortNumber } from './shortNumber';

export interface ChartScale {
  from: number;
  to: number;
  ticks: number[];
}

export interface Axis extends ChartScale {
  tickTexts: string[];
}

/** A value of a series. It reaches from `start` to `end` on the series' axis. */
export interface PlotPoint {
  category: number;
  start: number;
  end: number;
  text: string;
  tip: string;
}

export interface PlotSeries extends ChartSeries {
  color: string;
  /** Missing values have no point. */
  points: PlotPoint[];
}

export interface Plot {
  labels: string[];
  series: PlotSeries[];
  bars: PlotSeries[];
  isStacked: boolean;
  hasValueLabels: boolean;
  primary: Axis;
  secondary?: Axis;
  legendItems: LegendItem[];
}

const MAX_TICKS = 12;
const MAX_LABELLED_BARS = 12;
/** Below this a step would underflow to 0, and every position would be NaN. */
const MIN_RANGE = 1e-300;

/** Round ticks that cover the range and always include zero. */
export function scale(min: number, max: number): ChartScale {
  const low = Math.min(min, 0);
  const high = Math.max(max, 0) - low < MIN_RANGE ? low + 1 : Math.max(max, 0);
  const rough = (high - low) / 4;
  const magnitude = 10 ** Math.floor(Math.log10(rough));
  const step = magnitude * ([1, 2, 2.5, 5].find((factor) => factor * magnitude >= rough) ?? 10);
  const from = Math.floor(low / step) * step;
  const to = Math.ceil(high / step) * step;
  const ticks: number[] = [];
  for (let tick = from; tick <= to + step / 2 && ticks.length < MAX_TICKS; tick += step) {
    ticks.push(Math.abs(tick) < step / 1e6 ? 0 : tick);
  }
  return { from, to, ticks };
}

/** Where a value lies on an axis, from 0 to 1. */
export const shareOf = ({ from, to }: ChartScale, value: number) => (value - from) / (to - from);

export function plotOf(chart: ChartModel, locale: string): Plot {
  const series = plotSeries(chart, locale);
  const bars = series.filter(({ kind }) => kind === 'bar');
  const firsts = series.filter(({ second }) => !second);
  const seconds = series.filter(({ second }) => second);
  const items = series.map(({ name, color }, index) => ({ name: name || `${index + 1}`, color }));
  return {
    labels: chart.labels,
    series,
    bars,
    isStacked: chart.stacked === true,
    hasValueLabels: !chart.stacked && bars.length * chart.labels.length <= MAX_LABELLED_BARS,
    primary: axisOf(firsts, locale, chart.full),
    secondary: seconds.length > 0 ? axisOf(seconds, locale) : undefined,
    legendItems: items.length > 1 ? items : [],
  };
}

function axisOf(series: PlotSeries[], locale: string, isFull = false): Axis {
  const ends = series.flatMap(({ points }) => points.flatMap(({ start, end }) => [start, end]));
  const isPercent = isFull || (series.length > 0 && series.every(({ percent }) => percent));
  const range = scale(Math.min(0, ...ends), Math.max(0, ...ends));
  return { ...range, tickTexts: range.ticks.map((tick) => shortNumber(tick, locale, isPercent)) };
}

function plotSeries(chart: ChartModel, locale: string): PlotSeries[] {
  const totals = chart.labels.map(
    (_, at) => chart.series.reduce((sum, { values }) => sum + Math.abs(values[at] ?? 0), 0) || 1,
  );
  // Positive and negative values stack separately, each away from zero.
  const upward = totals.map(() => 0);
  const downward = totals.map(() => 0);
  return chart.series.map((series, index) => {
    const stacks = chart.stacked && !series.second && ['bar', 'area'].includes(series.kind);
    const points = series.values.flatMap((value, category) => {
      if (value === null) return [];
      const sums = value < 0 ? downward : upward;
      const start = stacks ? sums[category]! : 0;
      // Shares can add up to a hair over 1, which would stretch the axis to 150 per cent.
      const end = chart.full ? clampOrMin(start + value / totals[category]!, -1, 1) : start + value;
      if (stacks) sums[category] = end;
      const text = shortNumber(value, locale, series.percent);
      const tip = `${chart.labels[category]}${series.name && ` · ${series.name}`}: ${text}`;
      return { category, start, end, text, tip };
    });
    return { ...series, color: series.color ?? chart.palette[index % 6]!, points };
  });
}
