/** Inserts a location block into a freshly encoded photo. A photo that can't take it stays as it is. */
import { concatBytes, u32be } from '#/crypto/bytes';
import { APP1, EXIF_HEADER, hasText, kindOf, latin1, webpChunks } from './containers';
import { crc32 } from './crc32';

export interface EncodedPhoto {
  bytes: Uint8Array;
  mime: string;
  width: number;
  height: number;
}

/**
 * The length field of a JPEG segment has two bytes and counts itself.
 */
const MAX_SEGMENT_LENGTH = 0xffff;
/** After the signature and the IHDR chunk. */
const PNG_HEADER_END = 33;
const [WEBP_EXIF_FLAG, WEBP_ALPHA_FLAG] = [0x08, 0x10];

/**
 * For example, 299 in three bytes becomes 2b 01 00.
 */
const littleEndian = (value: number, length: number) => u32be(value).reverse().subarray(0, length);

function intoJpeg(bytes: Uint8Array, block: Uint8Array): Uint8Array {
  const length = 2 + EXIF_HEADER.length + block.length;
  if (length > MAX_SEGMENT_LENGTH) return bytes;
  const marker = Uint8Array.of(0xff, APP1, length >> 8, length & 0xff);
  // The segment goes directly behind the two-byte start marker, so readGps meets it before any
  // other Exif segment.
  return concatBytes(bytes.subarray(0, 2), marker, latin1(EXIF_HEADER), block, bytes.subarray(2));
}

function intoPng(bytes: Uint8Array, block: Uint8Array): Uint8Array {
  // The header chunk must come first and declare 13 bytes, or offset 33 would not be a chunk
  // boundary.
  const hasHeader = kindOf(bytes) === 'png' && hasText(bytes, '\0\0\0\x0dIHDR', 8);
  if (!hasHeader || bytes.length < PNG_HEADER_END) return bytes;
  const body = concatBytes(latin1('eXIf'), block);
  const chunk = concatBytes(u32be(block.length), body, u32be(crc32(body)));
  return concatBytes(bytes.subarray(0, PNG_HEADER_END), chunk, bytes.subarray(PNG_HEADER_END));
}

function riffChunk(type: string, payload: Uint8Array): Uint8Array {
  // RIFF chunks start at even offsets. The pad byte is not counted: a payload of 5 bytes is stored
  // with length 5 but takes up 6.
  const pad = new Uint8Array(payload.length & 1);
  return concatBytes(latin1(type), littleEndian(payload.length, 4), payload, pad);
}

function intoWebp({ bytes, width, height }: EncodedPhoto, block: Uint8Array): Uint8Array {
  const chunks = webpChunks(bytes);
  const [first, last] = [chunks[0], chunks.at(-1)];
  if (!first || !last) return bytes;
  // Sized by the chunks, so that a missing last pad byte is restored.
  let body: Uint8Array = new Uint8Array(last.end - first.start);
  body.set(bytes.subarray(first.start, last.end));
  if (first.type === 'VP8X') {
    // The body starts with the chunk's type and length, so byte 8 holds the flags. It is a copy,
    // so the caller's photo stays intact.
    body[8] = (body[8] ?? 0) | WEBP_EXIF_FLAG;
  } else {
    // In VP8L a signature byte is followed by 14 bits each for width and height, less one, and
    // then the alpha bit: bit 28, which is 0x10 in the payload's fifth byte.
    const hasAlpha = chunks.some(({ type, data }) => type === 'VP8L' && bytes[data + 4]! & 0x10);
    const flags = Uint8Array.of(WEBP_EXIF_FLAG | (hasAlpha ? WEBP_ALPHA_FLAG : 0), 0, 0, 0);
    const header = concatBytes(flags, littleEndian(width - 1, 3), littleEndian(height - 1, 3));
    // The extended header must be the first chunk.
    body = concatBytes(riffChunk('VP8X', header), body);
  }
  return riffChunk('RIFF', concatBytes(latin1('WEBP'), body, riffChunk('EXIF', block)));
}

/**
 * Each type other than JPEG and PNG takes the WebP path, which returns the bytes as they are when
 * it finds no chunks.
 */
export function withGps(photo: EncodedPhoto, block: Uint8Array): Uint8Array {
  if (photo.mime === 'image/jpeg') return intoJpeg(photo.bytes, block);
  return photo.mime === 'image/png' ? intoPng(photo.bytes, block) : intoWebp(photo, block);
}
