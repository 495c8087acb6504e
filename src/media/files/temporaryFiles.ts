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
/** How long another app gets to read a shared file, also after the share sheet has closed. */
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
    await discard(path);
    throw error;
  }
}

/**
 * Deletes a temporary file, whoever made it. Use this for all of them, and `discardLater` for one
 * that is still being read. Takes the file, its address or its cache path; an address outside the
 * cache is left alone. The file's own folder goes too. The bytes are overwritten first if the user
 * has chosen that.
 */
export async function discard(file: { uri: string } | string | null | undefined): Promise<void> {
  if (!file) return;
  const address = typeof file === 'string' ? file : file.uri;
  const path = address.startsWith('cache/') ? address : cacheFiles.pathOf(address);
  if (!path) return;
  const names = path.split('/');
  const hasOwnFolder = names.length > 2 && names.at(-2)?.startsWith(TEMPORARY_PREFIX);
  overwriteFile(path);
  await cacheFiles.remove(hasOwnFolder ? names.slice(0, -1).join('/') : path).catch(() => {
    // Left for the next start's sweep.
  });
}

export function discardLater(file: Parameters<typeof discard>[0], afterMs: number): void {
  setTimeout(() => void discard(file), afterMs);
}
