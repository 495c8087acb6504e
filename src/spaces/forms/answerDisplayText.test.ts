/*
 * Checks how raw answers become text, from ratings within the scale to values that don't fit their
 * question at all.
 */
import { afterEach, expect, test } from 'vitest';
import { setLocale } from '#/i18n/locale';
import { answerDisplayText } from './answerDisplayText';

// The locale is shared by the tests here, so the switch to 'id' below would otherwise leak into
// later ones.
afterEach(() => void setLocale('en'));

// Numbers outside 1 to 5 must skip the stars, since `repeat` throws on a negative count. The
// objects have a `toString` that can't be called, so a plain `String(value)` would throw on them.
test.each<[unknown, string]>([
  [3, '★★★☆☆ (3/5)'],
  [1e8, '100000000'],
  [-1, '-1'],
  [2.5, '2.5'],
  ['4', '4'],
  [undefined, ''],
  [{ toString: 0 }, '{"toString":0}'],
  [['a', { toString: 0 }], 'a; {"toString":0}'],
])('the rating %j reads "%s"', (value, text) => {
  expect(answerDisplayText({ id: 'q', kind: 'rating', label: 'Food' }, value)).toBe(text);
});

test('a number has the decimal mark of the language', () => {
  const shown = () => answerDisplayText({ id: 'q', kind: 'number', label: 'Litres' }, 1234.5);
  expect(shown()).toBe('1234.5');
  setLocale('id');
  expect(shown()).toBe('1234,5');
});
