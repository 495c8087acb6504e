/*
 * Covers the way from a file's name and bytes to the text shown. The name alone picks the kind of
 * preview, the bytes are decoded and may be capped, and formatting then reports faults by line.
 * Undefined stands for a name without a preview or for binary data.
 */
import { expect, test } from 'vitest';
import { formatPreview, previewKind, previewText } from './previewText';

test.each([
  ['src/Main.JAVA', 'text'],
  ['Makefile', 'text'],
  ['.env.production', 'text'],
  ['Dockerfile.prod', 'text'],
  ['LICENSE', 'text'],
  ['a.geojson', 'json'],
  ['a.SVG', 'xml'],
  ['a.pdf', 'pdf'],
  ['photo.png', undefined],
  ['notes.c++', undefined],
  ['json', undefined],
  [undefined, undefined],
])('%s previews as %s', (name, kind) => {
  expect(previewKind(name)).toBe(kind);
});

const bytes = (...values: number[]) => Uint8Array.from(values);

/**
 * 9000 times the letter "a" with one zero byte. Only the first 8192 bytes are searched for a zero,
 * so index 8191 is the last that marks the file as binary and 8192 is the first that doesn't.
 */
const withZeroAt = (at: number) => {
  const text = new Uint8Array(9000).fill(97);
  text[at] = 0;
  return text;
};

// Each row gives a title, the bytes, the cap in bytes and the expected result. With a cap of 3,
// "a" and the first two of the three bytes of "€" are left, and the split character is dropped;
// without a cap, a broken last byte stays visible as U+FFFD.
test.each<[string, Uint8Array, number | undefined, unknown]>([
  ['nothing', bytes(), undefined, { text: '', truncated: false }],
  ['an empty UTF-16 text', bytes(0xff, 0xfe), undefined, { text: '', truncated: false }],
  [
    'big-endian with half a unit',
    bytes(0xfe, 0xff, 0, 97, 0),
    undefined,
    { text: 'a', truncated: false },
  ],
  [
    'little-endian',
    bytes(0xff, 0xfe, 0x3d, 0xd8, 0, 0xde),
    undefined,
    { text: '\u{1f600}', truncated: false },
  ],
  [
    'line ends',
    new TextEncoder().encode('\ufeffa\r\nb\rc'),
    undefined,
    { text: 'a\nb\nc', truncated: false },
  ],
  [
    'a character cut by the cap',
    new TextEncoder().encode('a\u20ac'),
    3,
    { text: 'a', truncated: true },
  ],
  [
    'a broken last byte',
    bytes(0xe2, 0x82, 0xac, 0xe2),
    undefined,
    { text: '\u20ac\ufffd', truncated: false },
  ],
  [
    'Windows-1252',
    Buffer.from('Jos\xe9;12 \x80;\x93caf\xe9\x94', 'latin1'),
    undefined,
    { text: 'José;12 €;“café”', truncated: false },
  ],
  [
    'UTF-8 that was damaged before',
    new TextEncoder().encode('Jos\ufffd caf\ufffd'),
    undefined,
    { text: 'Jos\ufffd caf\ufffd', truncated: false },
  ],
  [
    'broken UTF-8 with a byte-order mark',
    bytes(0xef, 0xbb, 0xbf, 97, 0xe9),
    undefined,
    { text: 'a\ufffd', truncated: false },
  ],
  ['an early zero', withZeroAt(8191), undefined, undefined],
])('%s is decoded', (_, input, cap, expected) => {
  expect(previewText(input, cap)).toEqual(expected);
});

test('a zero byte late in a file does not make it binary', () => {
  expect(previewText(withZeroAt(8192))?.text).toHaveLength(9000);
});

test('error lines refer to the original text', () => {
  expect(formatPreview('json', '\n\n[1,\n2,\nx]', 'compact')).toEqual({ ok: false, line: 5 });
  // Raw mode returns the text unchecked, even where it is no JSON.
  expect(formatPreview('json', ' x', 'raw')).toEqual({ ok: true, text: ' x' });
});
