/*
 * Pins down how placeholders and plural groups are filled, and that a group which can't be read
 * comes back as written. Most cases are rows of one table that run against the normally loaded
 * module. The last test needs a freshly loaded copy, because the module remembers the plural rules
 * of each language.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { format, type MessageParams } from './messageFormat';

const items = '{n, plural, one {# item} other {# items}}';

// Order matters in the nested rows. The outer branch has its "#" replaced before the inner group
// is read, so with n = 3 and m = 1 the inner "#" also becomes 3, while m picks "one": '3 and 3
// thing'. Inserted values are not read again, so a name '#{n}' stays as it is. Of two branches
// with the same selector, the later one counts.
test.each<[message: string, language: string, params: MessageParams | undefined, text: string]>([
  ['Hello {name}', 'en', { name: 'Ann' }, 'Hello Ann'],
  ['Hello {name}', 'en', {}, 'Hello {name}'],
  [`Hello {name}, ${items}`, 'en', undefined, `Hello {name}, ${items}`],
  ['{ name }', 'en', { name: 'Ann' }, '{ name }'],
  ['{constructor}', 'en', {}, '{constructor}'],
  ['x {n} {y', 'en', { n: 5 }, 'x 5 {y'],
  ['a } b {n}', 'en', { n: 5 }, 'a } b 5'],
  ['{g, select, a {x} other {y}}', 'en', { g: 'a', x: 1 }, '{g, select, a {x} other {y}}'],
  ['{n, Plural, other {a}}{,}{}', 'en', { n: 1 }, '{n, Plural, other {a}}{,}{}'],
  ['{a{b}c}', 'en', { b: 1 }, '{a{b}c}'],
  ['{n,plural,one{a}other{b}}', 'en', { n: 1 }, 'a'],
  ['{n, plural, one {a} junk other {b}}', 'en', { n: 3 }, 'b'],
  ['{n, plural, one {a} =1 {b} other {c}}', 'en', { n: 1 }, 'b'],
  ['{n, plural, one {a} one {b} other {c}}', 'en', { n: 1 }, 'b'],
  ['{n, plural, =0 {none} one {# item} other {# items}}', 'en', { n: 0 }, 'none'],
  [items, 'en', { n: 1 }, '1 item'],
  [items, 'en', {}, '0 items'],
  [items, 'en', { n: 1.5 }, '1.5 items'],
  [`{n}: ${items}`, 'en', { n: '007' }, '007: 7 items'],
  [items, 'id', { n: 1 }, '1 items'],
  ['[{n, plural, one {a}}{n, plural,}]', 'en', { n: 2 }, '[]'],
  ['{n, plural, one {a} other {b}', 'en', { n: 1 }, '{n, plural, one {a} other {b}'],
  ['By {terms} and {x}', 'en', { terms: '{x}', x: '$& {terms}' }, 'By {x} and $& {terms}'],
  ['Item #{n}', 'en', { n: 5 }, 'Item #5'],
  ['{n, plural, other {{name} has #}}', 'en', { n: 2, name: '#{n}' }, '#{n} has 2'],
  [
    `{n, plural, other {# and {m, plural, one {# thing} other {# things}}}}`,
    'en',
    { n: 3, m: 1 },
    '3 and 3 thing',
  ],
])('%s in %s with %o gives %s', (message, language, params, text) => {
  expect(format(message, language, params)).toBe(text);
});

afterEach(() => vi.unstubAllGlobals());

test('English tells one from many on a phone without plural rules', async () => {
  vi.stubGlobal('Intl', {});
  // Without this, the import would return the module that is already loaded, whose remembered
  // rules for 'en' would hide the missing `Intl.PluralRules`.
  vi.resetModules();
  const fresh = await import('./messageFormat');
  const read = (language: string, n: number) => fresh.format(items, language, { n });
  // 'en-GB' counts as English by the part before its hyphen. Indonesian uses "other" for 1 as
  // well, hence '1 items'.
  expect([read('en', 1), read('en-GB', 2), read('id', 1)]).toEqual([
    '1 item',
    '2 items',
    '1 items',
  ]);
});
