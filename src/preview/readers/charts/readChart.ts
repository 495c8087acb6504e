/** Reads a chart part from the values cached in it. References to cells are not followed. */
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import type { Attributes } from '#/preview/readers/office/scanXml';
import { accentPalette } from '#/preview/readers/office/theme';
import { clip, hexColor, integerOf, numberOf } from '#/preview/readers/office/values';
import { type ChartModel, type ChartSeries, MAX_POINTS, MAX_SERIES } from './chartModel';

const MAX_NAME = 60;
const MAX_TITLE = 120;
/**
 * Deeper nesting refuses the chart.
 */
const MAX_DEPTH = 40;
/**
 * Values must stay below this in magnitude; others count as missing.
 */
const MAX_MAGNITUDE = 1e15;

/**
 * The 3D types are drawn as their flat counterparts.
 */
const KINDS = new Map(
  Object.entries<ChartSeries['kind']>({
    barChart: 'bar',
    bar3DChart: 'bar',
    lineChart: 'line',
    line3DChart: 'line',
    areaChart: 'area',
    area3DChart: 'area',
    pieChart: 'pie',
    pie3DChart: 'pie',
    doughnutChart: 'pie',
    scatterChart: 'dot',
  }),
);
/**
 * One of these refuses the whole chart, even next to bars that could be drawn.
 */
const NOT_DRAWABLE = new Set([
  'radarChart',
  'bubbleChart',
  'stockChart',
  'surfaceChart',
  'surface3DChart',
  'ofPieChart',
]);

/** One chart-type element; a combined chart has several. */
interface Plot {
  kind: ChartSeries['kind'];
  /**
   * Joined into one string, these tell whether two series share their axes.
   */
  axisIds: string[];
}

/**
 * What the callbacks of one scan share. They change it in place, and `finish` turns it into the
 * model.
 */
interface ChartState {
  /** Its labels and values have holes until the scan is over. */
  chart: ChartModel;
  /**
   * Keyed by the series object itself, so a series must not be copied before `finish` has looked
   * up its axes.
   */
  plots: Map<ChartSeries, Plot>;
  /**
   * The path of open elements, innermost last.
   */
  openNames: string[];
  plot?: Plot;
  series?: ChartSeries;
  point: number;
  text: string;
  title: string;
  isRefused: boolean;
}

/** Null for a chart that can't be drawn; the caller shows a placeholder. */
export function readChart(
  office: OfficePackage,
  path: string,
  palette: readonly string[] = [],
): ChartModel | null {
  // The layouts pick colours by index modulo 6, so a palette of another length is replaced.
  const state: ChartState = {
    chart: { labels: [], series: [], palette: palette.length === 6 ? palette : accentPalette() },
    plots: new Map(),
    openNames: [],
    point: -1,
    text: '',
    title: '',
    isRefused: false,
  };
  const isCut = read(office, path, {
    open: (name, attributes) => openElement(state, name, attributes),
    text: (text) => takeText(state, text),
    close: (name) => closeElement(state, name),
    done: () => state.isRefused,
  });
  // A scan that was cut short gives no chart at all rather than a partial one.
  return isCut || state.isRefused ? null : finish(state);
}

const isInside = (state: ChartState, ...names: string[]) =>
  names.some((name) => state.openNames.includes(name));

function openElement(state: ChartState, name: string, attributes: Attributes): void {
  const { chart, plot, series } = state;
  const kind = KINDS.get(name);
  const value = attributes.get('val');
  // Pushed before any check, so the element's parent is at -2 and each close has a name to pop.
  state.openNames.push(name);
  if (state.openNames.length > MAX_DEPTH || NOT_DRAWABLE.has(name)) {
    state.isRefused = true;
  } else if (kind) {
    state.plot = { kind, axisIds: [] };
    if (name === 'doughnutChart') chart.hole = true;
  } else if (name === 'axId' && !series) {
    // Series hold a reference to their plot, so ids that follow the series in the file still reach
    // them.
    plot?.axisIds.push(value ?? '');
  } else if (name === 'barDir') {
    chart.flat = value === 'bar';
  } else if (name === 'grouping' && plot?.kind !== 'line') {
    // Line plots don't get here, so their grouping leaves the chart unstacked.
    if (value === 'stacked' || value === 'percentStacked') chart.stacked = true;
    if (value === 'percentStacked') chart.full = true;
  } else if (name === 'ser' && plot) {
    startSeries(state, plot);
  } else if (series && (name === 'srgbClr' || name === 'schemeClr')) {
    takeColor(state, series, name, value);
  } else if (series && name === 'pt') {
    // The index is kept for the value inside. Text gathered earlier is cleared so that it can't
    // run into this point's value.
    state.point = integerOf(attributes.get('idx'), -1);
    state.text = '';
  } else if (series && name === 'ptCount' && integerOf(value) > MAX_POINTS) {
    // Only marks the chart; `takeValue` drops the points themselves.
    chart.cut = true;
  }
}

function startSeries(state: ChartState, plot: Plot): void {
  // With no series open, everything inside a series beyond the limit is ignored.
  state.series = undefined;
  if (state.chart.series.length >= MAX_SERIES) {
    state.chart.cut = true;
    return;
  }
  state.series = { name: '', kind: plot.kind, values: [] };
  state.chart.series.push(state.series);
  state.plots.set(state.series, plot);
}

/** A series takes its first solid fill that doesn't belong to a point, a label or a marker. */
function takeColor(state: ChartState, series: ChartSeries, name: string, value = ''): void {
  if (series.color || state.openNames.at(-2) !== 'solidFill') return;
  if (isInside(state, 'dPt', 'dLbls', 'marker')) return;
  // "accent3" takes the palette's entry 2. A scheme colour that isn't an accent sets nothing, so a
  // later fill may still give the colour.
  const accent = /^accent([1-6])$/.exec(value)?.[1];
  const own = name === 'srgbClr' ? hexColor(value) : undefined;
  const color = accent ? state.chart.palette[Number(accent) - 1] : own;
  if (color) series.color = color;
}

function takeText(state: ChartState, text: string): void {
  const name = state.openNames.at(-1);
  if (name === 't' && isInside(state, 'title')) {
    // Axis titles use the same elements and must not run into the chart's title.
    const isChartTitle = !isInside(state, 'ser', 'valAx', 'catAx', 'dateAx');
    if (isChartTitle && state.title.length < MAX_TITLE) state.title += text;
  } else if (state.series && (name === 'v' || name === 'formatCode')) {
    // Appended, since the text of one element may come in pieces.
    state.text += text;
  }
}

function closeElement(state: ChartState, name: string): void {
  // Popped first, so `isInside` sees just the ancestors of the closed element.
  state.openNames.pop();
  if (KINDS.has(name)) state.plot = undefined;
  if (name === 'ser') state.series = undefined;
  const { series } = state;
  if (!series || (name !== 'v' && name !== 'formatCode')) return;
  // A number format such as "0.0%" marks the whole series as percentages.
  if (name === 'v') takeValue(state, series);
  else if (isInside(state, 'val') && state.text.includes('%')) series.percent = true;
  state.text = '';
}

function takeValue(state: ChartState, series: ChartSeries): void {
  const { point, text } = state;
  // Tested before the index, as a name may come without a point.
  if (isInside(state, 'tx')) {
    series.name = clip((series.name + text).trim(), MAX_NAME);
    return;
  }
  // An index past the limit would stretch the arrays, and with them every other series.
  if (point < 0 || point >= MAX_POINTS) return;
  const number = numberOf(text);
  const value = number !== undefined && Math.abs(number) < MAX_MAGNITUDE ? number : null;
  if (isInside(state, 'val', 'yVal')) {
    // Placed by index, so points left out of the file become holes.
    series.values[point] = value;
  } else if (isInside(state, 'xVal')) {
    series.across ??= [];
    series.across[point] = value;
  } else if (isInside(state, 'cat')) {
    // The first series that names a category decides its label.
    state.chart.labels[point] ??= clip(text.trim(), MAX_NAME);
  }
}

/**
 * Drops series without a usable value, then brings the rest to one length. With labels A and B and
 * three values, the labels become A, B and 3.
 */
function finish({ chart, plots, title }: ChartState): ChartModel | null {
  const kept = chart.series.filter(({ values }) => values.some((value) => value !== null));
  if (!kept[0]) return null;
  const length = Math.max(chart.labels.length, ...kept.map(({ values }) => values.length));
  const axesOf = (series: ChartSeries) => plots.get(series)!.axisIds.join();
  // The first kept series defines the primary axis.
  const primaryAxes = axesOf(kept[0]);
  for (const series of kept) {
    const axes = axesOf(series);
    // A series without axis ids counts as being on the primary axis.
    if (axes && primaryAxes && axes !== primaryAxes && series.kind !== 'pie') series.second = true;
    // Reads holes and a short tail alike as null, which the layout expects for a missing value.
    series.values = Array.from({ length }, (_, point) => series.values[point] ?? null);
  }
  const labels = Array.from({ length }, (_, point) => chart.labels[point] ?? String(point + 1));
  if (title.trim()) chart.title = clip(title.trim(), MAX_TITLE);
  return { ...chart, labels, series: kept };
}
