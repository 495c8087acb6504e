/** Reads the GPS directory of an Exif block, which has the structure of a TIFF file. */
import { hasText, viewOf } from './containers';

export interface TiffEntry {
  /** Offset of the entry. */
  at: number;
  tag: number;
  type: number;
  count: number;
  /** Length and offset of the value. */
  size: number;
  data: number;
}

export interface GpsDirectory {
  /** Little-endian. */
  le: boolean;
  /** Offset of the directory; 0 when the block has none. */
  ifd: number;
  entries: TiffEntry[];
}

export const GPS_POINTER_TAG = 0x8825;
export const ENTRY_BYTES = 12;
/** Bytes for one unit, by TIFF type. */
const UNIT_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];

function readDirectory(view: DataView, offset: number, le: boolean): TiffEntry[] | undefined {
  if (offset < 8 || offset + 2 > view.byteLength) return undefined;
  const end = offset + 2 + ENTRY_BYTES * view.getUint16(offset, le);
  if (end > view.byteLength) return undefined;
  const entries: TiffEntry[] = [];
  for (let at = offset + 2; at < end; at += ENTRY_BYTES) {
    const type = view.getUint16(at + 2, le);
    const count = view.getUint32(at + 4, le);
    const size = (UNIT_BYTES[type] ?? 0) * count;
    const data = size <= 4 ? at + 8 : view.getUint32(at + 8, le);
    if (data + size > view.byteLength) return undefined;
    entries.push({ at, tag: view.getUint16(at, le), type, count, size, data });
  }
  return entries;
}

/** Undefined when the block can't be read. */
export function gpsEntries(block: Uint8Array): GpsDirectory | undefined {
  const le = hasText(block, 'II');
  if (block.length < 14 || !(le || hasText(block, 'MM'))) return undefined;
  const view = viewOf(block);
  const first = readDirectory(view, view.getUint32(4, le), le);
  if (!first) return undefined;
  const pointer = first.find(({ tag }) => tag === GPS_POINTER_TAG);
  if (!pointer) return { le, ifd: 0, entries: [] };
  const ifd = view.getUint32(pointer.at + 8, le);
  const entries = readDirectory(view, ifd, le);
  // Overlapping values could add up to gigabytes that would have to be zeroed or copied.
  if (!entries || entries.reduce((sum, { size }) => sum + size, 0) > block.length) return undefined;
  return { le, ifd, entries };
}
