/** Works out a sheet's conditional formatting from its values, within a fixed budget. */
import type { CellStyle } from '#/model/tables/tableCells';
import { SHEET_COLUMNS, type SheetArea } from '#/preview/readers/sheet/cellReferences';
import type { FormulaContext, RuleCell } from './formulas';
import { GRADERS } from './gradedLooks';
import type { ConditionalRule } from './ruleReader';
import { type RuleInput, ruleTest } from './ruleTests';

/** The sheet as the rules see it, in sheet coordinates. */
export interface RuleHost {
  each(area: SheetArea, visit: (row: number, column: number) => void): void;
  paint(row: number, column: number, look: CellStyle): void;
  value: FormulaContext['value'];
}

/** What the rules have done to the cells so far, by `keyOf`. */
interface Outcome {
  looks: Map<number, CellStyle>;
  stopped: Set<number>;
}

const MAX_VISITS = 400_000;
/** Visits alone don't bound the time: one formula can compare long texts seventy times a cell. */
const MAX_WORK = 2_000_000;

const keyOf = ({ row, column }: RuleCell) => row * SHEET_COLUMNS + column;

/** Returns false when some rule could not be evaluated or the budget ran out. */
export function applyRules(
  rules: readonly ConditionalRule[],
  dxfs: readonly CellStyle[],
  host: RuleHost,
): boolean {
  if (rules.length === 0) return true;
  const outcome: Outcome = { looks: new Map(), stopped: new Set() };
  const shared = {
    value: host.value,
    collate: new Intl.Collator().compare,
    work: { left: MAX_WORK },
  };
  let visitsLeft = MAX_VISITS;
  let isComplete = true;
  for (const rule of [...rules].sort((a, b) => a.priority - b.priority)) {
    const cells = collectCells(rule, host, visitsLeft);
    if (!cells) {
      isComplete = false;
      break;
    }
    visitsLeft -= cells.length;
    if (cells.length === 0) continue;
    const numbers = cells.flatMap(({ value }) => value.n ?? []).sort((a, b) => a - b);
    const input = { rule, cells, numbers, context: { ...shared, origin: rule.areas[0]! } };
    if (GRADERS.has(rule.type)) grade(input, outcome);
    else if (!match(input, dxfs[rule.dxf ?? -1], outcome)) isComplete = false;
  }
  outcome.looks.forEach((look, key) => {
    host.paint(Math.floor(key / SHEET_COLUMNS), key % SHEET_COLUMNS, look);
  });
  return isComplete;
}

/** Null when the rule covers more than `max` cells. */
function collectCells(rule: ConditionalRule, host: RuleHost, max: number): RuleCell[] | null {
  const cells: RuleCell[] = [];
  for (const area of rule.areas) {
    host.each(area, (row, column) => {
      const value = cells.length <= max && host.value(row, column);
      if (value) cells.push({ row, column, value });
    });
    if (cells.length > max) return null;
  }
  return cells;
}

/** For each field, the first rule that sets it wins. */
function give({ looks }: Outcome, cell: RuleCell, look: CellStyle): void {
  const given = looks.get(keyOf(cell));
  looks.set(keyOf(cell), given ? { ...look, ...given } : look);
}

function grade({ rule, cells, numbers }: RuleInput, outcome: Outcome): void {
  const lookOf = numbers.length > 0 && GRADERS.get(rule.type)?.(rule, numbers);
  if (!lookOf) return;
  for (const cell of cells)
    if (cell.value.n !== undefined) give(outcome, cell, lookOf(cell.value.n));
}

/** Returns false when the rule could not be decided for some cell. */
function match(input: RuleInput, look: CellStyle | undefined, outcome: Outcome): boolean {
  const test = ruleTest(input);
  if (!test) return false;
  let isDecided = true;
  for (const cell of input.cells) {
    if (input.context.work.left < 0) return false;
    if (outcome.stopped.has(keyOf(cell))) continue;
    const result = test(cell);
    if (result === null) isDecided = false;
    if (result && look) give(outcome, cell, look);
    if (result && input.rule.stop) outcome.stopped.add(keyOf(cell));
  }
  return isDecided;
}
