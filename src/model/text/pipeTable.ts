/** Tables that are written in a message with "|" between the cells and dashes under the header. */
import { MAX_TABLE_COLUMNS } from '#/model/tables/tableCells';

const DASHES = /^[ \t]*:?-{2,}:?[ \t]*$/;

export function pipeCells(line: string): string[] {
  const text = line.trim();
  const cells: string[] = [];
  let cell = '';
  let isCode = false;
  for (let at = text.startsWith('|') ? 1 : 0; at < text.length; at++) {
    const character = text[at]!;
    if (character === '\\' && text[at + 1] === '|') {
      cell += '|';
      at++;
    } else if (character === '|' && !isCode) {
      cells.push(cell.trim());
      cell = '';
    } else {
      if (character === '`') isCode = !isCode;
      cell += character;
    }
  }
  if (cell.trim()) cells.push(cell.trim());
  return cells.slice(0, MAX_TABLE_COLUMNS);
}

/** How many columns a line of dashes separates, 0 for any other line. */
function separatorColumns(line: string | undefined): number {
  if (!line?.includes('|')) return 0;
  const cells = line.split('|');
  if (/^[ \t]*$/.test(cells[0]!)) cells.shift();
  if (/^[ \t]*$/.test(cells.at(-1) ?? '')) cells.pop();
  return cells.every((cell) => DASHES.test(cell)) ? cells.length : 0;
}

/** The table whose header stands at `start`; `end` is its last line. */
export function pipeTable(
  lines: readonly string[],
  start: number,
): { rows: string[][]; end: number } | undefined {
  if (!lines[start]?.includes('|')) return undefined;
  const columns = separatorColumns(lines[start + 1]);
  const header = columns > 0 ? pipeCells(lines[start]) : [];
  if (header.length === 0 || header.length !== columns) return undefined;
  const rows = [header];
  let end = start + 1;
  for (; lines[end + 1]?.includes('|'); end++) {
    const cells = pipeCells(lines[end + 1]!);
    rows.push(header.map((_, column) => cells[column] ?? ''));
  }
  return { rows, end };
}
