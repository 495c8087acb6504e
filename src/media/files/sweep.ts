/**
 * Removes the temporary files that earlier runs left in the cache. It spares the files of a camera
 * capture that may still be recovered, and touches nothing that it doesn't know by name.
 */
import { PICKER_CACHE_DIR } from '#/media/capture/captureMark';
import { heldForRecovery } from '#/media/capture/storedMark';
import { cacheFiles } from '#/platform/cacheFiles';
import type { FileEntry } from '#/platform/files.types';
import { loadEraseOptions } from '#/store/eraseOptions';
import { erasePath, TEMPORARY_PREFIX } from './temporaryFiles';

/** Where the libraries put their results. */
const LIBRARY_FOLDERS = [PICKER_CACHE_DIR, 'DocumentPicker', 'ImageManipulator'];

let hasRun = false;

/** A folder that can't be listed is tried again at the next start. */
const list = (folder: string) => cacheFiles.list(folder).catch(() => []);

const isTemporary = ({ name, folder }: FileEntry) =>
  name.startsWith(TEMPORARY_PREFIX) ||
  LIBRARY_FOLDERS.includes(name) ||
  (!folder && name.startsWith('clipboard-'));

async function sweepFolder(path: string, isHeld?: (modifiedAt: number | null) => boolean) {
  let keepsFile = false;
  for (const { name, modified, folder } of await list(path)) {
    if (folder) await sweepFolder(`${path}/${name}`);
    else if (isHeld?.(modified || null)) keepsFile = true;
    else await erasePath(`${path}/${name}`);
  }
  if (!keepsFile) await cacheFiles.remove(path);
}

/** Runs once per process and never fails. */
export async function sweepTemporaryFiles(): Promise<void> {
  if (hasRun) return;
  hasRun = true;
  // Listed first, so that files made later in this run are left alone.
  const [entries, audio] = await Promise.all([list('cache'), list('cache/Audio')]);
  const [isHeld] = await Promise.all([heldForRecovery(), Promise.allSettled([loadEraseOptions()])]);
  for (const { name, folder } of entries.filter(isTemporary)) {
    const path = `cache/${name}`;
    const held = name === PICKER_CACHE_DIR ? isHeld : undefined;
    // One entry that can't be removed must not keep the others.
    await Promise.allSettled([folder ? sweepFolder(path, held) : erasePath(path)]);
  }
  for (const { name, folder } of audio) {
    if (!folder && name.startsWith('recording-')) await erasePath(`cache/Audio/${name}`);
  }
}
