/** The conditional rules whose look follows a cell's number: colour scales, data bars and icons. */
import { channelDigits, channelsOf } from '#/model/colors';
import type { CellStyle } from '#/model/tables/tableCells';
import { clampOrMin, numberOf } from '#/preview/readers/office/values';
import { type ConditionalRule, DEFAULT_RULE_COLOR } from './ruleReader';

/** `numbers` is ascending and not empty. Undefined when the rule lacks points or colours. */
type Grader = (rule: ConditionalRule, numbers: number[]) => ((n: number) => CellStyle) | undefined;

const RED = '#e11d48';
const AMBER = '#d97706';
const GREEN = '#16a34a';
const GREY = '#6b7280';
/**
 * Keeps a sliver of bar visible for the lowest number, whose share would be 0.
 */
const MIN_BAR = 0.04;

/** By a word in the set's name: the characters for three, four and five icons. */
const ICON_CHARS: [RegExp, string[]][] = [
  [/arrow|triangle/i, ['▼►▲', '▼↘↗▲', '▼↘►↗▲']],
  [/symbol/i, ['✖!✔', '✖!✔', '✖!✔']],
  [/flag/i, ['⚑⚑⚑', '⚑⚑⚑', '⚑⚑⚑']],
  [/rating|quarter/i, ['○◔◑◕●', '◔◑◕●', '○◔◑◕●']],
];
const DISCS = ['●●●', '●●●●', '●●●●●'];
/**
 * Ordered from the lowest icon to the highest, like the characters, with one colour for each icon
 * of a set of three, four or five.
 */
const ICON_COLORS = [
  [RED, AMBER, GREEN],
  [RED, AMBER, AMBER, GREEN],
  [RED, AMBER, AMBER, AMBER, GREEN],
];

/**
 * Turns a threshold into a number on the cells' own scale. For 1, 5, 9, 9, "percent" 33 gives 1 +
 * 8 * 0.33 = 3.64, while "percentile" 50 falls at position 1.5, halfway between 5 and 9, and gives
 * 7. A value that is not a number falls back to the minimum.
 */
function stepAt({ type, val }: ConditionalRule['points'][number], numbers: number[]): number {
  const min = numbers[0]!;
  const max = numbers.at(-1)!;
  const value = numberOf(val || '0');
  if (type === 'max') return max;
  if (type === 'min' || value === undefined) return min;
  if (type === 'percent') return min + ((max - min) * value) / 100;
  if (type !== 'percentile') return value;
  // The clamp keeps both lookups below inside the list.
  const position = ((numbers.length - 1) * clampOrMin(value, 0, 100)) / 100;
  const below = numbers[Math.floor(position)]!;
  return below + (numbers[Math.ceil(position)]! - below) * (position % 1);
}

const colorScale: Grader = ({ points, colors }, numbers) => {
  if (points.length < 2 || colors.length < points.length) return undefined;
  const steps = points.map((point) => stepAt(point, numbers));
  const channels = colors.map(channelsOf);
  return (n) => {
    // Finds the pair of steps around the number. With steps 1, 7 and 9, the number 8 moves on to
    // the second pair and mixes its two colours half and half. Numbers outside the steps take the
    // end colours.
    let at = 0;
    while (at < steps.length - 2 && n > steps[at + 1]!) at++;
    const range = steps[at + 1]! - steps[at]!;
    const share = range === 0 ? 0 : clampOrMin((n - steps[at]!) / range, 0, 1);
    const mixed = channels[at]!.map(
      (from, i) => from * (1 - share) + channels[at + 1]![i]! * share,
    );
    return { fill: `#${channelDigits(mixed)}` };
  };
};

const dataBar: Grader = (
  { points: [low, high], colors: [color = DEFAULT_RULE_COLOR] },
  numbers,
) => {
  if (!low || !high) return undefined;
  // Without negative numbers the bars start at 0, so 50 and 100 get 0.5 and 1; starting at the
  // minimum would shrink the 50 to a sliver.
  const base = low.type === 'min' && numbers[0]! >= 0 ? 0 : stepAt(low, numbers);
  const range = stepAt(high, numbers) - base;
  return (n) => ({
    bar: { size: range === 0 ? 1 : clampOrMin((n - base) / range, MIN_BAR, 1), color },
  });
};

function iconsOf(set: string): NonNullable<CellStyle['icon']>[] {
  const count = /^\d/.test(set) ? Number(set[0]) : 3;
  const column = count === 3 ? 0 : count === 4 ? 1 : 2;
  const chars = ICON_CHARS.find(([word]) => word.test(set))?.[1] ?? DISCS;
  // Grey sets get no colours here, so the fallback below makes each of their icons grey.
  const colors = /gray/i.test(set) ? [] : ICON_COLORS[column]!;
  return Array.from(chars[column]!, (char, index) => ({ char, color: colors[index] ?? GREY }));
}

const iconSet: Grader = ({ set, reverse, points }, numbers) => {
  if (!set) return undefined;
  // Only the icons turn round, together with their colours; the thresholds stay ascending.
  const icons = reverse ? iconsOf(set).reverse() : iconsOf(set);
  const steps = points.slice(0, icons.length).map((point) => stepAt(point, numbers));
  return (n) => {
    let at = 0;
    // The first threshold is never compared, so a number below it still gets the first icon. A
    // number equal to a threshold already belongs to the higher icon.
    while (at + 1 < steps.length && n >= steps[at + 1]!) at++;
    return { icon: icons[at] };
  };
};

/**
 * The keys are the rule types as written in the sheet, so renaming a grader changes which rules it
 * handles. A Map also keeps a type such as "constructor" from finding an inherited member.
 */
export const GRADERS = new Map(Object.entries({ colorScale, dataBar, iconSet }));
