/** Donut and pie charts: one sector for each option, by entry count or by an exact sum. */
import {
  dashboardDecimalText,
  formatDashboardNumber,
} from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardValue, unitsOf } from '#/spaces/modules/dashboards/figures/metrics';
import { findField } from '#/spaces/modules/fields/moduleFields';
import { colorAt } from './colors';
import type { DashboardVisual, VisualInput } from './types';

/**
 * The middle of the 320 wide view box. The drawing is twice `y` high, 152, which leaves 11 units
 * above and below the outer circle.
 */
const CENTER = { x: 160, y: 76 };
const OUTER_RADIUS = 65;
const INNER_RADIUS = 41;

/** Positions on the circle are shares of a whole turn, clockwise from the top. */
function pointAt(radius: number, turn: number): string {
  // Taking off a quarter turn puts 0 at the top. As y grows downwards, a growing angle runs
  // clockwise.
  const angle = 2 * Math.PI * turn - Math.PI / 2;
  // Removes floating-point noise from the path, so the top of the outer circle is exactly `160
  // 11`.
  const rounded = (value: number) => Math.round(value * 1000) / 1000;
  const [x, y] = [CENTER.x + radius * Math.cos(angle), CENTER.y + radius * Math.sin(angle)];
  return `${rounded(x)} ${rounded(y)}`;
}

/**
 * Gives just the arc command, so the path must already stand at `from`. `to` may be smaller than
 * `from`, which draws the arc anticlockwise.
 */
function arc(radius: number, from: number, to: number): string {
  const share = Math.abs(to - from);
  // An arc whose ends coincide draws nothing, so a whole circle takes two.
  if (share > 0.999) {
    // Each half is about 0.5 of a turn, well under the limit, so the recursion goes one level
    // deep.
    const middle = (from + to) / 2;
    return `${arc(radius, from, middle)} ${arc(radius, middle, to)}`;
  }
  // The two flags choose the longer way round for more than half a turn, and the direction. A
  // share of 0.75 from the top needs the first flag to reach `95 76` the long way.
  return `A ${radius} ${radius} 0 ${Number(share > 0.5)} ${Number(to > from)} ${pointAt(radius, to)}`;
}

/**
 * A donut's sector runs out along the outer circle, steps in, and returns along the inner circle
 * in the opposite direction. A pie's sector closes through the centre.
 */
function sectorPath(from: number, to: number, isDonut: boolean): string {
  const inside = isDonut
    ? `L ${pointAt(INNER_RADIUS, to)} ${arc(INNER_RADIUS, to, from)}`
    : `L ${CENTER.x} ${CENTER.y}`;
  return `M ${pointAt(OUTER_RADIUS, from)} ${arc(OUTER_RADIUS, from, to)} ${inside} Z`;
}

/**
 * Sums are bigints, so adding many decimals loses nothing. Without a weight field each entry adds
 * 1. An answer that isn't an option is ignored and not counted as skipped; an unreadable or
 * negative weight is.
 */
function amountsByOption({ entries, fields, block }: VisualInput, category: string) {
  const amounts = new Map(findField(fields, category)?.options?.map((option) => [option, 0n]));
  let skipped = 0;
  for (const entry of entries) {
    const option = dashboardValue(entry, category) ?? '';
    const sum = amounts.get(option);
    if (sum === undefined) continue;
    const amount = block.weightField ? unitsOf(entry, block.weightField) : 1n;
    if (amount === undefined || amount < 0n) skipped += 1;
    else amounts.set(option, sum + amount);
  }
  return { amounts, skipped };
}

export function sectorVisual(input: VisualInput): DashboardVisual {
  const { block, locale } = input;
  const category = block.columns?.[0] ?? '';
  const { amounts, skipped } = amountsByOption(input, category);
  const total = [...amounts.values()].reduce((sum, amount) => sum + amount, 0n);
  const visual: DashboardVisual = { height: 2 * CENTER.y, shapes: [], values: [], skipped };
  let turn = 0;
  for (const [position, [option, amount]] of [...amounts].entries()) {
    // Also protects the division below: amounts are never negative, so one that isn't zero makes
    // the total positive. `position` counts the empty options too, which keeps colours steady.
    if (amount === 0n) continue;
    const share = Number(amount) / Number(total);
    const fill = colorAt(position);
    const path = sectorPath(turn, turn + share, block.kind === 'donut');
    turn += share;
    // A weighted amount is in the units of `unitsOf` and has to be turned back into decimal text.
    // A count is already a plain number.
    const exact = block.weightField ? dashboardDecimalText(amount) : String(amount);
    const percent = formatDashboardNumber((share * 100).toFixed(1), locale);
    visual.shapes.push({ kind: 'path', path, fill, item: option });
    visual.values.push({
      id: option,
      label: option,
      value: `${formatDashboardNumber(exact, locale)} · ${percent}%`,
      color: fill,
      where: [[category, option]],
    });
  }
  return visual;
}
