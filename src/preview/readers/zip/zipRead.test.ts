/*
 * Checks listing and capped reading on archives built in memory. Each archive goes through
 * `zipList` first, and the entry found there is what `zipRead` gets. Changed bytes or entry fields
 * then stand for damage, which must give null.
 */
import { deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { packZip, repeated } from '#test/officeFiles';
import { zipList } from './zipList';
import { inflate, zipRead } from './zipRead';

const TEXT = repeated(30_000, (index) => `line ${index % 700}\n`);

test('lists entries up to the limit, also behind the longest comment', () => {
  const zip = packZip({ 'döc/': '', 'döc/a.txt': TEXT });
  // With 65,535 bytes behind it, the end record stands at the first position searched. One byte
  // more, as below, puts it out of reach.
  expect(zipList(Buffer.concat([zip, Buffer.alloc(65_535)]))).toMatchObject({
    cut: false,
    entries: [
      { name: 'döc/', folder: true },
      { size: TEXT.length, folder: false, locked: false },
    ],
  });
  expect(zipList(zip, 1)).toMatchObject({ entries: { length: 1 }, cut: true });
  expect(zipList(packZip({}))).toEqual({ entries: [], cut: false });
  expect(zipList(Buffer.concat([zip, Buffer.alloc(65_536)]))).toBeNull();
  // This overwrites the entry count in the end record: 3 are announced, but only 2 headers exist.
  zip.writeUInt16LE(3, zip.length - 12);
  expect(zipList(zip)).toBeNull();
});

test.each([true, false])('reads up to the cap (stored: %s)', (isStored) => {
  const zip = packZip({ a: TEXT }, { isStored });
  const entry = zipList(zip)!.entries[0]!;
  // The caps on either side of the full length pin down when `cut` changes.
  for (const cap of [0, 60, TEXT.length - 1, TEXT.length, TEXT.length + 1]) {
    const { bytes, cut } = zipRead(zip, entry, cap)!;
    expect([Buffer.from(bytes).toString(), cut]).toEqual([TEXT.slice(0, cap), cap < TEXT.length]);
  }
  for (const fault of [{ locked: true }, { method: 12 }, { offset: 1 }, { packed: zip.length }]) {
    expect(zipRead(zip, { ...entry, ...fault }, 100)).toBeNull();
  }
});

test('damaged data gives nothing, not a shorter result', () => {
  expect(inflate(deflateRawSync(TEXT).subarray(0, -1), 1e6)).toBeNull();
  // These bits announce a final block of the reserved type, which is invalid.
  expect(inflate(Uint8Array.of(0b111), 1e6)).toBeNull();
  expect(inflate(new Uint8Array(), 1e6)).toBeNull();
});
