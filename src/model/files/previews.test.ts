/*
 * Exercises the preview path from a file name and its bytes to rows on screen, mostly through
 * tables of input and expected output. Names choose a kind and its views, bytes become text,
 * formatters either lay that text out or report the line of a fault, and rows are then cut,
 * searched and folded. The last tests cover the neighbours that feed previews: message blocks
 * opened as files, and diagram and SVG sources prepared for drawing. The tests share only small
 * pure helpers, so their order does not matter.
 */
import { expect, test } from 'vitest';
import { blockSource, codeOpens, isLongMessage, snippetOf } from '#/model/messages/messageBlocks';
import { parseMarkdown } from '#/model/text/markdown';
import { safeDiagramSource, svgDataUri } from './drawingSources';
import { formatJson } from './formatJson';
import { formatXml } from './formatXml';
import { findAll, markLine, previewLines } from './previewLines';
import { formatPreview, previewKind, previewText } from './previewText';
import { foldEnds, previewViews, unfolded } from './previewViews';

// Matching ignores case. A bare `json` has no kind although `json` is a known ending, because a
// whole name does not count as its own ending.
test.each([
  ['src/Main.JAVA', 'text'],
  ['Makefile', 'text'],
  ['.env.production', 'text'],
  ['Dockerfile.prod', 'text'],
  ['LICENSE', 'text'],
  ['a.geojson', 'json'],
  ['a.SVG', 'xml'],
  ['a.pdf', 'pdf'],
  ['photo.png', undefined],
  ['notes.c++', undefined],
  ['json', undefined],
  [undefined, undefined],
])('%s previews as %s', (name, kind) => {
  expect(previewKind(name)).toBe(kind);
});

const bytes = (...values: number[]) => Uint8Array.from(values);
/**
 * Fills 9000 bytes with the letter a and puts a single zero among them, so that only the position
 * of the zero decides whether the bytes count as text.
 */
const withZeroAt = (at: number) => {
  const text = new Uint8Array(9000).fill(97);
  text[at] = 0;
  return text;
};

// An undefined cap falls back to the default. The euro sign takes three bytes, so a cap of 3
// leaves the a and two bytes of the sign; that partial character is dropped because the text is
// known to be truncated. The same kind of stray byte at the real end of a file becomes U+FFFD
// instead.
test.each<[string, Uint8Array, number | undefined, unknown]>([
  ['nothing', bytes(), undefined, { text: '', truncated: false }],
  ['an empty UTF-16 text', bytes(0xff, 0xfe), undefined, { text: '', truncated: false }],
  [
    'big-endian with half a unit',
    bytes(0xfe, 0xff, 0, 97, 0),
    undefined,
    { text: 'a', truncated: false },
  ],
  [
    'little-endian',
    bytes(0xff, 0xfe, 0x3d, 0xd8, 0, 0xde),
    undefined,
    { text: '\u{1f600}', truncated: false },
  ],
  [
    'line ends',
    new TextEncoder().encode('\ufeffa\r\nb\rc'),
    undefined,
    { text: 'a\nb\nc', truncated: false },
  ],
  [
    'a character cut by the cap',
    new TextEncoder().encode('a\u20ac'),
    3,
    { text: 'a', truncated: true },
  ],
  ['a broken last byte', bytes(97, 0xe2), undefined, { text: 'a\ufffd', truncated: false }],
  ['an early zero', withZeroAt(8191), undefined, undefined],
])('%s is decoded', (_, input, cap, expected) => {
  expect(previewText(input, cap)).toEqual(expected);
});

// Together with the case at 8191 above, this pins the edge: a zero within the first 8192 bytes
// marks binary data, and one at index 8192 no longer does.
test('a late zero byte is part of a text', () => {
  expect(previewText(withZeroAt(8192))?.text).toHaveLength(9000);
});

/**
 * Builds arrays inside each other: `nested(2)` gives `[[1]]`.
 */
const nested = (depth: number, inner = '1') => '['.repeat(depth) + inner + ']'.repeat(depth);

// Compacting removes only the space between tokens. Number spelling, escapes and duplicate keys
// survive, which would be lost if the text went through JSON.parse and JSON.stringify. An empty
// array may sit at level 201, while a value at that depth is refused in the next table.
test.each([
  [' { } ', '{}'],
  ['[1, -2.5e+3 , "\\u00e9\\n\u0080", true]', '[1,-2.5e+3,"\\u00e9\\n\u0080",true]'],
  ['{"a" : [ ] , "a":null}', '{"a":[],"a":null}'],
  ['7', '7'],
  [nested(200), nested(200)],
  [nested(201, ''), nested(201, '')],
])('%.40s is JSON', (text, compact) => {
  expect(formatJson(text, 'compact')).toEqual({ ok: true, text: compact });
});

test.each([
  ['', 1],
  ['[1,\n]', 2],
  ['[1]\n\n2', 3],
  ['{"a":1,}', 1],
  ["{'a':1}", 1],
  ['{"a" 1}', 1],
  ['01', 1],
  ['"a\nb"', 1],
  ['"\\x"', 1],
  ['"\\', 1],
  ['[1', 1],
  ['[1}', 1],
  ['tru', 1],
  [nested(201), 1],
])('%.20j is no JSON, line %s', (text, line) => {
  expect(formatJson(text, 'compact')).toEqual({ ok: false, line });
});

test('pretty JSON is indented, and given up when it gets too long', () => {
  expect(formatJson('{"a":[1,2],"b":{}}', 'pretty')).toEqual({
    ok: true,
    text: '{\n  "a": [\n    1,\n    2\n  ],\n  "b": {}\n}',
  });
  // Pretty printing would put each of the 20,001 numbers on its own line, so the text comes back
  // exactly as given, leading line break included, and flagged as limited. Compact output of the
  // same text is not limited, and neither is a single string of three million characters.
  const long = `\n[${'1,'.repeat(20_000)}1]`;
  expect(formatPreview('json', long, 'pretty')).toEqual({ ok: true, text: long, limited: true });
  expect(formatPreview('json', long, 'compact')).toEqual({ ok: true, text: long.trim() });
  expect(formatJson(`["${'x'.repeat(3_000_000)}"]`, 'compact').ok).toBe(true);
});

// Indentation is added only where it cannot change content: an element that mixes text and tags
// stays on one line with its spaces. A `>` inside quotes, an entity declaration or CDATA does not
// end the markup around it.
test.each([
  ['<a><b>t</b></a>', '<a>\n  <b>t</b>\n</a>'],
  ['<a>  </a>', '<a></a>'],
  ['<p>a <b> b</b> </p>', '<p>a <b> b</b> </p>'],
  ['<!-- a -->', '<!-- a -->'],
  [
    '<?xml version="1.0"?>\n<!DOCTYPE a [<!ENTITY b ">">]><a x = \'>\'><b/></a >',
    '<?xml version="1.0"?>\n<!DOCTYPE a [<!ENTITY b ">">]>\n<a x = \'>\'>\n  <b/>\n</a >',
  ],
  ['<a><![CDATA[</a>]]></a>', '<a>\n  <![CDATA[</a>]]>\n</a>'],
])('%s is XML', (text, pretty) => {
  expect(formatXml(text, 'pretty')).toEqual({ ok: true, text: pretty });
});

test.each([
  ['<a/>\n x', 2],
  ['<a>\n\n', 3],
  ['</a>', 1],
  ['<a>\n</b>', 2],
  ['<a b></a>', 1],
  ['<a b="1></a>', 1],
  ['<!-- a', 1],
  ['', 1],
  [`${'<a>'.repeat(201)}${'</a>'.repeat(201)}`, 1],
])('%.20j is no XML, line %s', (text, line) => {
  expect(formatXml(text, 'compact')).toEqual({ ok: false, line });
});

test('faults are counted in the text as it came', () => {
  expect(formatPreview('json', '\n\n[1,\n2,\nx]', 'compact')).toEqual({ ok: false, line: 5 });
  expect(formatPreview('json', ' x', 'raw')).toEqual({ ok: true, text: ' x' });
});

test('lines are cut into rows by their width on screen', () => {
  // Even an empty text has one row. A key joins the line number and the offset within that line,
  // `at` is the offset in the whole text, and `n` is set only on the first row of a line. Chinese
  // characters take two columns each, so two of them fill a width of 4.
  expect(previewLines('')).toEqual([{ key: '1:0', n: 1, text: '', at: 0 }]);
  expect(previewLines('a\n')[1]).toEqual({ key: '2:0', n: 2, text: '', at: 2 });
  expect(previewLines('x\n\u4e2d\u4e2d\u4e2dabcde', 4).slice(1)).toEqual([
    { key: '2:0', n: 2, text: '\u4e2d\u4e2d', at: 2 },
    { key: '2:2', text: '\u4e2dab', at: 4 },
    { key: '2:5', text: 'cde', at: 7 },
  ]);
  expect(previewLines('abcde', 2).map((row) => row.text)).toEqual(['ab', 'cd', 'e']);
});

// Searching ignores case, takes the query literally, never overlaps finds and stops at 1000. The
// last two arguments of `markLine` are the query's length and the index of the current find. A
// find at offset 1 with length 2 crosses the cut in `abcd`, so both rows mark their half.
test('finds are marked in every row that they touch', () => {
  expect(findAll('aAaa', 'AA')).toEqual([0, 2]);
  expect(findAll('a.b', '.')).toEqual([1]);
  expect(findAll('a', '')).toEqual([]);
  expect(findAll('a'.repeat(2000), 'a')).toHaveLength(1000);
  const [first, second] = previewLines('xabcabx', 3);
  const finds = findAll('xabcabx', 'ab');
  expect(markLine(first!, finds, 2, 1)).toEqual([{ text: 'x' }, { text: 'ab', mark: 'found' }]);
  expect(markLine(second!, finds, 2, 1)).toEqual([{ text: 'c' }, { text: 'ab', mark: 'current' }]);
  const halves = previewLines('abcd', 2).map((row) => markLine(row, [1], 2, 0));
  expect(halves).toEqual([
    [{ text: 'a' }, { text: 'b', mark: 'current' }],
    [{ text: 'c', mark: 'current' }, { text: 'd' }],
  ]);
});

test('folding hides the lines that are indented more', () => {
  // The blank line has indentation 0 and therefore ends the fold of row 0; `  d` belongs to a fold
  // opened by the blank row and stays visible. Folding row 2, which opens nothing, hides nothing.
  const rows = previewLines('a123\n  b\n  c\n\n  d\ne', 3);
  const ends = foldEnds(rows);
  const folded = unfolded(rows, ends, new Set([0])).map((index) => rows[index]!.text);
  expect(folded).toEqual(['a12', '3', '', '  d', 'e']);
  expect(unfolded(rows, ends, new Set([2]))).toHaveLength(rows.length);
});

// The order matters, since the first view is the default. SVG is tested by its ending before its
// XML kind, so it starts as an image and has no compact view.
test.each([
  ['a.SVG', 'image pretty raw'],
  ['a.geojson', 'pretty compact raw'],
  ['a.tsv', 'table raw'],
  ['a.mmd', 'diagram raw'],
  ['a.math', 'formula raw'],
  ['a.jsonl', 'pretty raw'],
  ['a.xlsx', 'table'],
  ['a.docx', 'formatted raw'],
  ['a.txt', 'raw'],
])('%s can be looked at as %s', (name, views) => {
  expect(previewViews(name).join(' ')).toBe(views);
});

const code = (text: string, lang = '') => blockSource({ t: 'code', v: text, lang })?.name;

// Markup that starts with an svg tag is recognised only when no language is given; a stated
// language wins. Unknown languages fall back to plain text.
test('a block opens as the file that it would be', () => {
  expect(code(' <svg >', '')).toBe('message.svg');
  expect(code('<svg>', 'html')).toBe('message.html');
  expect([code('x', 'javascript'), code('x', 'latex'), code('x', 'nope'), code('x')]).toEqual([
    'message.js',
    'message.math',
    'message.txt',
    'message.txt',
  ]);
  const table = { t: 'table', rows: [['**a**']] } as const;
  // Cells lose their Markdown marks, so the table file holds `a` and not `**a**`.
  expect(blockSource({ ...table, rows: [['**a**']] })).toEqual({
    name: 'table.tsv',
    rows: [['a']],
  });
  expect(blockSource(parseMarkdown('a')[0])).toBeUndefined();
});

// Seven line breaks make eight lines, which is still short; a ninth line makes the block open.
// JSON opens even with one line. Messages may reach 720 characters or 18 lines before they count
// as long.
test('long blocks and messages are cut short', () => {
  expect([codeOpens('\n'.repeat(7)), codeOpens('\n'.repeat(8)), codeOpens('1', 'json')]).toEqual([
    false,
    true,
    true,
  ]);
  expect(snippetOf(`${'x'.repeat(100)}\n`.repeat(9))).toHaveLength(600);
  const isLong = (text: string) => isLongMessage(parseMarkdown(text));
  expect(['x'.repeat(720), 'x\n'.repeat(18)].map(isLong)).toEqual([false, false]);
  expect(['x'.repeat(721), 'x\n'.repeat(19)].map(isLong)).toEqual([true, true]);
});

// Front matter and directives are removed first, and the remaining text is checked after that.
// Otherwise `<scr%%{}%%ipt>` would pass the check and only then join into a tag. An unclosed
// directive, nothing left to draw, or 5001 characters give undefined.
test.each([
  ['---\ntitle: a\n---\ngraph %%{init: {}\n}%%TD', 'graph TD'],
  ['graph %%{init', undefined],
  ['graph <SCRIPT>', undefined],
  ['graph <scr%%{}%%ipt>', undefined],
  ['style a fill:url (x)', undefined],
  ['%%{a}%%', undefined],
  ['g'.repeat(5001), undefined],
])('the diagram %.40j is drawn as %j', (source, drawn) => {
  expect(safeDiagramSource(source)).toBe(drawn);
});

// The root is found past the prolog and comments, so the tag inside the comment is not taken for
// it, and a missing namespace is added. A lone surrogate makes encodeURIComponent throw, which
// ends up as undefined here.
test('an SVG becomes the address of an image', () => {
  const start = 'data:image/svg+xml;charset=utf-8,';
  const named = '<svg xmlns="http://www.w3.org/2000/svg"/>';
  const whole = start + encodeURIComponent(named);
  expect(svgDataUri(` <?xml version="1.0"?> <!-- <svg> -->\n${named}`)).toBe(whole);
  expect(svgDataUri('<svg/>')).toBe(whole);
  expect(svgDataUri('<SVG></SVG>')).toContain(encodeURIComponent('<SVG xmlns='));
  expect(svgDataUri('<svgx>')).toBeUndefined();
  expect(svgDataUri('<svg>\ud800</svg>')).toBeUndefined();
});
