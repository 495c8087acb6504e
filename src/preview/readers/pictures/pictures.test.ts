/*
 * Checks how pictures are measured, unwrapped from metafiles and limited. The inputs are built
 * byte by byte, mostly as bare headers, since measuring decodes no pixels. The last test packs its
 * parts into a zip and goes through `open` and `pictures`, so it covers the limits together with
 * the reading of the package.
 */
import { expect, test } from 'vitest';
import { open } from '#/preview/readers/office/officePackage';
import { gif, packZip } from '#test/officeFiles';
import { emfBitmap } from './emfBitmap';
import { pictureInfo } from './pictureInfo';
import { MAX_PICTURES, pictures } from './pictures';

const bytes = (text: string) => Buffer.from(text, 'latin1');
const zeros = (count: number) => '\0'.repeat(count);
const words = (...values: number[]) => Buffer.from(Int32Array.from(values).buffer);

// Every header encodes 3 by 2. The JPEG hides 0xff 0xc0 inside a table segment, which must be
// skipped by its length, and puts a fill byte before the real frame marker.
test.each([
  ['png', `\x89PNG\r\n\x1a\n${zeros(4)}IHDR\0\0\0\x03\0\0\0\x02`],
  ['webp', `RIFF${zeros(4)}WEBPVP8 ${zeros(10)}\x03\xc0\x02\xc0`],
  ['webp', `RIFF${zeros(4)}WEBPVP8L${zeros(5)}\x02\x40\0\0`],
  ['webp', `RIFF${zeros(4)}WEBPVP8X${zeros(8)}\x02\0\0\x01\0\0\xff`],
  ['jpeg', `\xff\xd8\xff\xc4\0\x04\xff\xc0\xff\xff\xc2\0\x11\x08\0\x02\0\x03${zeros(4)}`],
])('measures a %s', (format, header) => {
  expect(pictureInfo(bytes(header))).toEqual({ mime: `image/${format}`, width: 3, height: 2 });
});

test('takes the only bitmap out of a metafile that draws nothing else', () => {
  const header = Buffer.concat([words(1, 44), Buffer.alloc(32), bytes(' EMF')]);
  // The record's 108 bytes are 8 + 40 + 16 + 12 + 32. Its fields at 48 point to a 40-byte header
  // at 64 and 4 bytes of bits at 104; the height of -2 means top-down.
  const bitmap = Buffer.concat([
    words(81, 108),
    Buffer.alloc(40),
    words(64, 40, 104, 4),
    words(40, 3, -2),
    Buffer.alloc(32),
  ]);
  const file = emfBitmap(Buffer.concat([header, bitmap]))!;
  expect(file).toHaveLength(14 + 40 + 4);
  expect(pictureInfo(file)).toEqual({ mime: 'image/bmp', width: 3, height: 2 });
  // In turn: a drawing record, a record whose size of 0 would never move the scan on, and a second
  // bitmap.
  for (const record of [words(43, 8), words(9, 0), bitmap]) {
    expect(emfBitmap(Buffer.concat([header, bitmap, record]))).toBeNull();
  }
});

test('refuses pictures over the limits of pixels, bytes and lookups', () => {
  const padded = (mib: number) => Buffer.concat([gif(), Buffer.alloc(Math.round(mib * 2 ** 20))]);
  const large = padded(1.9);
  const parts = {
    ok: gif(4000, 6000),
    wide: gif(5000, 5000),
    flat: gif(1, 0),
    svg: '<svg/>',
    huge: padded(3),
    a: large,
    b: large,
    c: large,
    d: large,
  };
  const office = open(packZip(parts))!;
  // 4000 by 6000 is exactly the pixel limit. Three pictures of 1.9 MiB make 5.7 of the 6 MiB
  // allowed, so `d` no longer fits.
  expect(Object.keys(parts).filter(pictures(office))).toEqual(['ok', 'a', 'b', 'c']);
  expect(Array(40).fill('ok').filter(pictures(office))).toHaveLength(MAX_PICTURES);
});
