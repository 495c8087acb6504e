/** Shares and saves local files: attachments, exports and backups alike. */

import { whenUnlocked } from '#/lock/appLock';
import { errorIs } from '#/media/errorIs';
import { auth } from '#/net/clients';
import { accountEnded } from '#/net/http/requestScope';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { fileExport } from '#/platform/fileExport';
import type { PickedFolder } from '#/platform/fileExport.types';
import { freeName } from './fileNames';
import { discardLater, SHARED_FILE_MS } from './temporaryFiles';

export const pickerCancelled = (error: unknown) =>
  errorIs(error, 'ERR_PICKER_CANCELLED', 'The file picker was cancelled by the user');

/**
 * Waits until the app is unlocked, because another app would cover the lock screen. Rejects when
 * the account ends meanwhile: whoever unlocks the app then must not get its file.
 */
export async function beforeOtherApp(): Promise<void> {
  const { signal } = auth.session();
  await whenUnlocked();
  if (signal.aborted) throw accountEnded();
}

/** Offers a temporary file in the share sheet, and removes it later whatever the outcome. */
export async function shareFile(file: LocalFile, title?: string, mimeType?: string): Promise<void> {
  try {
    await beforeOtherApp();
    await fileExport.share(file, { title, mimeType });
  } finally {
    discardLater(file, SHARED_FILE_MS);
  }
}

/** Null when the user cancels. */
export async function pickFolder(): Promise<PickedFolder | null> {
  try {
    return await fileExport.pickFolder();
  } catch (error) {
    if (pickerCancelled(error)) return null;
    throw error;
  }
}

/** Saves under the file's name, numbered when that is taken, and gives the name used. */
export async function saveInFolder(folder: PickedFolder, file: LocalFile): Promise<string> {
  const name = freeName(file.name, await folder.names());
  await folder.save(file, name);
  return name;
}
