import { expect, test } from 'vitest';
import { answerDisplayText } from './answerDisplayText';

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
