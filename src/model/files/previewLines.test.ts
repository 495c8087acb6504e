/*
 * Checks how text is cut into rows and how matches are marked in them. Offsets count from the
 * start of the whole text, so the same list of matches serves every row.
 */
import { expect, test } from 'vitest';
import { findAll, markLine, previewLines } from './previewLines';

test('lines are cut into rows by their width on screen', () => {
  expect(previewLines('')).toEqual([{ key: '1:0', n: 1, text: '', at: 0 }]);
  expect(previewLines('a\n')[1]).toEqual({ key: '2:0', n: 2, text: '', at: 2 });
  // Each ideograph takes two columns: two fill the width of 4, the third leaves room for "ab", and
  // "cde" remains.
  expect(previewLines('x\n\u4e2d\u4e2d\u4e2dabcde', 4).slice(1)).toEqual([
    { key: '2:0', n: 2, text: '\u4e2d\u4e2d', at: 2 },
    { key: '2:2', text: '\u4e2dab', at: 4 },
    { key: '2:5', text: 'cde', at: 7 },
  ]);
  expect(previewLines('abcde', 2).map((row) => row.text)).toEqual(['ab', 'cd', 'e']);
});

test('search matches are marked in every row that they overlap', () => {
  expect(findAll('aAaa', 'AA')).toEqual([0, 2]);
  expect(findAll('a.b', '.')).toEqual([1]);
  expect(findAll('a', '')).toEqual([]);
  expect(findAll('a'.repeat(2000), 'a')).toHaveLength(1000);
  const [first, second] = previewLines('xabcabx', 3);
  const finds = findAll('xabcabx', 'ab');
  expect(markLine(first!, finds, 2, 1)).toEqual([{ text: 'x' }, { text: 'ab', mark: 'found' }]);
  expect(markLine(second!, finds, 2, 1)).toEqual([{ text: 'c' }, { text: 'ab', mark: 'current' }]);
  // The match covers offsets 1 and 2, but the rows are cut at 2, so each row marks its half.
  const halves = previewLines('abcd', 2).map((row) => markLine(row, [1], 2, 0));
  expect(halves).toEqual([
    [{ text: 'a' }, { text: 'b', mark: 'current' }],
    [{ text: 'c', mark: 'current' }, { text: 'd' }],
  ]);
});
