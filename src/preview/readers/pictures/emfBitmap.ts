/**
 * Office programs wrap pasted images in enhanced metafiles (EMF). A metafile that holds one bitmap
 * and draws nothing else is turned into a BMP file; any other can't be shown.
 */
import { concatBytes } from '#/crypto/bytes';
import { hasSignature, u32le } from '#/preview/readers/byteFields';

const HEADER_RECORD = 1;
const END_RECORD = 14;
const MAX_RECORDS = 10_000;
const BMP_FILE_HEADER = 14;

/** By record type: where the offsets and sizes of the bitmap's header and bits stand. */
const BITMAP_FIELDS = new Map([
  [76, 84],
  [77, 84],
  [81, 48],
]);

/** Lines, curves, shapes and text. */
const isDrawing = (type: number) =>
  (type >= 2 && type <= 8) ||
  (type >= 42 && type <= 47) ||
  (type >= 54 && type <= 56) ||
  (type >= 83 && type <= 92);

export function emfBitmap(bytes: Uint8Array): Uint8Array | null {
  if (u32le(bytes, 0) !== HEADER_RECORD || !hasSignature(bytes, 40, ' EMF')) return null;
  let bitmap: Uint8Array | null = null;
  for (let at = 0, count = 0; at + 8 <= bytes.length && count < MAX_RECORDS; count++) {
    const type = u32le(bytes, at);
    const size = u32le(bytes, at + 4);
    if (size < 8 || at + size > bytes.length || isDrawing(type)) return null;
    if (type === END_RECORD) break;
    const fields = BITMAP_FIELDS.get(type);
    const record = bytes.subarray(at, at + size);
    if (fields && u32le(record, fields + 4) > 0 && u32le(record, fields + 12) > 0) {
      const header = rangeOf(record, fields);
      const bits = rangeOf(record, fields + 8);
      if (bitmap || !header || !bits) return null;
      bitmap = bmpFile(header, bits);
    }
    at += size;
  }
  return bitmap;
}

/** The bytes that an offset and a size at `field` point to, if they lie inside the record. */
function rangeOf(record: Uint8Array, field: number): Uint8Array | null {
  const start = u32le(record, field);
  const end = start + u32le(record, field + 4);
  return end <= record.length ? record.subarray(start, end) : null;
}

function bmpFile(header: Uint8Array, bits: Uint8Array): Uint8Array {
  const fileHeader = new Uint8Array(BMP_FILE_HEADER);
  const view = new DataView(fileHeader.buffer);
  fileHeader.set([0x42, 0x4d]);
  view.setUint32(2, BMP_FILE_HEADER + header.length + bits.length, true);
  view.setUint32(10, BMP_FILE_HEADER + header.length, true);
  return concatBytes(fileHeader, header, bits);
}
