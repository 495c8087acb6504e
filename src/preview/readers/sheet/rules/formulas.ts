/**
 * The small part of the formula language that conditional rules are evaluated with: comparisons of
 * constants and cells, joined by AND and OR. Anything else is undecided (null), never guessed.
 * A formula is compiled once for all the cells of its rule.
 */
import { compareBy } from '#/preview/readers/formats/numberFormat';
import { columnOf } from '#/preview/readers/sheet/cellReferences';

export interface CellValue {
  n?: number;
  /** The shown text. */
  s: string;
}

/** A cell of a rule, in sheet coordinates. */
export interface RuleCell {
  row: number;
  column: number;
  value: CellValue;
}

export type CellTest = (cell: RuleCell) => boolean | null;

export interface FormulaContext {
  /** The cell that the formula was written for; relative references shift from here. */
  origin: { r1: number; c1: number };
  /** Null for a hidden cell. */
  value(row: number, column: number): CellValue | null;
  collate(a: string, b: string): number;
  /** What is left of the sheet's budget for comparing. */
  work: { left: number };
}

const MAX_ARGUMENTS = 8;
const MAX_DEPTH = 3;
const CHARS_PER_WORK_UNIT = 16;
const COLLATE_WORK = 40;
const REFERENCE = /^(\$?)([A-Z]{1,3})(\$?)(\d{1,7})$/;
const COMPARISON = /^((?:"[^"]*"|[^<>="])+)(<>|<=|>=|=|<|>)((?:"[^"]*"|[^<>="])+)$/;

const undecided = () => null;

/** Texts are compared in lower case. Long ones cost more of the budget. */
export function lowerText({ s }: CellValue, { work }: FormulaContext): string {
  work.left -= s.length / CHARS_PER_WORK_UNIT;
  return s.toLowerCase();
}

export function operand(
  written: string,
  context: FormulaContext,
): (cell: RuleCell) => CellValue | null {
  const text = written.trim();
  const constant = constantOf(text);
  if (constant) return () => constant;
  const [, isColumnFixed, letters, isRowFixed, digits] = REFERENCE.exec(text) ?? [];
  if (!letters) return undecided;
  const row = Number(digits);
  const column = columnOf(letters);
  const { r1, c1 } = context.origin;
  return (cell) =>
    context.value(
      isRowFixed ? row : row + cell.row - r1,
      isColumnFixed ? column : column + cell.column - c1,
    );
}

function constantOf(text: string): CellValue | undefined {
  if (/^-?\d+(\.\d+)?$/.test(text)) return { n: Number(text), s: text };
  if (/^"(?:[^"]|"")*"$/.test(text)) return { s: text.slice(1, -1).replaceAll('""', '"') };
  return /^(true|false)$/i.test(text) ? { s: text.toUpperCase() } : undefined;
}

export function compare(
  a: CellValue | null,
  operator: string,
  b: CellValue | null,
  context: FormulaContext,
): boolean | null {
  context.work.left--;
  if (!a || !b) return null;
  if (a.n === undefined && b.n === undefined) {
    const x = lowerText(a, context);
    const y = lowerText(b, context);
    // Collating is slow on the phone, and only ordering needs it.
    if (operator === '=' || operator === '<>') return (x === y) === (operator === '=');
    context.work.left -= COLLATE_WORK;
    return compareBy(operator, context.collate(x, y), 0);
  }
  // Against a number, an empty cell counts as 0.
  const x = a.n ?? (a.s === '' ? 0 : undefined);
  const y = b.n ?? (b.s === '' ? 0 : undefined);
  return x === undefined || y === undefined ? operator === '<>' : compareBy(operator, x, y);
}

export function holds(formula: string, context: FormulaContext, depth = 0): CellTest {
  const text = formula.trim().replace(/^=/, '');
  const [, junction, inside = ''] = /^(AND|OR)\((.*)\)$/is.exec(text) ?? [];
  if (junction) {
    if (depth >= MAX_DEPTH) return undecided;
    const tests = argumentsOf(inside).map((piece) => holds(piece, context, depth + 1));
    const isAnd = junction.toUpperCase() === 'AND';
    return (cell) => {
      const results = tests.map((test) => test(cell));
      if (results.includes(null)) return null;
      return isAnd ? !results.includes(false) : results.includes(true);
    };
  }
  const [, leftText = '', operator, rightText = ''] = COMPARISON.exec(text) ?? [];
  if (!operator) return undecided;
  const left = operand(leftText, context);
  const right = operand(rightText, context);
  return (cell) => compare(left(cell), operator, right(cell), context);
}

/** Cuts at the commas outside quotes and parentheses. */
function argumentsOf(text: string): string[] {
  const pieces = [''];
  let depth = 0;
  let isQuoted = false;
  for (const char of text) {
    if (char === '"') isQuoted = !isQuoted;
    if (!isQuoted && char === '(') depth++;
    if (!isQuoted && char === ')') depth--;
    if (!isQuoted && depth === 0 && char === ',') pieces.push('');
    else pieces[pieces.length - 1] += char;
  }
  return pieces.slice(0, MAX_ARGUMENTS);
}
