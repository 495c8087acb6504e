/*
 * Checks which rows stay visible when indented lines are folded, and which views each file ending
 * offers with its default first.
 */
import { expect, test } from 'vitest';
import { previewLines } from './previewLines';
import { foldEnds, previewViews, unfolded } from './previewViews';

test('folding hides the lines that are indented more', () => {
  // Width 3 splits `a123` into rows 0 and 1. Row 0's fold ends at the blank row 4, so folding it
  // keeps its continuation row and hides only rows 2 and 3.
  const rows = previewLines('a123\n  b\n  c\n\n  d\ne', 3);
  const ends = foldEnds(rows);
  const folded = unfolded(rows, ends, new Set([0])).map((index) => rows[index]!.text);
  expect(folded).toEqual(['a12', '3', '', '  d', 'e']);
  expect(unfolded(rows, ends, new Set([2]))).toHaveLength(rows.length);
});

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
