/** Lists a ZIP archive from its central directory, without touching the entries' data. */
import { fromUtf8 } from '#/crypto/bytes';
import { u16le, u32le } from '#/preview/readers/byteFields';

export interface ZipEntry {
  name: string;
  /** The compressed size. */
  packed: number;
  /** The size that the archive claims. It is shown, but never trusted when reading. */
  size: number;
  folder: boolean;
  /** The entry is encrypted. */
  locked: boolean;
  method: number;
  /** Where the entry's local header begins. */
  offset: number;
}

export interface ZipListing {
  entries: ZipEntry[];
  /** The directory announces more entries than were taken. */
  cut: boolean;
}

/** Where the directory stands, in bytes from the start of the archive. */
export interface ZipDirectory {
  at: number;
  size: number;
  /** The number of entries. */
  total: number;
}

export const MAX_ZIP_ENTRIES = 5000;

const END_SIGNATURE = 0x06054b50;
const END_SIZE = 22;
const MAX_COMMENT = 0xffff;
/** The archive's last bytes, in which the place of the directory is found. */
export const ZIP_END_BYTES = END_SIZE + MAX_COMMENT;
const HEADER_SIGNATURE = 0x02014b50;
const HEADER_SIZE = 46;

/** Null for a damaged archive and for ZIP64. */
export function zipList(bytes: Uint8Array, max = MAX_ZIP_ENTRIES): ZipListing | null {
  const directory = findDirectory(bytes);
  const entries = directory && readDirectory(bytes, directory.at, Math.min(directory.total, max));
  return entries && { entries, cut: directory.total > entries.length };
}

/** `end` is the end of the archive or all of it. */
export function findDirectory(end: Uint8Array): ZipDirectory | null {
  const record = findEndRecord(end);
  if (record < 0) return null;
  const total = u16le(end, record + 10);
  const at = u32le(end, record + 16);
  if (total === 0xffff || at === 0xffffffff) return null;
  return { at, size: u32le(end, record + 12), total };
}

/** The first `count` entries of the directory that begins at `from`. */
export function readDirectory(bytes: Uint8Array, from: number, count: number): ZipEntry[] | null {
  const entries: ZipEntry[] = [];
  let at = from;
  while (entries.length < count) {
    const nameEnd = at + HEADER_SIZE + u16le(bytes, at + 28);
    if (nameEnd > bytes.length || u32le(bytes, at) !== HEADER_SIGNATURE) return null;
    const name = fromUtf8(bytes.subarray(at + HEADER_SIZE, nameEnd));
    entries.push({
      name,
      packed: u32le(bytes, at + 20),
      size: u32le(bytes, at + 24),
      folder: name.endsWith('/'),
      locked: (u16le(bytes, at + 8) & 1) === 1,
      method: u16le(bytes, at + 10),
      offset: u32le(bytes, at + 42),
    });
    at = nameEnd + u16le(bytes, at + 30) + u16le(bytes, at + 32);
  }
  return entries;
}

function findEndRecord(bytes: Uint8Array): number {
  const last = bytes.length - END_SIZE;
  const first = Math.max(0, last - MAX_COMMENT);
  for (let at = last; at >= first; at--) {
    if (bytes[at] === 0x50 && u32le(bytes, at) === END_SIGNATURE) return at;
  }
  return -1;
}
