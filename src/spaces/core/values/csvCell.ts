/** One cell of a CSV export, guarded so that a spreadsheet never runs a member's text as a formula. */

const FORMULA = /^(?:[\t\r\n]|[\s\p{Cf}\p{Cc}]*[=+@-])/u;
const FORMULA_AFTER_SEPARATOR = /^[\s\p{Cf}\p{Cc}"]*[=+@-]/u;

export function csvCell(text: string): string {
  // Some spreadsheets split at semicolons and line breaks even inside quotation marks.
  const inner = text.replace(/([;\r\n])([^;\r\n]*)/g, (whole, separator: string, rest: string) =>
    FORMULA_AFTER_SEPARATOR.test(rest.normalize('NFKC')) ? `${separator}'${rest}` : whole,
  );
  const guarded = FORMULA.test(text.normalize('NFKC')) ? `'${inner}` : inner;
  return /[",;\r\n]/.test(guarded) ? `"${guarded.replaceAll('"', '""')}"` : guarded;
}
