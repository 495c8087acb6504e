/*
 * Exercises the round trip of a link preview through a message body: withPreview appends it,
 * splitPreview cuts it off and checks it, editedBody carries it over an edit. Bodies are also
 * built by hand from the marker, to feed splitPreview payloads that withPreview would not write.
 */
import { expect, test } from 'vitest';
import { editedBody, previewTarget, splitPreview, withPreview } from './linkPreview';

const MARK = '\n\u0001qm-lp:';
const preview = { href: 'https://a.id/', title: 'A' };

test('a preview is written behind the text and read again', () => {
  const body = withPreview('see https://a.id', { ...preview, description: 'd' });
  expect(body).toBe(`see https://a.id${MARK}{"u":"https://a.id/","t":"A","d":"d"}`);
  expect(splitPreview(body)).toEqual({
    text: 'see https://a.id',
    preview: { href: 'https://a.id/', host: 'a.id', title: 'A', description: 'd' },
  });
});

test('a preview that makes the message too long is left out; emoji count once', () => {
  // For an empty text the result is the suffix alone, plain ASCII, so its length is also its code
  // point count. Each emoji takes two UTF-16 units, so the first expectation holds only if code
  // points are counted.
  const suffix = withPreview('', preview).length;
  const text = '\u{1f600}'.repeat(4000 - suffix);
  expect(withPreview(text, preview)).not.toBe(text);
  expect(withPreview(`${text}x`, preview)).toBe(`${text}x`);
});

test.each([
  '{"u":"https://b.id/","t":"A"}',
  '{"u":"javascript:alert(1)","t":"A"}',
  '{"u":"https://a.id/","t":" \\u200b "}',
  '{"u":"https://a.id/"}',
  '{"u":',
  'null',
  '',
])('the untrusted suffix %s is cut off and shows nothing', (json) => {
  expect(splitPreview(`https://a.id${MARK}${json}`)).toEqual({ text: 'https://a.id' });
});

test('of two suffixes the last counts', () => {
  // The older suffix becomes part of the text, because splitPreview searches for the marker from
  // the end.
  const first = `https://a.id${MARK}{}`;
  expect(splitPreview(withPreview(first, preview)).text).toBe(first);
  expect(splitPreview(withPreview('', preview))).toEqual({ text: '' });
});

test('an edit keeps the preview while its link stands in the text', () => {
  const old = withPreview('https://a.id', preview);
  expect(editedBody(old, ' https://a.id ')).toBeUndefined();
  expect(editedBody(old, 'look: https://a.id')).toBe(withPreview('look: https://a.id', preview));
  expect(editedBody(old, 'https://b.id')).toBe('https://b.id');
  // The text has 17 characters, so a limit of 20 leaves no room for the suffix.
  expect(editedBody(old, 'https://a.id more', 20)).toBe('https://a.id more');
  expect(editedBody('old', 'new')).toBe('new');
});

test.each([
  [
    'http://localhost/a https://10.0.0.1 https://nas.lan https://x.test https://a.id/b',
    'https://a.id/b',
  ],
  ['http://printer.local', undefined],
  ['no link', undefined],
])('of %j the public link is previewed', (text, target) => {
  expect(previewTarget(text)).toBe(target);
});
