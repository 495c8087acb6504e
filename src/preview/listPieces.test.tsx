/*
 * Checks that long documents, markdown files and plain texts are cut into pieces small enough to
 * render, without losing or changing content. The document and markdown tests build oversized
 * input, cut it, render the pieces to static HTML and compare the words found there with those of
 * the source. The size of a piece is judged by its number of elements. Further cases pin down the
 * column widths of tables and the exact places where plain text is cut.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { describe, expect, test } from 'vitest';
import { parseMarkdown } from '#/model/text/markdown';
import { MessageText } from '#/ui/richText/MessageText';
import { DocGrid } from './document/DocGrid';
import { DocView } from './document/DocView';
import { docItems } from './document/docItems';
import { placeColumns } from './document/tableColumns';
import { type TablePiece, tablePieces } from './document/tablePieces';
import { textRanges } from './listPieces';
import type { DocCell, DocLine, DocTable } from './readers/word/blocks';
import { markdownItems } from './views/markdownItems';

/**
 * The upper bound for the elements in one rendered piece.
 */
const MOST_ELEMENTS = 1500;
const times = <T,>(count: number, make: (at: number) => T) =>
  Array.from({ length: count }, (_, at) => make(at));
/**
 * Counts closing tags: `<p><b>x</b></p>` splits into three parts and gives 2. Elements without a
 * closing tag are not counted.
 */
const elementsIn = (html: string) => html.split('</').length - 1;
/**
 * Tags become spaces, so that words from neighbouring cells don't run together.
 */
const wordsIn = (html: string) => html.replace(/<[^>]+>/g, ' ').match(/\S+/g) ?? [];

describe('a document', () => {
  // Shared by all the cases, so every generated line holds a word of its own, and a lost or
  // doubled line shows up in a comparison.
  let lastWord = 0;
  const line = (): DocLine => ({ runs: [{ text: `w${++lastWord}`, b: true }] });
  const cell = (...lines: DocLine[]): DocCell => ({ lines });
  const table = (rows: number, columns: number, make: () => DocCell): DocTable => ({
    t: 'table',
    rows: times(rows, () => times(columns, make)),
  });
  const nested = (inner: DocTable) => cell({ runs: [], table: inner });
  // Descends into nested tables. A line without a table must have at least one run, and only its
  // first run is read.
  const textsOf = ({ lines }: DocCell): string[] =>
    lines.flatMap(({ runs, table }) => table?.rows.flat().flatMap(textsOf) ?? runs[0]!.text);
  const how = { size: 15, ground: '#ffffff', locked: false, jump() {} };

  // Each case is far too big for one piece, but in its own way: by the lines in a cell, by cells
  // side by side or by nesting. The last one holds 2 × 2 × 900 = 3600 lines. The tables are made
  // inside the test, through functions.
  test.each([
    ['one long cell', () => table(1, 1, () => cell(...times(5000, line)))],
    ['long cells side by side', () => table(1, 60, () => cell(...times(60, line)))],
    ['a big nested table', () => table(1, 1, () => nested(table(600, 5, () => cell(line()))))],
    [
      'wide tables side by side',
      () => table(1, 60, () => nested(table(1, 60, () => cell(line())))),
    ],
    [
      'a long cell three tables deep',
      () =>
        table(1, 2, () =>
          nested(table(1, 2, () => nested(table(1, 1, () => cell(...times(900, line)))))),
        ),
    ],
  ])('with %s is rendered in small pieces that hold all of its text', (_, make) => {
    const whole = make();
    const pieces = tablePieces(whole).map((piece) =>
      renderToStaticMarkup(<DocGrid table={piece} room={328} how={how} />),
    );
    expect(Math.max(...pieces.map(elementsIn))).toBeLessThan(MOST_ELEMENTS);
    // Both sides are sorted because cutting a row whose cells stand side by side changes the order
    // in which the words are read. Missing or repeated words still make the lists differ.
    expect(pieces.flatMap(wordsIn).sort()).toEqual(whole.rows.flat().flatMap(textsOf).sort());
    // The whole view is rendered as well, to check that its first render stays within the size of
    // two pieces instead of laying out everything.
    const first = renderToStaticMarkup(
      <DocView blocks={[whole]} locked={false} width={360} bottom={0} />,
    );
    expect(elementsIn(first)).toBeLessThan(2 * MOST_ELEMENTS);
  });

  test("keeps a cut row's lines in their columns and in order, without a line at the cuts", () => {
    const row = [cell(line()), cell(...times(900, line)), cell(...times(400, line))];
    const parts = tablePieces({ t: 'table', rows: [row] }).flatMap(({ rows }) => rows);
    // Joins each column's share from all the parts; the result must equal the original cell, order
    // included, even for the first column with its single line.
    row.forEach((whole, column) => {
      expect(parts.flatMap((part) => textsOf(part[column]!))).toEqual(textsOf(whole));
    });
    // The first part starts the cell normally and the next is marked as its continuation, even
    // though the cell's only line is already used up.
    expect(parts.map(([first]) => first!.merge).slice(0, 2)).toEqual([undefined, 'cont']);
  });

  test('has its long tables cut into pieces of 25 rows that share their columns', () => {
    const text = (text: string) => cell({ runs: [{ text }] });
    const rows = times(60, () => [text('a'), text('x'.repeat(10)), text('')]);
    const items = docItems([{ t: 'zone', zone: 'footer', blocks: [{ t: 'table', rows }] }]);
    // Only the first of the three items carries the zone, so a footer that is cut doesn't begin
    // again with every piece.
    expect(items.map(({ zone }) => zone)).toEqual(['footer', undefined, undefined]);
    const pieces = items.map(({ block }) => block as TablePiece);
    expect(pieces.map(({ rows, first, last }) => [rows.length, first, last])).toEqual([
      [25, true, false],
      [25, false, false],
      [10, false, true],
    ]);
    const widthsOf = (widths: number[], width = 200) => {
      // Measures with the columns of the last piece, which has just 10 rows. They must describe
      // the whole table, or the pieces would not line up under each other.
      const { columns } = tablePieces({ t: 'table', rows, widths })[2]!;
      return placeColumns(columns, { width, isFitted: false, fontScale: 1 }).widths;
    };
    expect(widthsOf([1500, 300, 50])).toEqual([240, 240, 44]);
    // The saved width of 60 is raised to 94 so that the ten-letter word fits.
    expect(widthsOf([300, 60, 300]), 'a word is not broken').toEqual([240, 94, 240]);
    // One saved width can't describe three columns. The outer two come out equal, and the one with
    // the long word is the widest.
    expect(widthsOf([300])).toEqual([56.4, 102, 56.4]);
    // 320 + 270 + 47 is exactly the available 637.
    expect(widthsOf([400, 300, 50], 637), 'free room is shared out').toEqual([320, 270, 47]);
    // The saved widths add up to 750, and the remaining 150 stay unused.
    expect(widthsOf([400, 300, 50], 900), 'up to the saved widths').toEqual([400, 300, 50]);
  });

  test('fits a table into its room without breaking an amount', () => {
    const rows = [
      ['Rent of the community hall', '12.500.000', '25.000.000'].map((text) =>
        cell({ runs: [{ text }] }),
      ),
    ];
    const [table] = tablePieces({ t: 'table', rows, widths: [300, 120, 120], plain: true });
    const html = renderToStaticMarkup(<DocGrid table={table!} room={280} how={how} />);
    const widths = Array.from(html.matchAll(/width:([\d.]+)px;/g), ([, width]) => Number(width));
    // Leaves out widths of a pixel or less, so that only the columns remain. They fill the room
    // exactly, 102 + 89 + 89 = 280, with the text column giving up most of its saved 300.
    expect(widths.filter((width) => width > 1).map(Math.round)).toEqual([102, 89, 89]);
  });

  test('has its notes cut into pieces under one title', () => {
    const notes = times(500, (at) => ({ mark: `${at}`, text: 'note' }));
    const items = docItems([{ t: 'notes', notes }]);
    // Only the first piece is no continuation, which is what keeps the title from being repeated.
    expect(items.map(({ isContinued }) => isContinued)).toEqual([false, true, true]);
    expect(items.flatMap(({ block }) => (block.t === 'notes' ? block.notes : []))).toEqual(notes);
  });
});

describe('a markdown file', () => {
  const lines = (make: (at: number) => string) => times(1200, make).join('\n');
  test.each([
    ['list', lines((at) => `1. item${at}`)],
    ['table', `|a|b|\n|---|---|\n${lines((at) => `|a${at}|b${at}|`)}`],
    ['paragraph', lines((at) => `**b${at}** and _i${at}_`)],
    ['quote', lines((at) => `> **b${at}** and _i${at}_`)],
    ['code block', `\`\`\`\n${lines((at) => `call(${at})`)}\n\`\`\``],
  ])('shows a long %s in pieces that read like the whole', (_, text) => {
    // Content that comes back as a string was not formatted; throwing makes the case fail instead
    // of comparing plain text.
    const pieces = markdownItems(text).map(({ content, range }) => {
      if (typeof content === 'string') throw new Error('shown without formatting');
      return renderToStaticMarkup(<MessageText blocks={[content]} range={range} size={15} />);
    });
    const blocks = parseMarkdown(text, { headings: true, max: text.length });
    // Without this, a file that wasn't cut at all could pass the comparison of words.
    expect(pieces.length).toBeGreaterThan(5);
    expect(Math.max(...pieces.map(elementsIn))).toBeLessThan(MOST_ELEMENTS);
    // Unlike for the tables, the words are compared unsorted: the pieces must read in the same
    // order as the whole.
    expect(pieces.flatMap(wordsIn)).toEqual(
      wordsIn(renderToStaticMarkup(<MessageText blocks={blocks} size={15} />)),
    );
  });

  // The first text is 200,001 characters long. The second has only 80,002, but 20,000 emphasised
  // pieces in a single line.
  test.each([
    ['is too long', `# ${'x'.repeat(199_999)}`],
    ['has a line that is too heavy', `# ${'_a_ '.repeat(20_000)}`],
  ])('that %s is shown as it is written', (_, text) => {
    const pieces = markdownItems(text).map(({ content }) => content);
    // Joined without a separator, the pieces must give back every character, line breaks included.
    expect(pieces.join('')).toBe(text);
    expect(pieces.length).toBeGreaterThan(10);
  });
});

// In the second case the hundred breaks make 101 lines, one too many. The first range takes 100
// empty lines, which are 99 breaks, the hundredth break is skipped, and "a" follows. In the last
// case character 4000 is the first half of the emoji, so the cut moves back to 3999.
test.each([
  ['', ['']],
  [`${'\n'.repeat(100)}a`, ['\n'.repeat(99), 'a']],
  [`a\n${'b'.repeat(4000)}`, ['a', 'b'.repeat(4000)]],
  [`a ${'b'.repeat(4000)}`, ['a ', 'b'.repeat(4000)]],
  [`${'a'.repeat(3999)}😀`, ['a'.repeat(3999), '😀']],
])('a plain text is cut at a line break, a space or a whole character (%#)', (text, pieces) => {
  expect(textRanges(text).map(({ from, to }) => text.slice(from, to))).toEqual(pieces);
});
