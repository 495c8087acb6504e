import { expect, test } from 'vitest';
import type { InlineNode } from './inlineMarkdown';
import { parseInline } from './inlineMarkdown';
import { type MarkdownBlock, parseMarkdown } from './markdown';
import { plainMarkdown } from './plainMarkdown';

/** Nodes in a short form: b(…), i(…), s(…), c(…) and l(…). */
const short = (nodes: InlineNode[]): string =>
  nodes
    .map((node) => {
      if (node.t === 'text') return node.v;
      return `${node.t[0]}(${'children' in node ? short(node.children) : node.v})`;
    })
    .join('');

test.each([
  ['**a _b_**', 'b(a i(b))'],
  ['***a***', '***a***'],
  ['__a__', '__a__'],
  ['snake_case_name', 'snake_case_name'],
  ['_a_b and _c_', 'i(a_b and _c)'],
  ['_a_b', '_a_b'],
  ['**a **b', '**a **b'],
  ['** a**', '** a**'],
  ['~~a\nb~~', '~~a\nb~~'],
  ['**a\n**b**', '**a\nb(b)'],
  ['**_~~a~~_**', 'b(i(s(a)))'],
  ['**https://a.id/x**', 'b(l(https://a.id/x))'],
  ['_www.a.id_', 'i(l(www.a.id))'],
  ['`https://a.id` `**`', 'c(https://a.id) c(**)'],
  ['**a `**` b**', 'b(a c(**) b)'],
  ['`a\nb`', '`a\nb`'],
  ['~~**a** b~~ _c_', 's(b(a) b) i(c)'],
  ['\u00e9_a_', '\u00e9_a_'],
  ['', ''],
])('%j reads %s', (text, nodes) => {
  expect(short(parseInline(text))).toBe(nodes);
});

const shortBlock = (block: MarkdownBlock): unknown[] => {
  if (block.t === 'code') return ['code', block.lang, block.v];
  if (block.t === 'table') return ['table', ...block.rows];
  if (block.t === 'list') {
    const checks = block.checks ? [block.checks] : [];
    return [block.ordered ? block.start : '-', ...block.items.map(short), ...checks];
  }
  return [block.t, short(block.children)];
};
const blocks = (text: string, headings = false) =>
  parseMarkdown(text, { headings }).map(shortBlock);

test.each<[string, unknown[][]]>([
  ['a\n\nb', [['p', 'a\n\nb']]],
  [
    '\n\na\n```js \nx\n\ny\n ``` \n\nb\n',
    [
      ['p', '\n\na'],
      ['code', 'js', 'x\n\ny'],
      ['p', 'b'],
    ],
  ],
  ['```js\nx', [['p', '```js\nx']]],
  ['$$a+b$$', [['code', 'math', 'a+b']]],
  [
    '$$\na\n+b $$ \nc',
    [
      ['code', 'math', 'a\n+b'],
      ['p', 'c'],
    ],
  ],
  ['$$ $$', [['p', '$$ $$']]],
  ['$$a', [['p', '$$a']]],
  [
    '> a\n>\n>b\nc',
    [
      ['quote', 'a\n\nb'],
      ['p', 'c'],
    ],
  ],
  ['>', [['p', '>']]],
  ['- a', [['p', '- a']]],
  [
    '- a\n* b\n1. c',
    [
      ['-', 'a', 'b'],
      ['p', '1. c'],
    ],
  ],
  ['1. a\n3) b', [[1, 'a', 'b']]],
  ['- [ ] a', [['-', 'a', [false]]]],
  ['4. [X] a\n5. b', [[4, 'a', 'b', [true, undefined]]]],
  [
    'a|b\n---|:--:\n1',
    [
      ['table', ['a', 'b']],
      ['p', '1'],
    ],
  ],
  ['a|b\n---|:--:\n1|', [['table', ['a', 'b'], ['1', '']]]],
  ['a|b\n-|-', [['p', 'a|b\n-|-']]],
  ['# a', [['p', '# a']]],
  ['a\tb\nc\td\n\n', [['table', ['a', 'b'], ['c', 'd']]]],
  ['{"a":\n1}', [['code', 'json', '{"a":\n1}']]],
  ['{"a":\n1,}', [['p', '{"a":\n1,}']]],
  ['{"a":1}', [['p', '{"a":1}']]],
  [' <a>\n</a> ', [['code', 'xml', '<a>\n</a>']]],
  ['<a>\n</b>', [['p', '<a>\n</b>']]],
  ['  ', [['p', '  ']]],
  ['', [['p', '']]],
])('%j is cut into its blocks', (text, expected) => {
  expect(blocks(text)).toEqual(expected);
});

test('documents have headings and are no single code block', () => {
  expect(blocks('## a _b_\n####### c', true)).toEqual([
    ['heading', 'a i(b)'],
    ['p', '####### c'],
  ]);
  expect(blocks('# \ta\n#', true)).toEqual([
    ['heading', '\ta'],
    ['p', '#'],
  ]);
  expect(blocks('{"a":\n1}', true)).toEqual([['p', '{"a":\n1}']]);
});

test('a text over the limit is shown as it is', () => {
  const long = `**a**${' '.repeat(9_996)}`;
  expect(blocks(long)).toEqual([['p', long]]);
  expect(parseMarkdown('**a**', { max: 4 }).map(shortBlock)).toEqual([['p', '**a**']]);
});

test.each([
  ['- a - b', '- a - b'],
  ['**a** `b` https://a.id/x_', 'a b https://a.id/x_'],
  ['3. a\n4. **b**', '3. a\n4. b'],
  ['- [x] a\n- [ ] b\n- c', '\u2611 a\n\u2610 b\n\u2022 c'],
  ['a|b\n--|--\n_1_|2', 'a \u00b7 b\n1 \u00b7 2'],
  ['> a\n```\n*x*\n```', 'a\n*x*'],
])('%j flattens to %j', (text, plain) => {
  expect(plainMarkdown(text)).toBe(plain);
});
