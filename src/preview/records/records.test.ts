/*
 * Checks how JSON lines, JSON documents and logs turn into table rows, lists of views and severity
 * levels. The record tests call `readRecords` and compare its table, whose first row is the header
 * and whose first column `#` holds line numbers, or hand the result on to `recordViews`. The log
 * tests feed the levels found by `logLevels` into `logOnly`. Each test builds its own input, so
 * their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { sortValues, wholeText } from '#/model/tables/tableCells';
import { logLevels, logOnly } from './logLevels';
import { readRecords, recordViews } from './readRecords';

const linesOf = (count: number, line: string) => Array(count).fill(line).join('\n');
const rowsOf = (json: string) => readRecords('a.jsonl', json)?.table?.rows;

test('JSON lines keep their line numbers, and broken lines are marked', () => {
  const records = readRecords('a.JSONL', '{"a": 1}\n\noops\n{"a":{"b":[1,2]}}')!;
  const { rows } = records.table!;
  expect(rows).toEqual([
    ['#', 'a', 'a.b'],
    ['1', '1', ''],
    ['4', '', '1, 2'],
  ]);
  // Both lookups take the row array itself as key, so they answer only for the very rows of the
  // table. The whole text has lost the space of the input.
  expect([wholeText.get(rows[1]!), sortValues.get(rows[1]!)]).toEqual(['{"a":1}', [1, '1']]);
  expect(records.broken).toEqual([3]);
  expect(records.pretty).toContain('}\n⚠ 3: oops\n{');
});

// Keys that hold a dot, are empty or equal `#` are put in brackets, so they can't be taken for a
// path or the line number column. Paths end after seven keys, and the rest stays JSON. Of two
// equal keys the last wins, with all 20 digits, which a JavaScript number would round.
test.each([
  ['{"#":1,"":2,"x":{"a.b":3}}', ['["#"]', '[""]', 'x["a.b"]'], ['1', '2', '3']],
  ['{"a":{"b":{"c":{"d":{"e":{"f":{"g":{"h":1}}}}}}}}', ['a.b.c.d.e.f.g'], ['{"h":1}']],
  [
    '{"a":[1,2,3,4,5,6],"b":[{},{}],"c":[true,"x\\",]"]}',
    ['a', 'b', 'c'],
    ['[6]', '[2]', 'true, x",]'],
  ],
  [
    '{"a":1,"a":12345678901234567890,"__proto__":{}}',
    ['a', '__proto__'],
    ['12345678901234567890', '{}'],
  ],
  [`{"a":"${'x'.repeat(301)}"}`, ['a'], [`${'x'.repeat(300)}…`]],
])('the record %s', (json, columns, cells) => {
  expect(rowsOf(json)).toEqual([
    ['#', ...columns],
    ['1', ...cells],
  ]);
});

test('a table stops at 5000 records and 60 key paths', () => {
  const wide = JSON.stringify(
    Object.fromEntries(Array.from({ length: 61 }, (_, n) => [`k${n}`, n])),
  );
  // The wide record plus 5000 others makes 5001, and k0 to k60 makes 61 keys: each is one above
  // its limit.
  const { table } = readRecords('a.ndjson', `${wide}\n${linesOf(5000, '{"k0":1}')}`)!;
  expect(table).toMatchObject({ cut: true, narrow: true });
  // The header row and the `#` column come on top of the limits: 5000 + 1 rows and 60 + 1 cells.
  expect([table?.rows.length, table?.rows[5000]?.length]).toEqual([5001, 61]);
});

// In the first log, 200 of 221 lines are JSON, yet the 21 text lines at its start rule it out, so
// the overall share doesn't decide alone. The second has 79 JSON lines in 100.
test.each([
  ['a.jsonl', 'oops', false],
  ['a.jsonl', '{"a":1}', true],
  ['a.json', '[{"a":1}]', true],
  ['a.json', '[{"a":1},2]', false],
  ['a.log', `${linesOf(21, 'text')}\n${linesOf(200, '{"a":1}')}`, false],
  ['a.log', `${linesOf(79, '{"a":1}')}\n${linesOf(21, 'text')}`, false],
])('no records in %s (case %#)', (name, text, isCut) => {
  expect(readRecords(name, text, isCut)).toBeUndefined();
});

test('lines that are mostly not objects get no table view', () => {
  const records = readRecords('a.jsonl', '{"a":1}\n5\n"x"');
  expect(recordViews('a.jsonl', [], records)).toEqual(['pretty', 'raw']);
  // With two objects in three lines there is a table, and the lone 5 adds the column `value`.
  expect(rowsOf('{"a":1}\n{"b":2}\n5')?.[0]).toEqual(['#', 'a', 'b', 'value']);
});

test('the longest list of a JSON document comes first', () => {
  const records = readRecords('a.json', '{"data":[{"a":1}],"meta":{"items":[{"b":1},{"b":2}]}}');
  expect(records?.lists?.map(({ name }) => name)).toEqual(['meta.items', 'data']);
  // `toBe` asks for the same object: the default table is the first list's table, not an equal
  // copy.
  expect(records?.table).toBe(records?.lists?.[0]?.table);
});

// A level field beats a level word in the message, so 30 gives info in spite of `ERROR`. A word
// after 300 other characters no longer counts.
test.each([
  ['E/Camera( 812): gone', 'error'],
  ['03-01 09:00:00.123  812  900 W Radio: weak', 'warn'],
  ['{"level":30,"msg":"ERROR"}', 'info'],
  ['time=1 level=debug msg=[error]', 'debug'],
  ['2026-03-01 09:00:00,123 [main] - info started', 'info'],
  ['Mar  1 09:00:00 crit disk', 'error'],
  ['main.c:12: warning: unused', 'warn'],
  ['npm warn old package', 'warn'],
  ['something FATAL happened', 'error'],
  ['Traceback (most recent call last):', 'error'],
  ['a Warning about NO-ERROR', undefined],
  [`${'x'.repeat(300)} ERROR`, undefined],
])('the level of "%s"', (line, level) => {
  expect(logLevels(line).lines).toEqual([level]);
});

test('a stack trace belongs to its entry, up to an empty line', () => {
  const text = 'INFO up\nERROR down\n  at a\nCaused by: x\n\n  at b';
  const { lines, counts } = logLevels(text);
  // Entries are counted, not lines: the error and its two following lines make one.
  expect(counts).toEqual({ info: 1, error: 1 });
  expect(logOnly(text, lines, 'error')).toEqual({
    text: 'ERROR down\n  at a\nCaused by: x',
    numbers: [2, 3, 4],
  });
});

test('a huge key above many members stays one short column', () => {
  // Joining the key to each member's path would take 50,000 × 500,000 characters, so the path must
  // be cut before that. The 301 is 300 characters and the ellipsis.
  const members = Array.from({ length: 50_000 }, (_, at) => `"${at}":1`).join();
  const { table } = readRecords('a.json', `[{"${'k'.repeat(500_000)}":{${members}}}]`)!;
  expect(table!.rows[0]!.map((name) => name.length)).toEqual([1, 301]);
});
