/*
 * Follows tables from text to screen: parsing and paste detection, then sorting, searching,
 * merging, measuring and colouring, and last the copy back to text. Styles, sort values and whole
 * texts live in WeakMaps keyed by the row array itself. A test must therefore register them on the
 * very array that it later passes on, since an equal copy would find nothing.
 */
import { expect, test } from 'vitest';
import { contrast } from '#/model/colors';
import { pipeCells } from '#/model/text/pipeTable';
import { cellLook, readableInk } from './cellLook';
import { parseDelimited, pastedCells } from './delimited';
import { cellStyles, sortValues, wholeText } from './tableCells';
import { columnWidths, mergeMap, nextSort, tableText, viewRows } from './tableView';

// A tab must outnumber the other separators, so the tie in 'a\tb,c' goes to the comma. An empty
// line is dropped, while a lone comma makes a row of two empty cells. A quotation mark opens
// quoting only while its cell is empty; later in a cell it is plain text.
test.each([
  ['a;b;c,d', [['a', 'b', 'c,d']]],
  ['"x;y",b', [['x;y', 'b']]],
  ['a\tb,c', [['a\tb', 'c']]],
  ['a\tb', [['a', 'b']]],
  [
    'a,b\r\n\r\n,\r\n',
    [
      ['a', 'b'],
      ['', ''],
    ],
  ],
  ['"a ""b""\n,c"d,e"f"', [['a "b"\n,cd', 'e"f"']]],
  ['"open,\nend', [['open,\nend']]],
  ['', []],
])('%j is read into cells', (text, rows) => {
  expect(parseDelimited(text)).toEqual({ rows, cut: false });
});

test('size limits are enforced and reported', () => {
  const wide = parseDelimited(Array(61).fill('x').join(','));
  expect(wide.rows[0]).toHaveLength(60);
  expect(wide.narrow).toBe(true);
  // The emoji takes two UTF-16 units, so the cap of 2000 falls between them and the lone half is
  // removed before the ellipsis.
  const long = parseDelimited(`${'x'.repeat(1999)}\u{1f600},${'y'.repeat(2000)}`);
  expect(long.rows[0]).toEqual([`${'x'.repeat(1999)}\u2026`, 'y'.repeat(2000)]);
  expect(long.clipped).toBe(true);
  const many = 'r\n'.repeat(5001);
  expect(parseDelimited(many)).toMatchObject({ cut: true, rows: { length: 5000 } });
  expect(parseDelimited(many.slice(2))).toMatchObject({ cut: false, rows: { length: 5000 } });
  // The half line 'c|' is dropped and `cut` is set, though the cap of 9 is not reached.
  expect(parseDelimited('a|b\nc|', '|', 9, true)).toEqual({ rows: [['a', 'b']], cut: true });
});

test.each([
  [
    'a\tb\n1\t\n\n',
    [
      ['a', 'b'],
      ['1', ''],
    ],
  ],
  ['a\t \n1\t2', undefined],
  ['a\tb\n1', undefined],
  ['a\tb\n\t2', undefined],
  ['a\tb', undefined],
  ['a\nb', undefined],
])('pasted %j', (text, rows) => {
  expect(pastedCells(text)).toEqual(rows);
});

test('bars in code or behind a backslash stay in their cell', () => {
  expect(pipeCells(' | a \\| b | `c|d` | | e ')).toEqual(['a | b', '`c|d`', '', 'e']);
});

const column = (rows: string[][]) => rows.map((row) => row[0]);

test('numbers sort by value, between empty cells and texts', () => {
  // The row [''] disappears because sorting drops rows without any text, while ['', 'x'] stays.
  const rows = [['h'], ['10'], ['9'], [''], ['abc'], ['a2', 'x'], ['A10', 'x']];
  sortValues.set(rows[1]!, [10]);
  sortValues.set(rows[2]!, [9]);
  const sorted = ['', '9', '10', 'a2', 'A10', 'abc'];
  expect(column(viewRows([...rows, ['', 'x']], '', { column: 0, desc: false }))).toEqual(sorted);
  expect(column(viewRows([...rows, ['', 'x']], '', { column: 0, desc: true }))).toEqual(
    sorted.toReversed(),
  );
});

test('long decimals are compared digit by digit', () => {
  // The last two differ only in the twentieth digit and would be equal as numbers. 1e3 beats 999
  // by magnitude, 4 against 3.
  const values = [
    '-1',
    '-0.5',
    '0',
    '0.05',
    '999',
    '1e3',
    '12345678901234567891',
    '12345678901234567892',
  ];
  const rows = values.toReversed().map((value) => [value]);
  for (const row of rows) sortValues.set(row, [row[0]!]);
  expect(column(viewRows([['h'], ...rows], '', { column: 0, desc: false }))).toEqual(values);
});

test('search looks at the whole text of a row, below the header', () => {
  const cut = ['ab\u2026'];
  wholeText.set(cut, 'ABCdef');
  const rows = [['title'], ['def'], cut, ['Def'], ['x']];
  expect(viewRows(rows, 'dEf', undefined, 1)).toEqual([cut, ['Def']]);
});

test('a heading is tapped through ascending, descending and none', () => {
  const up = nextSort(undefined, 1);
  const down = nextSort(up, 1);
  expect([up, down, nextSort(down, 1), nextSort(down, 2)]).toEqual([
    { column: 1, desc: false },
    { column: 1, desc: true },
    undefined,
    { column: 2, desc: false },
  ]);
});

test('merged cells never reach across the header', () => {
  const above = { row: 0, col: 0, rows: 5, cols: 2 };
  const below = { row: 3, col: 1, rows: 2, cols: 1 };
  // With the header at row 2, the first range shrinks to rows 0 and 1. The second is left with a
  // single cell, which is no merge, so it vanishes.
  const { starts, covered } = mergeMap([above, { row: 2, col: 4, rows: 3, cols: 1 }, below], 2);
  expect([...starts.keys()]).toEqual(['0,0', '3,1']);
  expect([...covered.keys()]).toEqual(['0,1', '1,0', '1,1', '4,1']);
});

test('columns are as wide as their cells, within limits', () => {
  const row = ['123456789', '12345', 'x'.repeat(99)];
  cellStyles.set(row, [undefined, { size: 1.5, indent: 2 }]);
  // The second cell needs (5 + 1) * 1.5 = 9, plus 4 for its indent, so 13. The fourth column
  // exists only through the longer second row.
  expect(columnWidths([row, ['', '', '', '']], 24)).toEqual([10, 13, 24, 4]);
  expect(columnWidths([row], 24, [{ row: 0, col: 0, rows: 1, cols: 2 }])).toEqual([4, 13, 24]);
  // The saved 2 is raised to the measured 10, and the saved 3 to 14, the floor for columns with
  // longer text.
  expect(columnWidths([row], 24, [], [2, undefined, 3])).toEqual([10, 13, 14]);
});

test('text always has enough contrast with its background', () => {
  const look = (style: object, ground?: string) => {
    const row = ['1'];
    cellStyles.set(row, [style]);
    return cellLook(row, 0, ground).color;
  };
  // Red counts as dark both as text and as fill, so the light ink replaces it.
  expect(look({ color: '#ff0000', fill: '#ff0000' })).toBe('#f9fafb');
  expect(look({ color: '#000000', fill: '#ffffff' })).toBe('#000000');
  expect(look({ color: '#808080' })).toBeUndefined();
  expect(contrast(look({ color: '#ffff99' }, '#ffffff')!, '#ffffff')).toBeGreaterThanOrEqual(4.5);
  expect(readableInk('red', '#ffffff')).toBe('red');
  const numbers = ['1'];
  sortValues.set(numbers, [1]);
  expect(cellLook(numbers, 0).align).toBe('right');
});

test('copied tables keep one line per row', () => {
  expect(tableText([['a\n\tb', 'c'], ['d']])).toBe('a b\tc\nd');
});
