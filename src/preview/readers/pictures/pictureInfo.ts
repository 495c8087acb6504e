/** Recognises a picture by its first bytes and reads its size from the header, without decoding. */
import { hasSignature, u16be, u16le, u32be, u32le } from '#/preview/readers/byteFields';

export interface PictureInfo {
  mime: 'image/bmp' | 'image/png' | 'image/gif' | 'image/webp' | 'image/jpeg';
  width: number;
  height: number;
}

/**
 * Tries each signature in turn and leaves the formats that need more than fixed offsets to
 * `webpInfo` and `jpegInfo`. Null means that no format matched or that no size was found.
 */
export function pictureInfo(bytes: Uint8Array): PictureInfo | null {
  const has = (at: number, signature: string) => hasSignature(bytes, at, signature);
  // Offset 14 holds the length of the bitmap's own header; from 40 bytes on, width and height are
  // 32-bit fields at 18 and 22.
  if (has(0, 'BM') && u32le(bytes, 14) >= 40) {
    // A bitmap that is stored top-down has a negative height.
    return { mime: 'image/bmp', width: u32le(bytes, 18), height: Math.abs(u32le(bytes, 22) | 0) };
  }
  if (has(0, '\x89PNG\r\n\x1a\n') && has(12, 'IHDR')) {
    return { mime: 'image/png', width: u32be(bytes, 16), height: u32be(bytes, 20) };
  }
  if (has(0, 'GIF87a') || has(0, 'GIF89a')) {
    return { mime: 'image/gif', width: u16le(bytes, 6), height: u16le(bytes, 8) };
  }
  if (has(0, 'RIFF') && has(8, 'WEBP')) return webpInfo(bytes);
  return has(0, '\xff\xd8') ? jpegInfo(bytes) : null;
}

function webpInfo(bytes: Uint8Array): PictureInfo | null {
  const sized = (width: number, height: number): PictureInfo => ({
    mime: 'image/webp',
    width,
    height,
  });
  if (hasSignature(bytes, 12, 'VP8 ')) {
    // The size takes the low 14 bits of each field and the top two hold a scale, so 0xc003 gives
    // 3.
    return sized(u16le(bytes, 26) & 0x3fff, u16le(bytes, 28) & 0x3fff);
  }
  if (hasSignature(bytes, 12, 'VP8L')) {
    const bits = u32le(bytes, 21);
    // Both sides are stored less one, in 14 bits each: 0x4002 gives 2 + 1 = 3 wide and 1 + 1 = 2
    // high.
    return sized((bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1);
  }
  if (hasSignature(bytes, 12, 'VP8X')) {
    // These are 24-bit fields, also less one; the mask drops the fourth byte that `u32le` reads
    // along.
    return sized((u32le(bytes, 24) & 0xffffff) + 1, (u32le(bytes, 27) & 0xffffff) + 1);
  }
  return null;
}

const isStartOfFrame = (marker: number) =>
  marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;

function jpegInfo(bytes: Uint8Array): PictureInfo | null {
  for (let at = 2; at + 9 < bytes.length && bytes[at] === 0xff; ) {
    const marker = bytes[at + 1]!;
    if (isStartOfFrame(marker)) {
      return { mime: 'image/jpeg', width: u16be(bytes, at + 7), height: u16be(bytes, at + 5) };
    }
    const isFillByte = marker === 0xff;
    const hasLength = marker < 0xd0 || marker > 0xd9;
    // A segment's length counts its own two bytes but not the marker, hence the 2. Markers 0xd0 to
    // 0xd9 stand alone, and a fill byte moves on by one so that the next 0xff can begin the
    // marker.
    at += isFillByte ? 1 : 2 + (hasLength ? u16be(bytes, at + 2) : 0);
  }
  return null;
}
