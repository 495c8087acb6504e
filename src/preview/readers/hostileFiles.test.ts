/**
 * Every file comes from a stranger. Whatever it holds, a reader ends without throwing and gives a
 * view only values that it can draw. A reader that has no bound on its work times out here.
 */
import { expect, test } from 'vitest';
import { cellRuns, cellStyles } from '#/model/tables/tableCells';
import {
  docx,
  type Parts,
  packZip,
  paragraph,
  relationsXml,
  repeated,
  rowsXml,
  xlsx,
} from '#test/officeFiles';
import { SAMPLE_DOCUMENT, SAMPLE_WORKBOOK } from '#test/officeSamples';
import { pick, type Random, seeded } from '#test/simulation/random';
import type { ChartModel } from './charts/chartModel';
import { chartShapes } from './charts/chartShapes';
import { readWorkbook } from './sheet/readWorkbook';
import { documentText } from './word/documentText';
import { readDocument } from './word/readDocument';

const NOT_NEGATIVE = ['width', 'height', 'widths', 'size', 'indent', 'before', 'after', 'w', 'h'];
/**
 * These are checked before the sizes and have no upper bound, but a fraction or a negative number
 * fails.
 */
const WHOLE = ['span', 'level', 'heading', 'top', 'row', 'col', 'cols'];

/**
 * `key` is the name of the nearest property; the items of an array are judged by the name of the
 * array.
 */
function isDrawable(value: unknown, key: string): boolean {
  if (key === 'color' || key === 'fill' || key === 'colors')
    return /^#[\da-f]{6}$/.test(`${value}`);
  // Text passes under other names, but a bad number that was written into a string under `d` would
  // escape the number checks below.
  if (typeof value !== 'number') return key !== 'd' || !/NaN|Infinity/.test(`${value}`);
  if (WHOLE.includes(key)) return Number.isInteger(value) && value >= 0;
  return Number.isFinite(value) && (!NOT_NEGATIVE.includes(key) || (value >= 0 && value <= 4000));
}

/**
 * Walks a result and lists each bad value with its key, so an empty list means that all is well.
 * Missing values are no fault, and the walk has no guard against cycles.
 */
function faultsIn(value: unknown, key = ''): string[] {
  if (value === undefined || value === null) return [];
  if (Array.isArray(value)) return value.flatMap((item) => faultsIn(item, key));
  if (typeof value !== 'object') return isDrawable(value, key) ? [] : [`${key}: ${value}`];
  // A chart is also laid out at a width of 300, because sound-looking model values can still
  // produce bad coordinates.
  const drawing = key === 'chart' ? faultsIn(chartShapes(value as ChartModel, 300)) : [];
  return [...drawing, ...Object.entries(value).flatMap(([name, field]) => faultsIn(field, name))];
}

/**
 * Both readers get the same bytes, so each must also cope with a file of the other kind. A refused
 * file gives null and counts as no fault; only a throw, a timeout or a bad value fails.
 */
function faultsOfFile(bytes: Uint8Array): string[] {
  const blocks = readDocument(bytes)?.blocks;
  const book = readWorkbook(bytes);
  const sheets = book?.names.map((_, index) => book.sheet(index)) ?? [];
  // Styles and text runs are kept beside the rows, keyed by row, so walking the sheets alone would
  // miss them.
  const looks = sheets
    .flatMap((sheet) => sheet?.rows ?? [])
    .map((row) => [cellStyles.get(row), cellRuns.get(row)]);
  return faultsIn([blocks, documentText(blocks ?? []), book, sheets, looks]);
}

/**
 * `constructor` and `__proto__` would find something inherited in a lookup on a plain object. The
 * reciprocal of 5e-324 overflows to Infinity, and the range ends far below the last row of a
 * sheet.
 */
const ODD_VALUES = [
  '',
  '-1',
  '0',
  '1.5',
  '1e20',
  '1e308',
  '-1e308',
  '5e-324',
  'NaN',
  'Infinity',
  'constructor',
  '__proto__',
  'A1:XFD9999999',
  'url(x)',
];

function mutated(parts: Parts, random: Random): Parts {
  // One rate holds for the whole file, so some seeds change so little that readers get deep into
  // it, and others break it early.
  const rate = pick(random, [0.01, 0.05, 0.2]);
  // Values are swapped first. Tags are then dropped, doubled, replaced by another tag of the part
  // or robbed of their last character, so a doubled tag repeats its odd values.
  const mutate = (xml: string) =>
    xml
      .replace(/(?<==")[^"]*(?=")|(?<=<v>)[^<]*/g, (value) =>
        random() < rate ? pick(random, ODD_VALUES) : value,
      )
      .replace(/<[^>]*>/g, (tag) =>
        random() < rate / 2
          ? pick(random, ['', tag + tag, pick(random, xml.match(/<[^>]*>/g)!), tag.slice(0, -1)])
          : tag,
      );
  return Object.fromEntries(
    Object.entries(parts).map(([path, part]) => [
      path,
      typeof part === 'string' ? mutate(part) : part,
    ]),
  );
}

test.each([
  ['document', SAMPLE_DOCUMENT],
  ['workbook', SAMPLE_WORKBOOK],
])('seeded mutations of a %s', (_, parts) => {
  for (let seed = 1; seed <= 600; seed++) {
    // All choices of a round come from its seed, so the number in the failure message is enough to
    // replay it.
    const random = seeded(seed);
    expect(
      faultsOfFile(packZip(mutated(parts, random), { isStored: true })),
      `seed ${seed}`,
    ).toEqual([]);
    // The second check damages the ZIP itself. Switching between stored and compressed parts lets
    // the bytes hit plain XML in one round and packed data in the next.
    const damaged = packZip(parts, { isStored: seed % 2 === 0 });
    // A byte array drops the fraction, so the value written is a whole number from 0 to 255.
    for (let i = 0; i < 4; i++) damaged[Math.floor(random() * damaged.length)] = random() * 256;
    expect(faultsOfFile(damaged), `bytes of seed ${seed}`).toEqual([]);
  }
});

/** About 3 MB of the same XML. */
const flood = (xml: string) => xml.repeat(Math.floor(3e6 / xml.length));
const LONG = 'x'.repeat(1e6);

// Each case punishes work that is repeated per tag. `</c>` has 4 characters and is repeated
// 750,000 times after a cell of a million digits, so handling that text again at each end would
// never finish in time. The repeated XML stays below the 6 MiB cap of a part, so the cap doesn't
// hide the cost.
test.each<[string, () => Uint8Array]>([
  ['nested paragraphs', () => docx(flood('<p>'))],
  ['nested tables', () => docx(flood('<tbl><tr><tc><p>'))],
  ['a nested equation', () => docx(`<p><oMath>${flood('<f><num>x')}`)],
  ['one endless tag', () => docx(`<p ${flood('a="" ')}/>`)],
  [
    'a long style id',
    () =>
      docx(`<p><pStyle val="${LONG}"/>${flood('<r><t>x</t></r>')}`, {
        'word/styles.xml': `<style styleId="${LONG}"/>`,
      }),
  ],
  ['unclosed tags', () => docx(flood('<a b=\'"'))],
  [
    'a long field evaluated often',
    () =>
      docx(
        `<p><fldChar fldCharType="begin"/><instrText>HYPERLINK "${LONG}</instrText>${flood('<fldChar fldCharType="separate"/>')}`,
      ),
  ],
  [
    'stray cell ends',
    () => docx(`<tbl><tr><tc>${paragraph('x').repeat(2000)}${flood('</tc></tr>')}`),
  ],
  ['repeated hidden columns', () => xlsx({ A: flood('<col min="1" max="999" hidden="1"/>') })],
  [
    'one long cell ended often',
    () => xlsx({ A: `<row><c><v>${'1'.repeat(1e6)}</v>${flood('</c>')}` }),
  ],
  [
    'one rich text ended often',
    () =>
      xlsx({ A: '' }, { 'xl/sharedStrings.xml': `<si><r><b/><t>${LONG}</t></r>${flood('</si>')}` }),
  ],
  [
    'one text of escapes used by every cell',
    () =>
      xlsx(
        { A: `<row>${flood('<c r="A1" t="s"><v>0</v></c>')}</row>` },
        { 'xl/sharedStrings.xml': `<si><t>${'_x0000_'.repeat(285)}</t></si>` },
      ),
  ],
  [
    'merges over everything',
    () => xlsx({ A: rowsXml(Array(200).fill([1, 2])) + flood('<mergeCell ref="A1:XFD1048576"/>') }),
  ],
])('ends on %s', (_, make) => {
  expect(faultsOfFile(make())).toEqual([]);
});

test('parts that inflate to 300 MiB in all cut the sheet', () => {
  // Each part just fits its own cap, so only the shared budget of 64 MiB can stop the reading.
  // Blanks pack so well that the file itself stays small.
  const bomb = Buffer.alloc(6 * 2 ** 20, ' ');
  const paths = Array.from({ length: 50 }, (_, index) => `xl/tables/${index}.xml`);
  const book = readWorkbook(
    xlsx(
      { A: rowsXml([[1]]), B: rowsXml([[2]]) },
      {
        'xl/worksheets/_rels/sheet1.xml.rels': relationsXml(
          Object.fromEntries(paths.map((path) => [path, `/${path}`])),
        ),
        ...Object.fromEntries(paths.map((path) => [path, bomb])),
      },
    ),
  )!;
  expect(book.sheet(0)).toMatchObject({ rows: [['1']], cut: true });
  // The second sheet has no such parts and stays whole: what the first one used up isn't charged
  // to it.
  expect(book.sheet(1)).toMatchObject({ rows: [['2']], cut: false });
});

test.each([
  ['many cells', Array(20).fill(1), '<cfRule type="uniqueValues"/>'],
  [
    'long texts',
    ['x'.repeat(1999)],
    `<cfRule type="expression"><formula>AND(${repeated(7, () => 'A1>A$1,')}1=1)</formula></cfRule>`,
  ],
])('rules over %s run out of budget', (_, row, rule) => {
  // 200 rules over 900 rows of 20 cells are 3.6 million checks. The other case has few cells, but
  // its formulas compare texts of 1999 characters, just under the cell limit.
  const rules = `<conditionalFormatting sqref="A1:Z1000">${rule.repeat(200)}</conditionalFormatting>`;
  const sheet = readWorkbook(xlsx({ A: rowsXml(Array(900).fill(row)) + rules }))!.sheet(0);
  // Running out of budget for rules marks the sheet as partial; its rows aren't cut.
  expect(sheet).toMatchObject({ cut: false, partial: true });
});
