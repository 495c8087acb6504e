/** Lays a chart out as a flat list of vector shapes for a given width. */
import type { ChartDrawing } from './chartDrawing';
import type { ChartModel } from './chartModel';
import { horizontalBars } from './horizontalBars';
import { pie } from './pie';
import { plotOf } from './plot';
import { verticalChart } from './verticalChart';

export function chartShapes(chart: ChartModel, width: number, locale = 'en'): ChartDrawing {
  if (chart.series[0]?.kind === 'pie') return pie(chart, width, locale);
  if (chart.flat && chart.series.every(({ kind }) => kind === 'bar')) {
    // This layout has one value axis, so every series is measured on it.
    const series = chart.series.map((bar) => ({ ...bar, second: false }));
    return horizontalBars(plotOf({ ...chart, series }, locale), width);
  }
  return verticalChart(plotOf(chart, locale), width, locale);
}
