/**
 * Opens a .docx or .xlsx file, which is a ZIP of XML parts, and reads single parts by path.
 * Each part has a size cap, and all parts together have one budget.
 */
import { type ZipEntry, zipList } from '#/preview/readers/zip/zipList';
import { type CappedBytes, zipRead } from '#/preview/readers/zip/zipRead';
import { MAX_OFFICE_BYTES, MAX_OFFICE_INFLATED, MAX_OFFICE_PART } from './limits';
import { scanXml, type XmlHandler } from './scanXml';

export interface OfficePackage {
  /** The text of a part, or null when it is missing or unreadable. Letter case doesn't matter. */
  (path: string): { xml: string; cut: boolean } | null;
  has(path: string): boolean;
  /** Null also when the part holds more than `cap` bytes. */
  bytes(path: string, cap: number): Uint8Array | null;
  /** The text of a part's first `cap` bytes. */
  head(path: string, cap: number): string;
  /** True once a part has read as missing because the budget ran out. */
  isExhausted(): boolean;
  /** The same file with a full budget, for a further call of a reader. */
  reopen(): OfficePackage;
}

/** The most that one byte of DEFLATE data can expand to. */
const MAX_DEFLATE_RATIO = 1032;

export function open(bytes: Uint8Array): OfficePackage | null {
  const listing = bytes.length > MAX_OFFICE_BYTES ? null : zipList(bytes);
  if (!listing) return null;
  // Some programs for Windows write its separator.
  const pathOf = ({ name }: ZipEntry) => name.replaceAll('\\', '/').toLowerCase();
  const entries = new Map(listing.entries.map((entry) => [pathOf(entry), entry]));
  return createPackage(bytes, entries);
}

function createPackage(file: Uint8Array, entries: ReadonlyMap<string, ZipEntry>): OfficePackage {
  const decoder = new TextDecoder();
  let budget = MAX_OFFICE_INFLATED;
  let isExhausted = false;

  function take(path: string, cap: number): CappedBytes | null {
    const entry = entries.get(path.toLowerCase());
    if (!entry || isExhausted) return null;
    const allowed = Math.min(cap, budget);
    const data = zipRead(file, entry, allowed);
    isExhausted = allowed < cap && (data?.cut ?? budget === 0);
    // A stream that breaks at its very end, or that holds only empty blocks, costs time as well.
    const output = data?.bytes.length ?? Math.min(allowed, entry.packed * MAX_DEFLATE_RATIO);
    budget = Math.max(0, budget - Math.max(output, Math.min(entry.packed, file.length)));
    return isExhausted ? null : data;
  }

  function text(path: string, cap: number) {
    const data = take(path, cap);
    return data && { xml: decoder.decode(data.bytes), cut: data.cut };
  }

  return Object.assign((path: string) => text(path, MAX_OFFICE_PART), {
    has: (path: string) => entries.has(path.toLowerCase()),
    bytes(path: string, cap: number) {
      const data = take(path, cap);
      return data && !data.cut ? data.bytes : null;
    },
    head: (path: string, cap: number) => text(path, cap)?.xml ?? '',
    isExhausted: () => isExhausted,
    reopen: () => createPackage(file, entries),
  });
}

/** Scans a part if it is there. Returns true when only its beginning was read. */
export function read(office: OfficePackage, path: string, handler: XmlHandler): boolean {
  const part = office(path);
  if (part) scanXml(part.xml, handler);
  return part?.cut ?? false;
}
