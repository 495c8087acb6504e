/*
 * Runs the document reader on small packages built in memory and compares the blocks, or their
 * plain text, with what is expected. Most cases pass a fragment of body XML, and sometimes further
 * parts, through `blocksOf` or `textOf`; the latter also exercises `documentText`. The fragments
 * leave out the namespace prefixes and often the property wrappers, so they depend on a reader
 * that goes by the elements' local names. Limits are imported from `blocks` where the tests need
 * them, so that the expected sizes follow a change there.
 */
import { expect, test } from 'vitest';
import {
  docx,
  type Parts,
  packZip,
  paragraph,
  relationsXml,
  repeated,
  run,
  tableXml,
} from '#test/officeFiles';
import { SAMPLE_DOCUMENT } from '#test/officeSamples';
import {
  type DocParagraph,
  type DocTable,
  MAX_DOC_BLOCKS,
  MAX_DOC_CELLS,
  MAX_DOC_TEXT,
  splitTabs,
} from './blocks';
import { documentText } from './documentText';
import { readDocument } from './readDocument';

/**
 * A refused document is null and makes this throw instead of giving an empty list. `Block` is an
 * unchecked cast, so a test that expects tables has to name that type itself.
 */
const blocksOf = <Block = DocParagraph>(body: string, more?: Parts) =>
  readDocument(docx(body, more))!.blocks as Block[];
const textOf = (body: string, more?: Parts) => documentText(blocksOf(body, more));
const linesOf = (text: string) => [{ runs: [{ text }] }];
/**
 * The start, the code and the separator share one run; `result` has to bring its own runs. The
 * line breaks between them lie outside any text element and must not show up in the expected text.
 */
const field = (code: string, result: string) =>
  `<r><fldChar fldCharType="begin"/><instrText>${code}</instrText><fldChar fldCharType="separate"/></r>
  ${result}<r><fldChar fldCharType="end"/></r>`;

test('reads a document with every kind of block', () => {
  const header = { fill: '#4472c4', color: '#ffffff', bold: true };
  const size = { width: 100, height: 50 };
  // The strict comparison tells an absent field from one set to undefined, which holds the reader
  // to the rule in `blocks` that unset fields are absent. The `toEqual` used further down would
  // let that pass.
  expect(readDocument(packZip(SAMPLE_DOCUMENT))).toStrictEqual({
    cut: false,
    blocks: [
      { t: 'p', heading: 1, runs: [{ text: 'Harvest report', size: 1.5 }] },
      {
        t: 'p',
        indent: 48,
        first: -24,
        before: 0,
        after: 10,
        line: 1.5,
        runs: [
          { text: 'Mangoes ', b: true, color: '#c00000' },
          { text: 'did well', link: { href: 'https://example.org/', host: 'example.org' } },
          { text: '1', v: 'sup' },
        ],
      },
      { t: 'p', runs: [{ text: 'Pick' }], list: { level: 0, mark: 'a)' } },
      { t: 'p', runs: [{ text: 'Pack' }], list: { level: 0, mark: 'b)' } },
      { t: 'p', runs: [{ text: 'Total\t12' }], tabs: { at: [300], end: true, dots: true } },
      {
        t: 'table',
        widths: [100, 200],
        rows: [
          [
            { lines: linesOf('Fruit'), ...header },
            { lines: linesOf('Crates'), ...header },
          ],
          [{ lines: linesOf('Mango'), span: 2, fill: '#ffeecc' }],
        ],
      },
      { t: 'p', runs: [{ text: '(a+b)/2' }] },
      { t: 'picture', src: expect.stringMatching(/^data:image\/gif;base64,R0lG/), ...size },
      { t: 'picture', chart: expect.objectContaining({ labels: ['1', '2'] }), ...size },
      { t: 'notes', notes: [{ mark: '1', text: 'Despite the rain.' }] },
      { t: 'zone', zone: 'footer', blocks: [{ t: 'p', runs: [{ text: 'Page #' }] }] },
    ],
  });
});

/** A file whose main part is not where most programs put it. */
const moved = (main: string) =>
  packZip({
    '_rels/.rels': relationsXml({ officeDocument: 'main.xml' }),
    'main.xml': main,
    '_rels/main.xml.rels': relationsXml({ styles: 'looks.xml' }),
    'looks.xml': '<styles><style styleId="A"><b/></style></styles>',
  });

// The four refusals have different grounds: bytes that are no archive, an archive without a
// document, a body with an entity declaration, and a main part whose root element is a workbook.
test('gives null for what is no document', () => {
  const files = [new Uint8Array(50), packZip({ a: '' }), docx('<!ENTITY a "b">')];
  expect([...files, moved('<workbook/>')].map(readDocument)).toEqual([null, null, null, null]);
});

test('finds the main part and the styles by their relationships', () => {
  const main = `<?xml version="1.0"?><w:document>${paragraph('a', '<pStyle val="A"/>')}</w:document>`;
  // The main part merely names the style "A", so the bold run shows that `looks.xml` was found and
  // applied too.
  expect(readDocument(moved(main))?.blocks).toEqual([{ t: 'p', runs: [{ text: 'a', b: true }] }]);
});

const math = (xml: string) => `<oMath>${xml}</oMath>`;

// Some cases guard less obvious rules. The `IF` field closes its code early to nest another field
// in it, whose result "f" belongs to the code and must not show. In the second check box `checked`
// overrules `default`. The 99 nested math elements must neither lose the "x" nor swallow the run
// after them. The name "constructor" exists on every plain object, so a careless lookup of a style
// or colour would find something.
test.each([
  [
    `<del><r><delText>old</delText><tab/><footnoteReference id="1"/></r></del>
    <moveFrom>${run('x')}</moveFrom><ins>${run('new')}</ins>`,
    'new',
  ],
  [run('a', '<vanish/>') + run('b', '<caps/>') + run('2', '<vertAlign val="subscript"/>'), 'B₂'],
  [
    '<r><sym font="Symbol" char="F061"/><sym font="Wingdings" char="F0FC"/><sym char="1F"/></r>',
    'α✓',
  ],
  [
    '<checkBox><default val="1"/></checkBox><checkBox><default val="1"/><checked val="0"/></checkBox>',
    '☒☐',
  ],
  [field('PAGE', run('7')), '7'],
  [field(`IF</instrText></r>${field('MERGEFIELD', run('f'))}<r><instrText>= "f"`, run('Ms')), 'Ms'],
  [`<r><t>Report</t><ptab alignment="right"/><t>2024</t></r>`, 'Report\t2024'],
  [
    `${run('a')}<r><Choice>${paragraph('box')}</Choice><Fallback>${paragraph('box')}</Fallback></r>${run('b')}`,
    'ab\nbox',
  ],
  [
    math('<nary><naryPr><chr val="∑"/></naryPr><sub>i=1</sub><sup>n</sup><e>i</e></nary>'),
    '∑ᵢ₌₁ⁿ i',
  ],
  [math('<rad><deg>3</deg><e><sSup><e>x</e><sup>a+b</sup></sSup></e></rad>'), '³√(x^(a+b))'],
  [
    math('<d><endChr val=""/><e><m><mr><e>a</e><e>b</e></mr><mr><e>c</e></mr></m></e><e>y</e></d>'),
    '([a b; c], y',
  ],
  [`${math(`${'<e>'.repeat(99)}x${'</e>'.repeat(99)}`)}${run('!')}`, 'x!'],
  [`<constructor/><pStyle val="constructor"/>${run('ok', '<highlight val="constructor"/>')}`, 'ok'],
])('shows the paragraph %# as its text', (content, expected) => {
  // The content sits in one paragraph, so the text box's own paragraph becomes a block after it:
  // "ab", then "box". Both `Choice` and `Fallback` hold the box, yet it shows once.
  expect(textOf(`<p>${content}</p>`)).toBe(expected);
});

// The two styles are based on each other, so following `basedOn` has to stop by itself and still
// collect both sets of properties. Heading 6 comes out as 4, the deepest level that blocks have.
test('merges styles through a cycle, and lets direct formatting switch them off', () => {
  const styles = `<style styleId="A"><basedOn val="B"/><i/><contextualSpacing/></style>
    <style styleId="B"><basedOn val="A"/><name val="Heading 6"/><b/><color val="FF0000"/>
    <spacing before="150" after="150"/></style>`;
  const body = `${paragraph('a', '<pStyle val="A"/>')}<p><pStyle val="A"/>${run('b', '<b val="0"/><color val="7F7F7F"/>')}</p>`;
  // Spacing is in twentieths of a point: 150 is 7.5 pt, or 10 px. `contextualSpacing` drops it
  // between the two neighbours of the same style, hence the zeros. The second run's direct grey
  // leaves it with no colour rather than the inherited red.
  expect(blocksOf(body, { 'word/styles.xml': styles })).toEqual([
    {
      t: 'p',
      heading: 4,
      before: 10,
      after: 0,
      runs: [{ text: 'a', b: true, i: true, color: '#ff0000' }],
    },
    { t: 'p', heading: 4, before: 0, after: 10, runs: [{ text: 'b', i: true }] },
  ]);
});

test('begins right-to-left paragraphs and tables at the right', () => {
  // The direction of the section must not turn the paragraph that carries it, which is why the
  // first `rtl` below is undefined.
  const section = '<sectPr><bidi/></sectPr>';
  const aligned = ['', '<jc val="left"/>', '<jc val="right"/>', '<jc val="center"/>'];
  const body = [
    paragraph('a', section),
    ...aligned.map((jc) => paragraph('a', `<bidi/>${jc}`)),
    `<p><pPr><pStyle val="Arabic"/></pPr><r><t>a</t><tab/><t>b</t></r></p>`,
    tableXml([['']], '<bidiVisual/>'),
  ];
  const blocks = blocksOf<DocParagraph | DocTable>(body.join(''), {
    'word/styles.xml': '<style styleId="Arabic"><bidi/></style>',
  });
  // The six are the four aligned paragraphs, the one that gets its direction from a style, and the
  // table.
  expect(blocks.map(({ rtl }) => rtl)).toEqual([undefined, ...Array(6).fill(true)]);
  // In a right-to-left paragraph "left" means the side where lines begin, so it becomes 'right',
  // as does no alignment at all, and "right" becomes undefined. The final false is the table,
  // which has no alignment to compare.
  expect(blocks.map((block) => block.t === 'p' && block.align)).toEqual([
    ...[undefined, 'right', 'right', undefined, 'center', 'right'],
    false,
  ]);
  expect(blocks[5]).toMatchObject({ tabs: { rtl: true } });
});

test('counts list items by level, across instances and from overridden starts', () => {
  const numbering = `<abstractNum abstractNumId="0"><lvl ilvl="0"><numFmt val="upperRoman"/></lvl>
    <lvl ilvl="1"><numFmt val="decimal"/><isLgl/><lvlText val="%1.%2"/></lvl>
    <lvl ilvl="2"><numFmt val="bullet"/><lvlText val="o"/></lvl></abstractNum>
    <num numId="1"><abstractNumId val="0"/></num><num numId="2"><abstractNumId val="0"/></num>
    <num numId="3"><abstractNumId val="0"/><lvlOverride ilvl="0"><startOverride val="14"/></lvlOverride></num>`;
  // The first digit is the `numId`, the second the level. Numbers 1 and 2 share one abstract list
  // and so go on counting together: "20" gives "II.".
  const items = ['10', '11', '11', '12', '20', '21', '30', '90', '00'];
  const body = items.map(([num, level]) =>
    paragraph('x', `<numId val="${num}"/><ilvl val="${level}"/>`),
  );
  const marks = blocksOf(body.join(''), { 'word/numbering.xml': numbering }).map(
    ({ list }) => list?.mark,
  );
  // `isLgl` turns the upper level's Roman numeral into a decimal, "2.1" and not "II.1", and the
  // second level starts afresh under "II.". The override begins at 14, "XIV.". The unknown list 9
  // falls back to a bullet, while list 0 means no list.
  expect(marks).toEqual(['I.', '1.1', '1.2', '○', 'II.', '2.1', 'XIV.', '•', undefined]);
});

test('ends links with their field or element', () => {
  const inner = `<hyperlink anchor="top">${run('b')}</hyperlink>`;
  const [block] =
    blocksOf(`<p>${field('HYPERLINK "https://a.example"', run('a') + inner + run('c'))}${run('d')}
    ${field('HYPERLINK "file:///secret"', run('e'))}</p>`);
  // The inner link adds its bookmark to "b" and keeps the field's address; "c" shows that the
  // field's link outlives it. The `file:` address gives no link, so "e" looks the same as "d" and
  // joins its run.
  expect(block!.runs.map(({ text, link, to }) => [text, link?.host, to])).toEqual([
    ['a', 'a.example', undefined],
    ['b', 'a.example', 'top'],
    ['c', 'a.example', undefined],
    ['de', undefined, undefined],
  ]);
});

// The two header parts have equal content and give a single zone, without the empty paragraph at
// its start. In the body a `PAGE` field keeps its stored result, as the "7" further up shows,
// whereas here "3" is replaced.
test('shows a repeated header once, with "#" for its page number', () => {
  const header = `<p/><p>${field(' page ', run('3'))}${run(' of many')}</p>`;
  const blocks = blocksOf('<headerReference id="a" type="first"/><headerReference id="b"/>', {
    'word/_rels/document.xml.rels': relationsXml({ a: 'h1.xml', b: 'h2.xml' }),
    'word/h1.xml': header,
    'word/h2.xml': header,
  });
  expect(blocks).toEqual([
    { t: 'zone', zone: 'header', blocks: [{ t: 'p', runs: [{ text: '# of many' }] }] },
  ]);
});

test('cuts a long paragraph into pieces, also in a table, but not through an emoji', () => {
  // The emoji takes two UTF-16 units, at 7999 and 8000, so a cut at 8000 would split it. The
  // second piece therefore ends one unit early, and the third holds 2 + 999 = 1001.
  const text = `${'a'.repeat(7999)}😀${'b'.repeat(999)}`;
  const pieces = blocksOf(paragraph(text, '<spacing before="15" after="30"/>'));
  // The space before stays with the first piece and the space after with the last, or gaps would
  // open inside the paragraph. 15 and 30 twentieths of a point are 1 and 2 px.
  expect(pieces.map(({ runs, before, after }) => [runs[0]!.text.length, before, after])).toEqual([
    [4000, 1, undefined],
    [3999, undefined, undefined],
    [1001, undefined, 2],
  ]);
  const [table] = blocksOf<DocTable>(tableXml([[paragraph(text) + paragraph('end')]]));
  const lines = table!.rows[0]![0]!.lines.map(({ runs }) => runs[0]!.text);
  expect(lines.map(({ length }) => length)).toEqual([4000, 3999, 1001, 3]);
  expect(lines.join('')).toBe(`${text}end`);
});

test('builds tables three deep, and holds one in a text box back', () => {
  // Wraps the paragraph in four tables, one more than are built. The innermost one's text becomes
  // a plain line in the third table's cell.
  const nested = [1, 2, 3, 4].reduce((inner) => tableXml([[inner]]), paragraph('deep'));
  const [outer] = blocksOf<DocTable>(nested);
  const firstLine = (table?: DocTable) => table?.rows[0]?.[0]?.lines[0];
  expect(firstLine(firstLine(firstLine(outer)?.table)?.table)).toEqual({
    runs: [{ text: 'deep' }],
  });
  // The table is read before "first" but comes after it, since it waits until the paragraph around
  // it has ended. The empty table at the end gives no block, or the text would end with another
  // newline.
  expect(
    textOf(`<p>${tableXml([[paragraph('a'), paragraph('b')]])}${run('first')}</p><tbl/>`),
  ).toBe('first\na\tb');
});

test('bands rows by the table style, whose lines yield to the borders of the table', () => {
  const styles = `<style type="table" styleId="T"><tblBorders><top val="single"/></tblBorders>
    <tblStylePr type="band1Horz"><shd fill="EEEEEE"/></tblStylePr></style>`;
  const properties =
    '<tblStyle val="T"/><tblLook firstRow="1"/><tblBorders><top val="nil"/></tblBorders>';
  const [table] = blocksOf<DocTable>(tableXml(Array(4).fill(['']), properties), {
    'word/styles.xml': styles,
  });
  // The table's own `nil` removes the one line that the style draws, so no lines are left.
  expect(table!.plain).toBe(true);
  // The header row isn't part of the banding, so the first band falls on the second row and then
  // on every other one.
  expect(table!.rows.map(([cell]) => cell!.fill)).toEqual([
    undefined,
    '#eeeeee',
    undefined,
    '#eeeeee',
  ]);
});

test('leaves out the list items, rows and columns that tracked changes removed', () => {
  const item = (content: string, removal = '') =>
    `<p><pPr><numId val="1"/><rPr>${removal}</rPr></pPr>${content}</p>`;
  const numbering = `<abstractNum abstractNumId="0"><lvl ilvl="0"><numFmt val="decimal"/></lvl></abstractNum>
    <num numId="1"><abstractNumId val="0"/></num>`;
  const body = [
    item(run('a')),
    item('<del><r><delText>b</delText></r></del>', '<del/>'),
    item(`<moveFrom>${run('c')}</moveFrom>`, '<moveFrom/>'),
    item(run('d'), '<del/>'),
    item('', '<ins/>'),
  ];
  // "b" and "c" lose both their content and their paragraph mark, so they use up no number. "d"
  // lost just the mark: its text remains and counts as 2. The inserted empty item still counts as
  // 3.
  expect(textOf(body.join(''), { 'word/numbering.xml': numbering })).toBe('1. a\n2. d\n3. ');

  const oldColumns = '<tblGridChange><tblGrid><gridCol w="3000"/></tblGrid></tblGridChange>';
  const [table] = blocksOf<DocTable>(`<tbl><tblGrid><gridCol w="1500"/>${oldColumns}</tblGrid>
    <tr><tc/></tr><tr><trPr><del/></trPr><tc/></tr></tbl>`);
  // The earlier grid inside `tblGridChange` must not add a second column. A width of 1500
  // twentieths of a point is 100 px, and the removed row is gone.
  expect([table!.widths, table!.rows.length]).toEqual([[100], 1]);
});

test('reads vertical merges and splits runs at tabs', () => {
  const [table] = blocksOf<DocTable>(
    tableXml([
      ['<vMerge val="restart"/>', ''],
      ['<vMerge/>', '<vMerge/>'],
    ]),
  );
  // A `vMerge` without a value continues a merge, even where the cell above didn't start one, as
  // in the second column.
  expect(table!.rows.map((row) => row.map(({ merge }) => merge))).toEqual([
    ['start', undefined],
    ['cont', 'cont'],
  ]);
  // Two tabs in a row leave an empty column between them, the pieces keep their run's formatting,
  // and "c" joins the column that the last tab opened.
  expect(splitTabs([{ text: 'a\t\tb', b: true }, { text: 'c' }])).toEqual([
    [{ text: 'a', b: true }],
    [],
    [{ text: 'b', b: true }, { text: 'c' }],
  ]);
});

test('keeps what fits the limits and says that it is cut', () => {
  const many = (count: number) => readDocument(docx('<p/>'.repeat(count)));
  expect(many(MAX_DOC_BLOCKS)).toMatchObject({ cut: false });
  expect(many(MAX_DOC_BLOCKS + 1)).toMatchObject({ cut: true, blocks: { length: MAX_DOC_BLOCKS } });
  const long = readDocument(docx(paragraph('x'.repeat(MAX_DOC_TEXT + 1))))!;
  // The newlines between the pieces of the long paragraph aren't part of its text, so they are
  // taken out before counting.
  expect([long.cut, documentText(long.blocks).replaceAll('\n', '').length]).toEqual([
    true,
    MAX_DOC_TEXT,
  ]);
  const layout = docx(tableXml([[paragraph('menu'), paragraph('x'.repeat(MAX_DOC_TEXT))]]));
  const shown = documentText(readDocument(layout)!.blocks).replace(/\s/g, '');
  // "menu" uses up 4 characters, so the second cell keeps that many fewer, and the total lands
  // exactly on the limit.
  expect(shown).toHaveLength(MAX_DOC_TEXT);
  const rows = readDocument(
    docx(`<tbl>${repeated(100, () => `<tr>${'<tc/>'.repeat(61)}</tr>`)}</tbl>`),
  );
  // 5000 / 60 rounds down to 83 rows: a row of 61 cells counts as 60, and a row that no longer
  // fits whole is left out.
  expect(rows).toMatchObject({
    cut: true,
    blocks: [{ rows: { length: Math.floor(MAX_DOC_CELLS / 60) } }],
  });
});

/**
 * Leaves the second cell, its row and the table open, as in a file that ends too early; calls can
 * be nested to go deeper.
 */
const openRow = (content: string) => `<tbl><tr><tc>${paragraph('a')}</tc><tc>${content}`;
const openText = (text: string) => `<p>${run(text)}`;

// An open cell with nothing in it is dropped, so there is no tab after "a". The fourth nested
// table is past the depth that is built, and its cells become lines of the third: "a b". A text
// box's table follows its paragraph in the body but precedes it in a cell.
test.each([
  ['a cell', openRow(openText('b')), 'a\tb'],
  ['an empty cell', openRow('<p>'), 'a'],
  ['nested tables', openRow(openRow(openRow(openRow(openText('b'))))), 'a\ta\ta\ta b'],
  ['a text box', `${openText('b')}${openRow(openText('c'))}`, 'b\na\tc'],
  ['a text box in a cell', openRow(`${openText('b')}${openRow(openText('c'))}`), 'a\ta\tc b'],
])('shows what was read when a document breaks off in %s', (_, body, expected) => {
  expect(textOf(body)).toBe(expected);
});

test('text below forty open paragraphs flows into the fortieth', () => {
  const blocks = blocksOf(
    `${`<p>${run('x')}`.repeat(50)}${'</p>'.repeat(50)}${paragraph('after')}`,
  );
  // All 50 letters survive: 1 in the outermost paragraph, 11 in the fortieth, which takes in the
  // ten below it, and 38 in those between. "after" shows that the surplus closing tags end nothing
  // they shouldn't.
  expect(blocks.map(({ runs }) => runs[0]!.text)).toEqual([
    'x',
    'x'.repeat(11),
    ...Array(38).fill('x'),
    'after',
  ]);
});
