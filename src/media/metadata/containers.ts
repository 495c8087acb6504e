/**
 * Recognises photo formats and walks their JPEG segments and PNG and WebP chunks.
 * A walk stops at the first length that doesn't fit; nothing here throws on malformed input.
 */

export type PhotoKind = 'jpeg' | 'png' | 'webp' | 'gif';

export interface JpegSegment {
  marker: number;
  /** Offset of the payload. */
  data: number;
  end: number;
}

export interface ImageChunk {
  type: string;
  start: number;
  /** Offset of the payload. */
  data: number;
  size: number;
  /** After a PNG's checksum or a WebP's pad byte, which a file may lack. */
  end: number;
}

export const JPEG_START = '\xff\xd8\xff';
export const APP1 = 0xe1;
export const EXIF_HEADER = 'Exif\0\0';
const START_OF_SCAN = 0xda;
const END_OF_IMAGE = 0xd9;
/** Tables and headers that may stand between the scans of one picture. A length follows each. */
const BETWEEN_SCANS = [0xc4, START_OF_SCAN, 0xdb, 0xdc, 0xdd, 0xfe];
const HEIC_BRANDS = ['heic', 'heix', 'hevc', 'hevx', 'heim', 'heis', 'hevm', 'hevs'];

export const viewOf = (bytes: Uint8Array) =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.length);

/** One byte for each character. */
export const latin1 = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

export function hasText(bytes: Uint8Array, text: string, at = 0): boolean {
  for (let i = 0; i < text.length; i++) if (bytes[at + i] !== text.charCodeAt(i)) return false;
  return true;
}

/** Jumps between occurrences of the first byte, because byte loops are slow on the phone. */
export function findText(bytes: Uint8Array, text: string, from = 0): number {
  const first = text.charCodeAt(0);
  let at = bytes.indexOf(first, from);
  while (at >= 0 && !hasText(bytes, text, at)) at = bytes.indexOf(first, at + 1);
  return at;
}

export const fourCC = (bytes: Uint8Array, at: number) =>
  String.fromCharCode(bytes[at] ?? 0, bytes[at + 1] ?? 0, bytes[at + 2] ?? 0, bytes[at + 3] ?? 0);

export const payloadOf = (bytes: Uint8Array, { data, size }: ImageChunk) =>
  bytes.subarray(data, data + size);

export const withoutExifHeader = (payload: Uint8Array) =>
  hasText(payload, EXIF_HEADER) ? payload.subarray(EXIF_HEADER.length) : payload;

export const looksLikeJpeg = (bytes: Uint8Array) => hasText(bytes, JPEG_START);

export function kindOf(bytes: Uint8Array): PhotoKind | undefined {
  if (looksLikeJpeg(bytes)) return 'jpeg';
  if (hasText(bytes, '\x89PNG\r\n\x1a\n')) return 'png';
  if (hasText(bytes, 'RIFF') && hasText(bytes, 'WEBP', 8)) return 'webp';
  return hasText(bytes, 'GIF8') ? 'gif' : undefined;
}

export function isHeic(bytes: Uint8Array): boolean {
  if (bytes.length < 16 || !hasText(bytes, 'ftyp', 4)) return false;
  const size = viewOf(bytes).getUint32(0);
  if (size < 16 || size > bytes.length) return false;
  for (let at = 8; at + 4 <= size; at += 4) {
    // Bytes 12 to 15 are a version number.
    if (at !== 12 && HEIC_BRANDS.includes(fourCC(bytes, at))) return true;
  }
  return false;
}

/** The segments before the image data. */
export function jpegSegments(bytes: Uint8Array): JpegSegment[] {
  const view = viewOf(bytes);
  const segments: JpegSegment[] = [];
  for (let at = 2; at + 4 <= bytes.length && bytes[at] === 0xff; ) {
    const marker = bytes[at + 1]!;
    if (marker === START_OF_SCAN || marker === END_OF_IMAGE) break;
    if (marker === 0xff) {
      at++;
      continue;
    }
    const end = at + 2 + view.getUint16(at + 2);
    if (end < at + 4 || end > bytes.length) break;
    segments.push({ marker, data: at + 4, end });
    at = end;
  }
  return segments;
}

/**
 * Where the image data that begins at `from` ends, or `from` itself when the data is damaged.
 * Inside a scan, 0xFF is followed by 0 or by a restart marker, so jumps from one to the next suffice.
 */
export function imageDataEnd(bytes: Uint8Array, from: number): number {
  const byteAt = (at: number) => bytes[at] ?? 0;
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at)) {
    const marker = byteAt(at + 1);
    const isRestart = marker >= 0xd0 && marker <= 0xd7;
    if (marker === END_OF_IMAGE) return at + 2;
    if (marker === 0xff) at++;
    else if (marker === 0 || isRestart) at += 2;
    else if (BETWEEN_SCANS.includes(marker)) at += 2 + 256 * byteAt(at + 2) + byteAt(at + 3);
    else return from;
  }
  return from;
}

export function pngChunks(bytes: Uint8Array): ImageChunk[] {
  const view = viewOf(bytes);
  const chunks: ImageChunk[] = [];
  for (let start = 8; start + 12 <= bytes.length; ) {
    const size = view.getUint32(start);
    const end = start + 12 + size;
    if (end > bytes.length) break;
    chunks.push({ type: fourCC(bytes, start + 4), start, data: start + 8, size, end });
    start = end;
  }
  return chunks;
}

export function webpChunks(bytes: Uint8Array): ImageChunk[] {
  const view = viewOf(bytes);
  const chunks: ImageChunk[] = [];
  for (let start = 12; start + 8 <= bytes.length; ) {
    const size = view.getUint32(start + 4, true);
    const data = start + 8;
    if (data + size > bytes.length) break;
    const end = data + size + (size & 1);
    chunks.push({ type: fourCC(bytes, start), start, data, size, end });
    start = end;
  }
  return chunks;
}

export function animated(bytes: Uint8Array, kind: PhotoKind | undefined): boolean {
  if (kind === 'png') return pngChunks(bytes).some(({ type }) => type === 'acTL');
  return kind === 'webp' && webpChunks(bytes).some(({ type }) => type === 'ANIM');
}
