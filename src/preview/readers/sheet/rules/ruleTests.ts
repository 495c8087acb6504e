/** The tests of the conditional rules that apply a fixed look to the cells that match. */
import {
  type CellTest,
  compare,
  type FormulaContext,
  holds,
  lowerText,
  operand,
  type RuleCell,
} from './formulas';
import type { ConditionalRule } from './ruleReader';

export interface RuleInput {
  rule: ConditionalRule;
  cells: RuleCell[];
  /** The cells' numbers in ascending order. */
  numbers: number[];
  context: FormulaContext;
}

/**
 * Runs once for a rule; the test it returns runs for a cell. Work that is the same for the whole
 * rule, such as counting texts or finding a limit, belongs in the outer step.
 */
type TestMaker = (input: RuleInput) => CellTest | undefined;

const OPERATORS = new Map(
  Object.entries({
    equal: '=',
    notEqual: '<>',
    greaterThan: '>',
    lessThan: '<',
    greaterThanOrEqual: '>=',
    lessThanOrEqual: '<=',
  }),
);

/**
 * The operands are prepared once but evaluated per cell, since a formula may give another value at
 * another cell. An operator that is neither in `OPERATORS` nor one of the two range operators
 * makes the rule unusable.
 */
function cellIs({ rule, context }: RuleInput): CellTest | undefined {
  const first = operand(rule.formulas[0] ?? '', context);
  const second = operand(rule.formulas[1] ?? '', context);
  const operator = OPERATORS.get(rule.operator ?? '');
  if (operator) return (cell) => compare(cell.value, operator, first(cell), context);
  if (rule.operator !== 'between' && rule.operator !== 'notBetween') return undefined;
  return (cell) => {
    const isAbove = compare(cell.value, '>=', first(cell), context);
    const isBelow = compare(cell.value, '<=', second(cell), context);
    // A comparison without an answer must stay null. Treated as false, it would make `notBetween`
    // match a cell that couldn't be compared.
    if (isAbove === null || isBelow === null) return null;
    // For the bounds 2 and 5, the value 7 gives true and false, so it is not inside; that equals
    // false for `notBetween`, which matches.
    return (isAbove && isBelow) === (rule.operator === 'between');
  };
}

function textTest(matches: (text: string, wanted: string) => boolean): TestMaker {
  return ({ rule, context }) => {
    const wanted = rule.text.toLowerCase();
    return ({ value }) => matches(lowerText(value, context), wanted);
  };
}

function countTest(matches: (count: number) => boolean): TestMaker {
  return ({ cells, context }) => {
    const counts = new Map<string, number>();
    for (const { value } of cells) {
      // Gives up the whole rule once the work budget is overdrawn, because counts from a part of
      // the cells would call repeated texts unique.
      if (context.work.left < 0) return undefined;
      const text = lowerText(value, context);
      counts.set(text, (counts.get(text) ?? 0) + 1);
    }
    // Blank cells match neither as duplicates nor as unique. A text that wasn't counted gets 0,
    // which fails both tests as well.
    return ({ value }) => value.s !== '' && matches(counts.get(value.s.toLowerCase()) ?? 0);
  };
}

function top10({ rule, numbers }: RuleInput): CellTest | undefined {
  if (numbers.length === 0) return undefined;
  const wanted = rule.percent ? Math.floor((numbers.length * rule.rank) / 100) : rule.rank;
  // At least one number is taken: 10 percent of 5 numbers rounds down to 0 and becomes 1. A rank
  // beyond the list takes all of it.
  const count = Math.max(1, Math.min(numbers.length, wanted));
  // Relies on the ascending order. In 1, 3, 5, 7, 9 the top 2 have the limit `at(-2)`, which is 7,
  // and the bottom 2 have `at(1)`, which is 3. Ties with the limit match too, so more cells than
  // `count` may be marked.
  const limit = numbers.at(rule.bottom ? count - 1 : -count)!;
  return ({ value: { n } }) => n !== undefined && (rule.bottom ? n <= limit : n >= limit);
}

function aboveAverage({ rule, numbers }: RuleInput): CellTest | undefined {
  if (numbers.length === 0) return undefined;
  const mean = numbers.reduce((sum, n) => sum + n, 0) / numbers.length;
  return ({ value: { n } }) =>
    n !== undefined && (n === mean ? rule.equal : n > mean === rule.above);
}

const TESTS = new Map(
  Object.entries<TestMaker>({
    cellIs,
    top10,
    aboveAverage,
    expression: ({ rule, context }) => holds(rule.formulas[0] ?? '', context),
    containsText: textTest((text, wanted) => text.includes(wanted)),
    notContainsText: textTest((text, wanted) => !text.includes(wanted)),
    beginsWith: textTest((text, wanted) => text.startsWith(wanted)),
    endsWith: textTest((text, wanted) => text.endsWith(wanted)),
    containsBlanks: textTest((text) => text.trim() === ''),
    notContainsBlanks: textTest((text) => text.trim() !== ''),
    duplicateValues: countTest((count) => count > 1),
    uniqueValues: countTest((count) => count === 1),
  }),
);

/** Undefined for a rule that can't be evaluated. */
export const ruleTest: TestMaker = (input) => TESTS.get(input.rule.type)?.(input);
