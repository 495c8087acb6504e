/**
 * Builds a minimal Exif block that holds nothing but a location, so that a re-encoded photo can
 * keep its place when the user wants that.
 */
import type { Coordinates } from '#/platform/pickers.types';
import {
  APP1,
  EXIF_HEADER,
  hasText,
  jpegSegments,
  kindOf,
  latin1,
  payloadOf,
  pngChunks,
  viewOf,
  webpChunks,
  withoutExifHeader,
} from './containers';
import { ENTRY_BYTES, GPS_POINTER_TAG, gpsEntries } from './gpsDirectory';

interface Field {
  tag: number;
  type: number;
  count: number;
  value: Uint8Array;
}

const [ASCII, LONG, RATIONAL] = [2, 4, 5];
const [LATITUDE_TAG, LONGITUDE_TAG] = [2, 4];
/** After the header and a first directory with one entry. */
const GPS_OFFSET = 26;

/** Values of up to four bytes sit in their entry; longer ones follow at even offsets. */
const outsideBytes = ({ value: { length } }: Field) => (length > 4 ? length + (length & 1) : 0);

function buildBlock(fields: Field[], le: boolean): Uint8Array {
  let valueAt = GPS_OFFSET + 2 + ENTRY_BYTES * fields.length + 4;
  const block = new Uint8Array(fields.reduce((sum, field) => sum + outsideBytes(field), valueAt));
  const view = viewOf(block);
  function writeEntry(at: number, { tag, type, count }: Omit<Field, 'value'>) {
    view.setUint16(at, tag, le);
    view.setUint16(at + 2, type, le);
    view.setUint32(at + 4, count, le);
  }
  block.set(latin1(le ? 'II' : 'MM'));
  view.setUint16(2, 42, le);
  view.setUint32(4, 8, le);
  view.setUint16(8, 1, le);
  writeEntry(10, { tag: GPS_POINTER_TAG, type: LONG, count: 1 });
  view.setUint32(18, GPS_OFFSET, le);
  view.setUint16(GPS_OFFSET, fields.length, le);
  fields.forEach((field, index) => {
    const at = GPS_OFFSET + 2 + ENTRY_BYTES * index;
    const isOutside = outsideBytes(field) > 0;
    writeEntry(at, field);
    if (isOutside) view.setUint32(at + 8, valueAt, le);
    block.set(field.value, isOutside ? valueAt : at + 8);
    valueAt += outsideBytes(field);
  });
  return block;
}

function exifBlockOf(bytes: Uint8Array): Uint8Array | undefined {
  const kind = kindOf(bytes);
  if (kind === 'jpeg') {
    const segment = jpegSegments(bytes).find(
      ({ marker, data }) => marker === APP1 && hasText(bytes, EXIF_HEADER, data),
    );
    return segment && withoutExifHeader(bytes.subarray(segment.data, segment.end));
  }
  const chunks = kind === 'png' ? pngChunks(bytes) : kind === 'webp' ? webpChunks(bytes) : [];
  const chunk = chunks.find(({ type }) => type === (kind === 'png' ? 'eXIf' : 'EXIF'));
  return chunk && withoutExifHeader(payloadOf(bytes, chunk));
}

function isZeroAngle({ value }: Field): boolean {
  const view = viewOf(value);
  for (let at = 0; at + 8 <= value.length; at += 8) if (view.getUint32(at) !== 0) return false;
  return true;
}

/** Undefined without a location. A camera that had no fix writes zeros, which count as none. */
export function readGps(bytes: Uint8Array): Uint8Array | undefined {
  const block = exifBlockOf(bytes);
  const gps = block && gpsEntries(block);
  if (!gps || gps.entries.length === 0) return undefined;
  const fields = gps.entries.map(({ tag, type, count, data, size }) => ({
    tag,
    type,
    count,
    value: block.subarray(data, data + size),
  }));
  const angles = fields.filter(({ tag }) => tag === LATITUDE_TAG || tag === LONGITUDE_TAG);
  return angles.length > 0 && angles.every(isZeroAngle) ? undefined : buildBlock(fields, gps.le);
}

/** The hemisphere's letter, then degrees, minutes and thousandths of a second as fractions. */
function angleFields(tag: number, angle: number, hemisphere: string): Field[] {
  const total = Math.round(Math.abs(angle) * 3_600_000);
  const [degrees, minutes] = [Math.floor(total / 3_600_000), Math.floor(total / 60_000) % 60];
  const value = new Uint8Array(24);
  for (const [index, number] of [degrees, 1, minutes, 1, total % 60_000, 1000].entries()) {
    viewOf(value).setUint32(4 * index, number, true);
  }
  return [
    { tag: tag - 1, type: ASCII, count: 2, value: latin1(`${hemisphere}\0`) },
    { tag, type: RATIONAL, count: 3, value },
  ];
}

export function gpsFromCoordinates({ latitude, longitude }: Coordinates): Uint8Array | undefined {
  const isValid = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
  if (!isValid || (latitude === 0 && longitude === 0)) return undefined;
  const fields = [
    ...angleFields(LATITUDE_TAG, latitude, latitude < 0 ? 'S' : 'N'),
    ...angleFields(LONGITUDE_TAG, longitude, longitude < 0 ? 'W' : 'E'),
  ];
  return buildBlock(fields, true);
}

/** The location block of a photo: its own, or one made from what the picker has read. */
export const placeOf = (bytes: Uint8Array, location?: Coordinates) =>
  readGps(bytes) ?? (location && gpsFromCoordinates(location));
