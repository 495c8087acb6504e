/*
 * Checks that a location can be read from a photo, removed and inserted while the picture itself
 * stays the same. Stored photos and small hand-built byte strings go through scrubGps, readGps and
 * withGps, and the results are compared as bytes or searched for traces of the place. withGps is
 * also a tool here: it wraps a block, intact or damaged on purpose, in a tiny JPEG for the other
 * functions to read. Several tests rely on the layout that gpsFromCoordinates gives a block: four
 * entries from byte 28 on, longer values from byte 80.
 */
import { readFileSync } from 'node:fs';
import { crc32 as zlibCrc32 } from 'node:zlib';
import { expect, test } from 'vitest';
import { concatBytes, toHex, u32be } from '#/crypto/bytes';
import {
  APP1,
  findText,
  isHeic,
  jpegSegments,
  kindOf,
  latin1,
  payloadOf,
  pngChunks,
  viewOf,
  webpChunks,
} from './containers';
import { gpsEntries } from './gpsDirectory';
import { gpsFromCoordinates, readGps } from './locationBlock';
import { scrubGps } from './scrubGps';
import { withGps } from './withGps';

/** Photos of 8 by 6 pixels with orientation 6 and a place in Exif and XMP, written by other tools. */
const LOCATED = ['jpg', 'png', 'webp'].flatMap((ending) => [
  `located-II.${ending}`,
  `located-MM.${ending}`,
]);
const PLACE = { latitude: -33.8688, longitude: 151.2093 };
const EMPTY_JPEG = Uint8Array.of(0xff, 0xd8, 0xff, 0xd9);

const photo = (name: string) =>
  new Uint8Array(readFileSync(new URL(`./vectors/${name}`, import.meta.url)));
const contains = (bytes: Uint8Array, text: string) => findText(bytes, text) >= 0;
/**
 * The JPEG branch of withGps uses only the bytes, so the width and height are arbitrary.
 */
const jpegWith = (block: Uint8Array) =>
  withGps({ bytes: EMPTY_JPEG, mime: 'image/jpeg', width: 1, height: 1 }, block);

/** Everything but the metadata. */
function pictureOf(bytes: Uint8Array): string[] {
  if (kindOf(bytes) === 'jpeg') {
    const metadata = jpegSegments(bytes).filter(({ marker }) => marker === APP1);
    // Needs at least one APP1 segment. Segments of other kinds that stand before the last APP1 are
    // not compared.
    return [toHex(bytes.subarray(metadata.at(-1)!.end))];
  }
  return (kindOf(bytes) === 'png' ? pngChunks(bytes) : webpChunks(bytes))
    .filter(({ type }) => !/exif|xmp|.txt|text/i.test(type))
    .map((chunk) => toHex(payloadOf(bytes, chunk)));
}

test.each([...LOCATED, 'converted.png'])('%s loses its place and keeps its picture', (name) => {
  const original = photo(name);
  const { bytes, changed } = scrubGps(original)!;
  expect(changed).toBe(true);
  // scrubGps works on a copy, so its input must still equal a fresh read of the file.
  expect(original).toEqual(photo(name));
  expect(readGps(original)).toBeDefined();
  expect(readGps(bytes)).toBeUndefined();
  // readGps looks at Exif alone, so the raw bytes are searched too for what XMP or text chunks may
  // hold.
  for (const trace of ['Harbour', '33,52', '33/1'])
    expect(contains(bytes, trace), trace).toBe(false);
  expect(pictureOf(bytes)).toEqual(pictureOf(original));
  // The orientation entry up to its value: tag 0x0112, type 3, count 1, value 6, in either byte
  // order. Scrubbing must empty the GPS directory only.
  const orientation = name.includes('MM')
    ? '\x01\x12\0\x03\0\0\0\x01\0\x06'
    : '\x12\x01\x03\0\x01\0\0\0\x06\0';
  expect(contains(bytes, orientation)).toBe(true);
  for (const { start, end } of kindOf(bytes) === 'png' ? pngChunks(bytes) : []) {
    // A PNG checksum covers the chunk's type and payload but not its length. Comparing with zlib
    // keeps the test independent of the project's own crc32.
    expect(viewOf(bytes).getUint32(end - 4)).toBe(zlibCrc32(bytes.subarray(start + 4, end - 4)));
  }
});

test('a clean photo and a GIF come back as they are, and HEIC is left to the encoder', () => {
  const clean = scrubGps(photo('located-II.jpg'))!.bytes;
  // toBe compares identity: with nothing to remove, the input array itself comes back, even for a
  // GIF that contains the text GPS.
  for (const bytes of [clean, latin1('GIF89a GPS')]) expect(scrubGps(bytes)!.bytes).toBe(bytes);
  const fileType = (brands: string) =>
    concatBytes(u32be(8 + brands.length), latin1(`ftyp${brands}`));
  expect(scrubGps(fileType('heic0000'))).toBeUndefined();
  // A major brand, four bytes of version, then compatible brands. In the third list "heic" fills
  // the version field, so it must not count as a brand.
  const brands = ['heic0000', 'mif10000miafheix', 'avifheic', 'avif0000mif1'];
  expect(brands.map((list) => isHeic(fileType(list)))).toEqual([true, true, false, false]);
});

test('the video of a motion photo is cut off, but a lookalike in the headers is not', () => {
  // The box size of 24 satisfies videoStart, which wants a multiple of 4 from 8 to 1024 before
  // "ftyp" and a printable brand after it.
  const video = concatBytes(u32be(24), latin1('ftypmp42 and its place'));
  expect(scrubGps(concatBytes(EMPTY_JPEG, video))).toEqual({ bytes: EMPTY_JPEG, changed: true });
  // Here the same bytes are the payload of a comment segment, which lies before the point where
  // the search for a video starts.
  const comment = concatBytes(Uint8Array.of(0xff, 0xd8, 0xff, 0xfe, 0, 2 + video.length), video);
  expect(scrubGps(concatBytes(comment, Uint8Array.of(0xff, 0xd9)))!.changed).toBe(false);
});

test('what is appended is found behind several scans, and behind a damaged picture', () => {
  const video = concatBytes(u32be(24), latin1('ftypmp42 and its place'));
  const located = photo('located-MM.jpg');
  const clean = scrubGps(located)!.bytes;
  // A stuffed 0xff 0x00 and the restart marker 0xff 0xd0 both belong to the scan's data and must
  // not end it.
  const scan = '\xff\xda\0\x03\x01 data\xff\0\xff\xd0data';
  // The table between the scans has 0xff 0xd9 as its payload, which looks like the end of the
  // picture unless the segment's length is respected.
  const scans = `\xff\xd8${scan}\xff\xc4\0\x04\xff\xd9${scan}`;
  for (const picture of [latin1(`${scans}\xff\xd9`), latin1(scans), latin1(`${scans}\xff\x01`)]) {
    expect(scrubGps(concatBytes(picture, located, video))).toEqual({
      bytes: concatBytes(picture, clean),
      changed: true,
    });
  }
});

test('pictures appended to a JPEG lose their place too', () => {
  // Two located pictures are appended, so the loop must go on scrubbing after the first change.
  const located = photo('located-MM.jpg');
  const clean = scrubGps(located)!.bytes;
  expect(scrubGps(concatBytes(clean, located, located))).toEqual({
    bytes: concatBytes(clean, clean, clean),
    changed: true,
  });
});

test('a block that cannot be read is wiped, also when its values overlap', () => {
  const unmarked = gpsFromCoordinates(PLACE)!.fill(0x58, 0, 2);
  const overlapping = gpsFromCoordinates(PLACE)!;
  // The entries of latitude and longitude. Each now claims 16 fractions, or 128 bytes, from offset
  // 0: that fits the block of 128 bytes, but the sum of all values, 260, exceeds it.
  for (const entry of [40, 64]) {
    viewOf(overlapping).setUint32(entry + 4, 16, true);
    viewOf(overlapping).setUint32(entry + 8, 0, true);
  }
  for (const block of [unmarked, overlapping]) {
    expect(readGps(jpegWith(block))).toBeUndefined();
    expect(scrubGps(jpegWith(block))!.bytes).toEqual(jpegWith(new Uint8Array(block.length)));
  }
});

test.each([
  [PLACE, 'S', [33, 1, 52, 1, 7680, 1000], 'E', [151, 1, 12, 1, 33480, 1000]],
  [{ latitude: 90, longitude: -180 }, 'N', [90, 1, 0, 1, 0, 1000], 'W', [180, 1, 0, 1, 0, 1000]],
])('coordinates %j become degrees, minutes and seconds', (place, ...expected) => {
  const block = gpsFromCoordinates(place)!;
  // slice copies the bytes to a buffer of their own. Uint32Array uses the machine's byte order,
  // which has to be little-endian to match the block.
  const angle = (at: number) => [...new Uint32Array(block.slice(at, at + 24).buffer)];
  const letter = (at: number) => String.fromCharCode(block[at]!);
  expect(block).toHaveLength(128);
  // The letters fit into their entries at 28 and 52, hence 36 and 60; the angles follow the
  // directory at 80 and 104. For 33.8688 the total is 121,927,680 thousandths of a second: 33
  // degrees, 52 minutes and 7680 thousandths.
  expect([letter(36), angle(80), letter(60), angle(104)]).toEqual(expected);
});

test('impossible coordinates and a camera without a fix give no place', () => {
  // Zero is refused only because the longitude is zero too; NaN fails every comparison and so
  // counts as invalid.
  for (const latitude of [0, 90.0001, Number.NaN]) {
    expect(gpsFromCoordinates({ latitude, longitude: 0 })).toBeUndefined();
  }
  // Clears both angles but leaves the entries and hemisphere letters, so the directory is still
  // readable.
  expect(readGps(jpegWith(gpsFromCoordinates(PLACE)!.fill(0, 80)))).toBeUndefined();
});

test.each(LOCATED)('the place of %s travels into every format', (name) => {
  const block = readGps(photo(name))!;
  expect(gpsEntries(block)).toMatchObject({ le: name.includes('II'), entries: { length: 6 } });
  expect(contains(block, 'Harbour')).toBe(true);
  const targets = {
    'image/jpeg': EMPTY_JPEG,
    'image/png': photo('located-II.png').subarray(0, 33),
    // Lossless with alpha, and without its last pad byte.
    'image/webp': latin1('RIFF\0\0\0\0WEBPVP8L\x05\0\0\0/\0\0\0\x10'),
  };
  for (const [mime, bytes] of Object.entries(targets)) {
    const result = withGps({ bytes, mime, width: 300, height: 2 }, block);
    expect(readGps(result), mime).toEqual(block);
    if (mime !== 'image/webp') continue;
    expect(viewOf(result).getUint32(4, true)).toBe(result.length - 8);
    // The VP8X payload: flags 0x18 for Exif and alpha, three reserved bytes, then width and height
    // less one, 299 as 2b 01 00 and 1 as 01 00 00.
    expect(toHex(result.subarray(20, 30))).toBe('180000002b0100010000');
  }
});

test.each(LOCATED)('cut and damaged copies of %s never throw', (name) => {
  const original = photo(name);
  const block = gpsFromCoordinates(PLACE)!;
  for (let at = 0; at < Math.min(original.length, 800); at++) {
    // Each position gives a copy cut off there and two with that byte overwritten. The calls
    // without an expectation fail the test by throwing.
    for (const bytes of [original.slice(0, at), original.with(at, 0xff), original.with(at, 0)]) {
      expect(scrubGps(bytes)?.bytes.length ?? 0).toBeLessThanOrEqual(bytes.length);
      readGps(bytes);
      withGps({ bytes, mime: `image/${kindOf(bytes)}`, width: 8, height: 6 }, block);
    }
  }
});
