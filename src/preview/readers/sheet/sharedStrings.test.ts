/*
 * Checks that escapes are decoded in both the joined text and its separate runs, and that an
 * escaped underscore leaves a literal `_x0041_` that isn't decoded again.
 */
import { expect, test } from 'vitest';
import { open } from '#/preview/readers/office/officePackage';
import { packZip } from '#test/officeFiles';
import { readSharedStrings } from './sharedStrings';

test('escapes are decoded in the table of texts, also in a text with several looks', () => {
  const xml = '<si><r><b/><t>a_x000D_</t></r><r><t>b_x005F_x0041_</t></r></si>';
  const office = open(packZip({ 'a.xml': xml }))!;
  const { texts, runs } = readSharedStrings(office, 'a.xml', () => undefined);
  expect(texts).toEqual(['a\nb_x0041_']);
  expect(runs.get(0)?.map(({ text }) => text)).toEqual(['a\n', 'b_x0041_']);
});
