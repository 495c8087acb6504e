/**
 * Finds out which app and build a package file holds. Packages are large, so only the archive's
 * directory and the manifest are read.
 */
import { findDirectory, readDirectory, ZIP_END_BYTES } from '#/preview/readers/zip/zipList';
import { MAX_LOCAL_HEADER, zipRead } from '#/preview/readers/zip/zipRead';
import { type PackageIdentity, readManifest } from './binaryManifest';

export interface PackageFile {
  /** In bytes. */
  size: number;
  read(from: number, length: number): Promise<Uint8Array>;
}

const MANIFEST = 'AndroidManifest.xml';
const MAX_DIRECTORY_BYTES = 16 * 1024 * 1024;
const MAX_MANIFEST_BYTES = 1024 * 1024;

/** Undefined for a file that is no package. */
export async function packageIdentity(file: PackageFile): Promise<PackageIdentity | undefined> {
  const end = Math.min(ZIP_END_BYTES, file.size);
  const directory = findDirectory(await file.read(file.size - end, end));
  if (!directory || directory.size > MAX_DIRECTORY_BYTES) return undefined;
  const listing = await file.read(directory.at, directory.size);
  const manifests = readDirectory(listing, 0, directory.total)?.filter(
    ({ name }) => name === MANIFEST,
  );
  // With two of them, the installer could take the other one.
  const entry = manifests?.length === 1 ? manifests[0] : undefined;
  if (!entry || entry.packed > MAX_MANIFEST_BYTES) return undefined;
  const packed = await file.read(entry.offset, MAX_LOCAL_HEADER + entry.packed);
  const manifest = zipRead(packed, { ...entry, offset: 0 }, MAX_MANIFEST_BYTES);
  return manifest && !manifest.cut ? readManifest(manifest.bytes) : undefined;
}
