/** Reads a sheet's conditional formatting rules while the sheet is scanned. */
import type { Attributes, XmlHandler } from '#/preview/readers/office/scanXml';
import { integerOf, isFalse, isTrue, numberOf } from '#/preview/readers/office/values';
import { areasOf, type SheetArea } from '#/preview/readers/sheet/cellReferences';
import type { ColorResolver } from '#/preview/readers/sheet/styles/colors';

/**
 * One shape serves all rule types; fields that a type doesn't use keep their defaults.
 */
export interface ConditionalRule {
  areas: SheetArea[];
  type: string;
  /** The lowest wins. */
  priority: number;
  /** A cell that matches is skipped by later rules. */
  stop: boolean;
  operator?: string;
  text: string;
  /** The index of the look that the rule applies. */
  dxf?: number;
  /**
   * How many cells a "top10" rule takes, or what percentage of them when `percent` is set.
   */
  rank: number;
  percent: boolean;
  bottom: boolean;
  above: boolean;
  equal: boolean;
  /**
   * Kept as written, without evaluation, in document order.
   */
  formulas: string[];
  /** The thresholds of a colour scale, data bar or icon set. */
  points: { type: string; val: string }[];
  /**
   * Matched to `points` by position in a colour scale.
   */
  colors: string[];
  set?: string;
  reverse?: boolean;
}

export const DEFAULT_RULE_COLOR = '#638ec6';
const MAX_RULES = 200;
const MAX_TEXT = 200;
const MAX_FORMULAS = 3;
const MAX_FORMULA_LENGTH = 300;
const MAX_POINTS = 6;
const MAX_COLORS = 4;

/**
 * Keeps its place between calls: `areas` lasts for one conditionalFormatting element and `rule`
 * for one cfRule. `rules` is filled as the scan goes on, so it is complete only when the scan has
 * ended.
 */
export function ruleReader(colorOf: ColorResolver) {
  const rules: ConditionalRule[] = [];
  let areas: SheetArea[] = [];
  let rule: ConditionalRule | undefined;
  let isInFormula = false;
  return {
    rules,
    open(name: string, attributes: Attributes) {
      if (name === 'conditionalFormatting') {
        areas = areasOf(attributes.get('sqref'));
      } else if (name === 'cfRule') {
        // A rule without areas or past the limit leaves `rule` undefined, so its children are
        // ignored as well.
        rule = areas.length > 0 && rules.length < MAX_RULES ? ruleOf(areas, attributes) : undefined;
        if (rule) rules.push(rule);
      } else if (rule) {
        isInFormula = name === 'formula' && rule.formulas.length < MAX_FORMULAS;
        // Starts an empty formula for the text handler to extend. Formulas past the third get
        // none, and their text is dropped.
        if (isInFormula) rule.formulas.push('');
        else takeChild(rule, name, attributes, colorOf);
      }
    },
    text(text: string) {
      if (!rule || !isInFormula) return;
      // Text can arrive in several pieces, so each is added to the last formula, and the limit
      // holds for the joined text.
      rule.formulas.push(((rule.formulas.pop() ?? '') + text).slice(0, MAX_FORMULA_LENGTH));
    },
    close(name: string) {
      // Without this, the white space between elements would be added to the formula.
      isInFormula = false;
      if (name === 'conditionalFormatting') areas = [];
      if (name === 'cfRule') rule = undefined;
    },
  } satisfies XmlHandler & { rules: ConditionalRule[] };
}

/**
 * A missing or zero rank becomes 10, and `above` is true unless the attribute says false. A
 * missing priority becomes 0, which sorts ahead of positive ones.
 */
function ruleOf(areas: SheetArea[], attributes: Attributes): ConditionalRule {
  return {
    areas,
    type: attributes.get('type') ?? '',
    priority: numberOf(attributes.get('priority')) ?? 0,
    stop: isTrue(attributes.get('stopIfTrue')),
    operator: attributes.get('operator'),
    text: (attributes.get('text') ?? '').slice(0, MAX_TEXT),
    dxf: numberOf(attributes.get('dxfId')),
    rank: integerOf(attributes.get('rank')) || 10,
    percent: isTrue(attributes.get('percent')),
    bottom: isTrue(attributes.get('bottom')),
    above: !isFalse(attributes.get('aboveAverage')),
    equal: isTrue(attributes.get('equalAverage')),
    formulas: [],
    points: [],
    colors: [],
  };
}

function takeChild(
  rule: ConditionalRule,
  name: string,
  attributes: Attributes,
  colorOf: ColorResolver,
): void {
  if (name === 'cfvo' && rule.points.length < MAX_POINTS) {
    rule.points.push({ type: attributes.get('type') ?? '', val: attributes.get('val') ?? '' });
  } else if (name === 'color' && rule.colors.length < MAX_COLORS) {
    // An unreadable colour gets the default instead of being skipped, because a gap would shift
    // the later colours to the wrong thresholds.
    rule.colors.push(colorOf(attributes) ?? DEFAULT_RULE_COLOR);
  } else if (name === 'iconSet') {
    // The default set matches no word in the icon table, so it is drawn as three discs.
    rule.set = attributes.get('iconSet') ?? '3TrafficLights1';
    rule.reverse = isTrue(attributes.get('reverse'));
  }
}
