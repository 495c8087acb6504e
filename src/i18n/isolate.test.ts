/*
 * Each direction mark is invisible, so the tests swap it for a printable sign before comparing. An
 * expected value such as >(!Budi) then shows which marks were added and where.
 */
import { expect, test } from 'vitest';
import { isolate } from './isolate';
import { storedText, t } from './t';

const MARKS = { '\u200e': '>', '\u2067': '[', '\u2068': '(', '\u2069': ')', '\u202e': '!' };
const visible = (text: string) =>
  Object.entries(MARKS).reduce((shown, [mark, sign]) => shown.replaceAll(mark, sign), text);

test.each([
  ['plain text', 'Budi 😀 日本語', 'Budi 😀 日本語'],
  ['right-to-left letters', 'سلام', '>(سلام)'],
  ['an override', '\u202eBudi', '>(!Budi)'],
  ['a mark that would close the isolate', '\u2069\u202eBudi', '>(()!Budi)'],
  ['a mark that would keep it open', '\u2067Budi', '>([Budi))'],
  ['an override after a line break', 'a\n\u202eb', '>(a)\n>(!b)'],
])('isolating %s', (_, text, expected) => {
  expect(visible(isolate(text))).toBe(expected);
});

test('a name is isolated in a shown sentence, but not in one that is stored', () => {
  // The override makes the two results differ: a name without direction controls or right-to-left
  // letters would come out of both functions unchanged.
  const params = { name: '\u202eBudi' };
  expect(visible(t('web.chat.senderPrefix', params))).toBe('>(!Budi): ');
  expect(visible(storedText('web.chat.senderPrefix', params))).toBe('!Budi: ');
});
