/**
 * Removes the temporary files that earlier runs left in the cache. It spares the files of a camera
 * capture that may still be recovered, and touches nothing that it doesn't know by name.
 */
import { PICKER_CACHE_DIR } from '#/media/capture/captureMark';
import { heldForRecovery } from '#/media/capture/storedMark';
import { cacheFiles } from '#/platform/cacheFiles';
import type { FileEntry } from '#/platform/files.types';
import { loadEraseOptions } from '#/store/eraseOptions';
import { overwriteFile } from '#/store/overwriteFile';
import { TEMPORARY_PREFIX } from './temporaryFiles';

/** Where the libraries put their results. */
const LIBRARY_FOLDERS = [PICKER_CACHE_DIR, 'DocumentPicker', 'ImageManipulator', 'expo-sharing'];

let hasRun = false;

/** A folder that can't be listed is tried again at the next start. */
const list = (folder: string) => cacheFiles.list(folder).catch(() => []);

const isTemporary = ({ name, folder }: FileEntry) =>
  name.startsWith(TEMPORARY_PREFIX) ||
  LIBRARY_FOLDERS.includes(name) ||
  (!folder && name.startsWith('clipboard-'));

interface Leftover extends FileEntry {
  path: string;
}

/** The chosen entries of a folder and everything below them; a folder follows its contents. */
async function findIn(parent: string, isChosen = (_: FileEntry) => true): Promise<Leftover[]> {
  const found = (await list(parent)).filter(isChosen).map(async (entry) => {
    const path = `${parent}/${entry.name}`;
    return [...(entry.folder ? await findIn(path) : []), { ...entry, path }];
  });
  return (await Promise.all(found)).flat();
}

/** A library may have put a new file into its folder since the folder was listed. */
async function removeIfEmpty(path: string): Promise<void> {
  if ((await cacheFiles.list(path)).length === 0) await cacheFiles.remove(path);
}

/** Unlike `discard` it spares the folder, whose other files are still to be overwritten. */
async function erase(path: string): Promise<void> {
  overwriteFile(path);
  await cacheFiles.remove(path);
}

/** Runs once per process and never fails. */
export async function sweepTemporaryFiles(): Promise<void> {
  if (hasRun) return;
  hasRun = true;
  // Listed first, so that files made later in this run are left alone.
  const found = await Promise.all([
    findIn('cache', isTemporary),
    findIn('cache/Audio', ({ name, folder }) => !folder && name.startsWith('recording-')),
  ]);
  const [isHeld] = await Promise.all([heldForRecovery(), Promise.allSettled([loadEraseOptions()])]);
  for (const { path, name, folder, modified } of found.flat()) {
    if (path === `cache/${PICKER_CACHE_DIR}/${name}` && isHeld(name, modified || null)) continue;
    // One entry that can't be removed must not keep the others.
    await Promise.allSettled([folder ? removeIfEmpty(path) : erase(path)]);
  }
}
