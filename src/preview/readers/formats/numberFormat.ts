/**
 * Parses a spreadsheet's number format code, such as `#,##0.00;[Red](#,##0.00)`, once for all the
 * cells that use it, and chooses the section that applies to a number. Each section is a date or a
 * number by itself: `[=0]"";dd/mm/yyyy` shows nothing for 0 and a date otherwise.
 */
import { type DateFormat, dateFormatOf } from './dateFormat';
import { type FractionForm, fractionFormOf } from './fractions';
import { type NumberForm, numberFormOf } from './numberForms';

interface Condition {
  operator: string;
  limit: number;
}

export interface FormatSection {
  condition?: Condition;
  color?: string;
  /** At most one of the three is used, in this order; none means the general format. */
  date?: DateFormat;
  fraction?: FractionForm;
  form?: NumberForm;
}

/** One to three sections, without the one for texts. */
export type NumberFormat = readonly FormatSection[];

export interface SectionChoice {
  section: FormatSection;
  /** "-" when the section doesn't show by itself that the number is negative. */
  sign: '' | '-';
}

export const MAX_FORMAT_CODE = 200;

/** The codes of the format ids that a file may use without defining them. */
export const BUILT_IN_FORMATS: ReadonlyMap<number, string> = new Map([
  [1, '0'],
  [2, '0.00'],
  [3, '#,##0'],
  [4, '#,##0.00'],
  [9, '0%'],
  [10, '0.00%'],
  [11, '0.00E+00'],
  [12, '# ?/?'],
  [13, '# ??/??'],
  [37, '#,##0 ;(#,##0)'],
  [38, '#,##0 ;(#,##0)'],
  [39, '#,##0.00;(#,##0.00)'],
  [40, '#,##0.00;(#,##0.00)'],
  [41, '#,##0;(#,##0);"-"'],
  [42, '#,##0;(#,##0);"-"'],
  [43, '#,##0.00;(#,##0.00);"-"'],
  [44, '#,##0.00;(#,##0.00);"-"'],
]);

/** Softer than the pure colours, so that they can be read in both themes. */
const COLORS = new Map(
  Object.entries({
    '[red]': '#e11d48',
    '[blue]': '#2563eb',
    '[green]': '#16a34a',
    '[magenta]': '#c026d3',
    '[cyan]': '#0891b2',
    '[yellow]': '#ca8a04',
  }),
);

/** A quoted text, a bracketed part, an escape, or any single character. */
const PIECE = /"[^"]*"|\[[^\]]*\]|\\.|./gs;
const CONDITION = /\[(<=|>=|<>|=|<|>)\s*(-?\d+(?:\.\d+)?)\]/;

export function parseNumberFormat(code: string, locale: string): NumberFormat {
  const sections: string[][] = [[]];
  for (const piece of code.slice(0, MAX_FORMAT_CODE).match(PIECE) ?? []) {
    // A lone quote or bracket was never closed; the rest of the code is dropped.
    if (piece === '"' || piece === '[') break;
    if (piece === ';') sections.push([]);
    else sections.at(-1)!.push(piece);
  }
  return sections
    .slice(0, 3)
    .filter((pieces, at) => at === 0 || !pieces.includes('@'))
    .map((pieces) => parseSection(pieces, locale));
}

function parseSection(pieces: string[], locale: string): FormatSection {
  const text = pieces.join('');
  const brackets = pieces.filter((piece) => piece.startsWith('['));
  const condition = CONDITION.exec(brackets.join(''));
  const bare = pieces.filter((piece) => piece.length === 1).join('');
  return {
    condition: condition ? { operator: condition[1]!, limit: Number(condition[2]) } : undefined,
    color: brackets.map((part) => COLORS.get(part.toLowerCase())).find(Boolean),
    ...(!/general|@/i.test(bare) && {
      date: dateFormatOf(text, locale),
      fraction: fractionFormOf(text),
      form: numberFormOf(text),
    }),
  };
}

/** Applies a comparison operator of the spreadsheet language to two numbers. */
export function compareBy(operator: string, a: number, b: number): boolean {
  if (a === b) return operator.includes('=');
  return operator.includes(a < b ? '<' : '>');
}

/** Null when the conditions of all sections exclude the number. */
export function formatSection(format: NumberFormat, value: number): SectionChoice | null {
  if (!format.some(({ condition }) => condition)) {
    const section = format[value < 0 ? 1 : value === 0 ? 2 : 0] ?? format[0]!;
    return { section, sign: value < 0 && format.length < 2 ? '-' : '' };
  }
  const section =
    format.find(({ condition: test }) => test && compareBy(test.operator, value, test.limit)) ??
    format.find(({ condition }) => !condition);
  if (!section) return null;
  const { operator, limit = 0 } = section.condition ?? {};
  const isForNegatives = (operator === '<' || operator === '<=') && limit <= 0;
  return { section, sign: value < 0 && !isForNegatives ? '-' : '' };
}

export const formatColor = (format: NumberFormat, value: number): string | undefined =>
  formatSection(format, value)?.section.color;
