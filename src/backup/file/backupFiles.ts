/** Backups as temporary files: writing one, and restoring from one that the user picked. */

import { allChatIds, type BackupAccess } from '#/backup/types';
import { twoDigits } from '#/base/time';
import { discard, temporaryPath } from '#/media/files/temporaryFiles';
import { cacheFiles } from '#/platform/cacheFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { pickers } from '#/platform/pickers';
import { type BackupOptions, type BackupTally, createBackup } from './createBackup';
import { type RestoreOptions, type RestoreResult, restoreBackup } from './restoreBackup';

export const backupFileName = (date: Date) =>
  `quelmor-backup-${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}.qmbackup`;

export interface WrittenBackup {
  file: LocalFile;
  tally: BackupTally;
}

/** Undefined when there is no message to back up. Then, and after a failure, no file remains. */
export async function writeBackupFile(
  access: BackupAccess,
  options: Pick<BackupOptions, 'code' | 'onProgress' | 'signal'>,
): Promise<WrittenBackup | undefined> {
  const path = temporaryPath('backup', backupFileName(new Date()));
  let written: WrittenBackup | undefined;
  try {
    let tally!: BackupTally;
    const file = await cacheFiles.writeInPieces(path, async (write) => {
      const content = { userId: access.userId, chatIds: allChatIds(access) };
      tally = await createBackup(access.store, { ...options, ...content, write });
    });
    if (tally.messages > 0) written = { file, tally };
    return written;
  } finally {
    if (!written) await discard(path);
  }
}

/**
 * Gives a copy in the cache under the picked file's name, or null when the user cancels. Another
 * app's file may be a stream of unknown size, and access to it can end at any time.
 */
export async function pickBackupFile(): Promise<LocalFile | null> {
  const picked = await pickers.pickDocument();
  if (!picked) return null;
  const path = temporaryPath('restore', 'picked.qmbackup');
  try {
    const copy = await cacheFiles.copy(picked.uri, path);
    return { ...copy, name: picked.name || copy.name };
  } catch (error) {
    await discard(path);
    throw error;
  } finally {
    await discard(picked);
  }
}

export async function restoreBackupFile(
  access: BackupAccess,
  file: LocalFile,
  options: Pick<RestoreOptions, 'code' | 'onProgress' | 'signal'>,
): Promise<RestoreResult> {
  const { store, userId, context } = access;
  try {
    const result = await cacheFiles.readInPieces(file.uri, (read) =>
      restoreBackup(store, { ...options, userId, context, read }),
    );
    access.reload(result.chatIds);
    return result;
  } catch (error) {
    // Rows may have been stored before the failure.
    access.reload(allChatIds(access));
    throw error;
  }
}
