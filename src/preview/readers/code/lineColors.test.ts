/*
 * Checks the colouring of preview lines from tokens to painted rows, and the writing of file
 * sizes. Line cases run the highlighter alone and compare each span as its role plus the text it
 * covers, so a wrong border shows up as wrong text. The later cases go through the row lookup,
 * whose keys hold a 1-based line number and an offset.
 */
import { expect, test } from 'vitest';
import { sizeText } from '#/preview/readers/sizeText';
import { highlight, MAX_HIGHLIGHT_LINE } from './highlight';
import { lineColors, paint } from './lineColors';

test.each([
  ['a.sh', `echo $# $\{#x} # done`, ['word echo', 'com # done']],
  ['a.bat', '  rem say 1', ['com rem say 1']],
  ['a.bat', 'x rem 1', ['num 1']],
  ['a.js', 'let s = "a\\"b // c', ['word let', 'str "a\\"b // c']],
  ['a.js', 'x1 /*/ if */ 0x1F 2.5', ['com /*/ if */', 'num 2.5']],
  ['a.lua', '--[[ a ]] end -- b', ['com --[[ a ]]', 'word end', 'com -- b']],
  ['a.sql', 'SELECT -1', ['word SELECT', 'num 1']],
  [
    'a.JSONL',
    '{"a" : -1.5e3, "b": ["c", true], "open',
    ['key "a"', 'num -1.5e3', 'key "b"', 'str "c"', 'word true'],
  ],
  [
    'a.xml',
    '<a href="x">"y" b=</a><!-- c',
    ['tag <a', 'attr href', 'str "x"', 'tag >', 'tag </a', 'tag >', 'com <!-- c'],
  ],
  ['a.constructor', 'if 1', []],
  ['a.js', `1${' '.repeat(MAX_HIGHLIGHT_LINE)}`, []],
])('colours a line of %s (%#)', (name, line, expected) => {
  expect(highlight(line, name).map(({ from, to, t }) => `${t} ${line.slice(from, to)}`)).toEqual(
    expected,
  );
});

test('paints a wrapped row from its offset and keeps find marks', () => {
  // Offset 7 of the second line is the "c" inside the string, whose span covers 4 to 10. The
  // second piece is therefore cut after the closing quote.
  const { spans, from } = lineColors('\nx = "abcd" + y', 'a.py')({ key: '2:7' });
  expect(paint([{ text: 'c', mark: 'found' }, { text: 'd" + y' }], spans, from)).toEqual([
    { text: 'c', mark: 'found', t: 'str' },
    { text: 'd"', t: 'str' },
    { text: ' + y' },
  ]);
});

test('tells the lines of a diff from its file headers', () => {
  // "+++x" has no space after the signs, so it counts as an added line and not as a header.
  const lines = ['--- a', '+++ b', '@@ 1', '+++x', '-y', ' z'];
  const colorsOf = lineColors(lines.join('\n'), 'fix.patch');
  expect(lines.map((_, at) => colorsOf({ key: `${at + 1}:0` }).diff)).toEqual([
    null,
    null,
    'at',
    'add',
    'del',
    null,
  ]);
});

test('writes sizes', () => {
  // The pairs around 10 KB pin where the decimal is dropped; the last shows that GB is the largest
  // unit.
  expect([1023, 1280, 10_239, 10_240, 2 ** 20 - 1, 2 ** 41].map(sizeText)).toEqual([
    '1023 B',
    '1.3 KB',
    '10.0 KB',
    '10 KB',
    '1024 KB',
    '2048 GB',
  ]);
});
