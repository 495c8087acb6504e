/**
 * Removes the location from a photo's metadata without re-encoding the picture.
 * Metadata that can't be read is wiped, because it might hold a location.
 */
import {
  APP1,
  EXIF_HEADER,
  findText,
  fourCC,
  hasText,
  imageDataEnd,
  JPEG_START,
  jpegSegments,
  kindOf,
  payloadOf,
  pngChunks,
  viewOf,
  webpChunks,
  withoutExifHeader,
} from './containers';
import { crc32 } from './crc32';
import { ENTRY_BYTES, gpsEntries } from './gpsDirectory';

export interface ScrubResult {
  /** A cleaned copy, or the input itself when nothing changed. */
  bytes: Uint8Array;
  changed: boolean;
}

const XMP_IDENTIFIERS = ['http://ns.adobe.com/xap/1.0/\0', 'http://ns.adobe.com/xmp/extension/\0'];
const PNG_TEXT_TYPES = ['tEXt', 'zTXt', 'iTXt'];
const SPACE = 0x20;

const mentionsGps = (bytes: Uint8Array) => findText(bytes, 'GPS') >= 0;

/** Empties the GPS directory in place. True when it changed the block. */
export function scrubTiff(block: Uint8Array): boolean {
  const gps = gpsEntries(block);
  if (!gps) {
    block.fill(0);
    return true;
  }
  if (gps.entries.length === 0) return false;
  for (const { data, size } of gps.entries) block.fill(0, data, data + size);
  block.fill(0, gps.ifd, gps.ifd + 2 + ENTRY_BYTES * gps.entries.length);
  return true;
}

/** Blanks the whole packet in place when it mentions a location. */
export function scrubXmp(payload: Uint8Array): boolean {
  if (!mentionsGps(payload)) return false;
  payload.fill(SPACE);
  return true;
}

/** Where the video appended to a motion photo begins, or -1. It carries a location of its own. */
export function videoStart(bytes: Uint8Array, from = 0): number {
  const view = viewOf(bytes);
  for (let at = findText(bytes, 'ftyp', from + 4); at >= 0; at = findText(bytes, 'ftyp', at + 1)) {
    const size = view.getUint32(at - 4);
    const isBoxSize = size >= 8 && size <= 1024 && size % 4 === 0;
    if (isBoxSize && /^[ -~]{4}$/.test(fourCC(bytes, at + 4))) return at - 4;
  }
  return -1;
}

function scrubApp1(payload: Uint8Array): boolean {
  if (hasText(payload, EXIF_HEADER)) return scrubTiff(withoutExifHeader(payload));
  const identifier = XMP_IDENTIFIERS.find((text) => hasText(payload, text));
  return identifier !== undefined && scrubXmp(payload.subarray(identifier.length));
}

/** Scrubs the header segments of the JPEG that `bytes` begins with, and gives their end. */
function scrubSegments(bytes: Uint8Array): { changed: boolean; end: number } {
  const segments = jpegSegments(bytes);
  let changed = false;
  for (const { marker, data, end } of segments) {
    if (marker === APP1 && scrubApp1(bytes.subarray(data, end))) changed = true;
  }
  return { changed, end: segments.at(-1)?.end ?? JPEG_START.length };
}

function scrubJpeg(whole: Uint8Array): ScrubResult {
  const first = scrubSegments(whole);
  // Whatever else the file holds stands behind the picture. A cut inside it would damage it.
  const pictureEnd = imageDataEnd(whole, first.end);
  const video = videoStart(whole, pictureEnd);
  const bytes = video < 0 ? whole : whole.slice(0, video);
  let changed = first.changed || video >= 0;
  // Cameras append further pictures (a second lens, a large preview), each with its own metadata.
  for (let at = findText(bytes, JPEG_START, pictureEnd); at >= 0; ) {
    const appended = scrubSegments(bytes.subarray(at));
    changed ||= appended.changed;
    at = findText(bytes, JPEG_START, at + appended.end);
  }
  return { bytes, changed };
}

function scrubPngText(type: string, payload: Uint8Array): boolean {
  const keywordEnd = payload.indexOf(0);
  const keyword = payload.subarray(0, Math.max(0, keywordEnd));
  const isCompressed = type === 'zTXt' || (type === 'iTXt' && payload[keywordEnd + 1] === 1);
  const mayHoldLocation =
    hasText(keyword, 'Raw profile type') ||
    mentionsGps(keyword) ||
    (hasText(payload, 'XML:com.adobe.xmp\0') && (isCompressed || mentionsGps(payload)));
  if (mayHoldLocation) payload.fill(0, keywordEnd + 1);
  return mayHoldLocation;
}

function scrubPng(bytes: Uint8Array): ScrubResult {
  let changed = false;
  for (const chunk of pngChunks(bytes)) {
    const { type, start, end } = chunk;
    const payload = payloadOf(bytes, chunk);
    const isScrubbed = PNG_TEXT_TYPES.includes(type)
      ? scrubPngText(type, payload)
      : type === 'eXIf' && scrubTiff(payload);
    if (!isScrubbed) continue;
    viewOf(bytes).setUint32(end - 4, crc32(bytes.subarray(start + 4, end - 4)));
    changed = true;
  }
  return { bytes, changed };
}

function scrubWebp(bytes: Uint8Array): ScrubResult {
  let changed = false;
  for (const chunk of webpChunks(bytes)) {
    const payload = payloadOf(bytes, chunk);
    if (chunk.type === 'EXIF' && scrubTiff(withoutExifHeader(payload))) changed = true;
    if (chunk.type === 'XMP ' && scrubXmp(payload)) changed = true;
  }
  return { bytes, changed };
}

const SCRUBBERS = { jpeg: scrubJpeg, png: scrubPng, webp: scrubWebp };

/** Never changes its input. Undefined for a format it doesn't know. */
export function scrubGps(bytes: Uint8Array): ScrubResult | undefined {
  const kind = kindOf(bytes);
  if (!kind) return undefined;
  const result = kind === 'gif' ? undefined : SCRUBBERS[kind](new Uint8Array(bytes));
  return result?.changed ? result : { bytes, changed: false };
}
