import { expect, test } from 'vitest';
import { formatText, type TextFormat } from './formatText';

/** The selection stands in square brackets. */
function format(draft: string, how: TextFormat): string {
  const start = draft.indexOf('[');
  const end = draft.indexOf(']') - 1;
  const edit = formatText(draft.replace(/[[\]]/g, ''), start, end, how);
  return `${edit.text.slice(0, edit.start)}[${edit.text.slice(edit.start, edit.end)}]${edit.text.slice(edit.end)}`;
}

test.each<[TextFormat, string, string]>([
  ['bold', 'a [word ]b', 'a **[word]** b'],
  ['bold', 'a **[word]** b', 'a [word] b'],
  ['bold', 'a [**word**] b', 'a [word] b'],
  ['bold', '[****]', '**[****]**'],
  ['bold', '[**a]', '**[**a]**'],
  ['bold', '[a \n\n  b ]', '[**a** \n\n  **b**] '],
  ['bold', '[a\n  \nb]', '[**a**\n  \n**b**]'],
  ['bold', 'a[  ]b', 'a  []b'],
  ['italic', 'h[ell]o you', '_[hello]_ you'],
  ['strike', '[a]', '~~[a]~~'],
  ['code', '[a b]', '`[a b]`'],
  ['code', 'x [a\nb] y', 'x \n```\n[a\nb]\n```\n y'],
  ['code', '[a\nb]', '```\n[a\nb]\n```'],
  ['code', 'x\n[a\nb]\ny', 'x\n```\n[a\nb]\n```\ny'],
  ['quote', 'a b[c] d', '[> a bc d]'],
  ['quote', '> a\n[b]', '> a\n[> b]'],
  ['quote', '[> a\nb]', '[> > a\n> b]'],
  ['quote', '[> a\n>b\n]c', '[a\nb]\nc'],
  ['quote', '[\na]', '[> \n> a]'],
  ['quote', '[\n]a', '[> ]\na'],
  ['quote', '[a\n\n]b', '[> a\n> ]\nb'],
  ['quote', 'a\n[]b', 'a\n[> b]'],
])('%s turns %j into %j', (how, draft, result) => {
  expect(format(draft, how)).toBe(result);
});

test('a selection outside the text is brought inside', () => {
  expect(formatText('ab', -5, 99, 'bold')).toEqual({ text: '**ab**', start: 2, end: 4 });
  expect(formatText('ab', 9, 1, 'bold')).toEqual({ text: 'ab', start: 2, end: 2 });
});
