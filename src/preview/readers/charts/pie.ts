/** Lays out the first series of a chart as a pie or a doughnut, clockwise from twelve o'clock. */
import { sumOf } from '#/base/lists';
import {
  type ChartDrawing,
  type ChartShape,
  type LegendItem,
  legend,
  round1,
} from './chartDrawing';
import type { ChartModel } from './chartModel';
import { shortNumber } from './shortNumber';

const MAX_RADIUS = 110;
const HOLE_SHARE = 0.55;
/** An arc that ends where it starts draws nothing, so a single slice stops just short. */
const MAX_SWEEP = 2 * Math.PI - 0.001;

export function pie(chart: ChartModel, width: number, locale: string): ChartDrawing {
  const series = chart.series[0]!;
  const values = series.values.map((value) => Math.max(value ?? 0, 0));
  const total = sumOf(values);
  const radius = Math.min(width / 2, MAX_RADIUS);
  const ring = { x: width / 2, radius, hole: chart.hole ? HOLE_SHARE * radius : 0 };
  const shapes: ChartShape[] = [];
  const items: LegendItem[] = [];
  let angle = -Math.PI / 2;
  values.forEach((value, category) => {
    if (value === 0) return;
    const sweep = Math.min((value / total) * 2 * Math.PI, MAX_SWEEP);
    const fill = chart.palette[category % 6]!;
    const name = chart.labels[category];
    const share = shortNumber(value / total, locale, true);
    const tip = `${name}: ${shortNumber(value, locale, series.percent)} (${share})`;
    shapes.push({ k: 'path', d: slicePath(ring, angle, sweep), fill, tip });
    items.push({ name: `${name} · ${share}`, color: fill });
    angle += sweep;
  });
  return { shapes, height: legend(shapes, items, width, 2 * radius + 8) };
}

function slicePath(
  ring: { x: number; radius: number; hole: number },
  start: number,
  sweep: number,
) {
  const { x, radius, hole } = ring;
  const at = (distance: number, angle: number) =>
    `${round1(x + distance * Math.cos(angle))} ${round1(radius + distance * Math.sin(angle))}`;
  // Rounding may close the gap again; then the arc is drawn in two halves.
  const arc = (distance: number, from: number, to: number, written: number) => {
    const command = (isLarge: boolean, angle: number) =>
      `A ${written} ${written} 0 ${Number(isLarge)} ${Number(to > from)} ${at(distance, angle)}`;
    const isClosed = sweep > Math.PI && at(distance, from) === at(distance, to);
    if (!isClosed) return command(sweep > Math.PI, to);
    return `${command(false, (from + to) / 2)} ${command(false, to)}`;
  };
  const end = start + sweep;
  const outer = `M ${at(radius, start)} ${arc(radius, start, end, radius)} L ${at(hole, end)}`;
  return hole > 0 ? `${outer} ${arc(hole, end, start, round1(hole))} Z` : `${outer} Z`;
}
