/*
 * Checks which blocks open as files, under what name, and where long content is cut or folded,
 * with cases on both sides of the limits.
 */
import { expect, test } from 'vitest';
import { parseMarkdown } from '#/model/text/markdown';
import { blockSource, codeOpens, isLongMessage, snippetOf } from './messageBlocks';

const code = (text: string, lang = '') => blockSource({ t: 'code', v: text, lang })?.name;

test('a block opens as a file with the matching extension', () => {
  // Without a language the code itself is tested for an svg tag; a language such as html rules
  // that out.
  expect(code(' <svg >', '')).toBe('message.svg');
  expect(code('<svg>', 'html')).toBe('message.html');
  expect([code('x', 'javascript'), code('x', 'latex'), code('x', 'nope'), code('x')]).toEqual([
    'message.js',
    'message.math',
    'message.txt',
    'message.txt',
  ]);
  const table = { t: 'table', rows: [['**a**']] } as const;
  expect(blockSource({ ...table, rows: [['**a**']] })).toEqual({
    name: 'table.tsv',
    rows: [['a']],
  });
  expect(blockSource(parseMarkdown('a')[0])).toBeUndefined();
});

test('long blocks and messages are cut short', () => {
  // Seven line breaks make eight lines, which still fit; JSON opens at any length.
  expect([codeOpens('\n'.repeat(7)), codeOpens('\n'.repeat(8)), codeOpens('1', 'json')]).toEqual([
    false,
    true,
    true,
  ]);
  expect(snippetOf(`${'x'.repeat(100)}\n`.repeat(9))).toHaveLength(600);
  const isLong = (text: string) => isLongMessage(parseMarkdown(text));
  // At 40 characters a line, 720 fill exactly 18 lines and one more starts a 19th.
  expect(['x'.repeat(720), 'x\n'.repeat(18)].map(isLong)).toEqual([false, false]);
  expect(['x'.repeat(721), 'x\n'.repeat(19)].map(isLong)).toEqual([true, true]);
});
