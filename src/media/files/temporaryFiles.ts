/**
 * Makes and removes temporary files. They live in the cache under names that begin with "qm-", so
 * the next start's sweep finds whatever is left. For that reason removal never reports a failure.
 */
import { utf8 } from '#/crypto/bytes';
import { cacheFiles } from '#/platform/cacheFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { overwriteFile } from '#/store/overwriteFile';
import { safe } from './fileNames';

export const TEMPORARY_PREFIX = 'qm-';
/** How long another app gets to read a file that was handed to it. */
export const SHARED_FILE_MS = 300_000;

let lastFolder = 0;

/** The path for a file in a new folder of its own, such as `cache/qm-csv-lx3k2-7/report.csv`. */
export function temporaryPath(purpose: string, name: string): string {
  const folder = `${TEMPORARY_PREFIX}${safe(purpose)}-${Date.now().toString(36)}-${++lastFolder}`;
  return `cache/${folder}/${safe(name)}`;
}

export async function writeTemporaryFile(
  purpose: string,
  name: string,
  content: Uint8Array | string,
): Promise<LocalFile> {
  const path = temporaryPath(purpose, name);
  try {
    return await cacheFiles.write(path, typeof content === 'string' ? utf8(content) : content);
  } catch (error) {
    await discardPath(path);
    throw error;
  }
}

/** Overwrites the file first when the user chose that, then removes `target`. */
export async function erasePath(path: string, target = path): Promise<void> {
  overwriteFile(path);
  await cacheFiles.remove(target).catch(() => {
    // Left for the next start's sweep.
  });
}

/** Erases a file together with its temporary folder. */
export function discardPath(path: string): Promise<void> {
  const names = path.split('/');
  const hasOwnFolder = names.length > 2 && names.at(-2)?.startsWith(TEMPORARY_PREFIX);
  return erasePath(path, hasOwnFolder ? names.slice(0, -1).join('/') : path);
}

export async function discard(file: { uri: string } | null | undefined): Promise<void> {
  const path = file && cacheFiles.pathOf(file.uri);
  if (path) await discardPath(path);
}

/** For a file that went to the share sheet: the other app may read it after the sheet has closed. */
export function discardShared(file: { uri: string } | null | undefined): void {
  if (file) setTimeout(() => void discard(file), SHARED_FILE_MS);
}

/** Erases one file and leaves its folder. An address outside the app's cache is never touched. */
export async function removePickedCopy(uri: string): Promise<void> {
  const path = cacheFiles.pathOf(uri);
  if (path && cacheFiles.info(uri)) await erasePath(path);
}
