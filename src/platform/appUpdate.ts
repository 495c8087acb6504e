/**
 * Updates on the phone. No library offers the system's download service or the state of the install
 * permission, so those are left out.
 */
import { applicationId, nativeBuildVersion } from 'expo-application';
import { File, FileMode } from 'expo-file-system';
import { createHash } from 'react-native-quick-crypto';
import type { AppUpdate } from './appUpdate.types';
import { files } from './files';

const FOLDER = 'cache/updates';
const PIECE_BYTES = 1024 * 1024;
const FLAG_GRANT_READ_URI_PERMISSION = 1;

/**
 * `uri` is optional in the type of `files`, and the `!` relies on the phone's version having it.
 */
const packageFile = (fileName: string) => new File(files.uri!(`${FOLDER}/${fileName}`));

/**
 * Reads and hashes 1 MiB at a time, so a large package is never in memory whole. A package of 2.5
 * MiB takes four reads: 1 MiB, 1 MiB, 0.5 MiB and an empty one, which ends the loop.
 */
async function sha256(fileName: string): Promise<string> {
  const hash = createHash('sha256');
  const handle = packageFile(fileName).open(FileMode.ReadOnly);
  try {
    for (let piece = handle.readBytes(PIECE_BYTES); piece.length > 0; ) {
      hash.update(piece);
      // Reading and hashing block, so let the screen update between pieces.
      await new Promise((resolve) => setTimeout(resolve, 0));
      piece = handle.readBytes(PIECE_BYTES);
    }
  } finally {
    handle.close();
  }
  // Each byte must give two digits: 10 becomes `0a`. Without the padding it would be `a`, and the
  // text would no longer match a hash written in the usual form.
  return Array.from(hash.digest(), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const phoneUpdate: AppUpdate = {
  packageName: applicationId ?? '',
  installedBuild: Number(nativeBuildVersion),
  async download(url, fileName, { signal, onProgress }) {
    // The folder may be gone after `clear`, so it is made again before each download.
    await files.makeFolder(FOLDER);
    await File.downloadFileAsync(url, packageFile(fileName), {
      idempotent: true,
      signal,
      onProgress: ({ bytesWritten }) => onProgress(bytesWritten),
    });
  },
  size(fileName) {
    const file = packageFile(fileName);
    return file.exists ? file.size : null;
  },
  async read(fileName, from, length) {
    const handle = packageFile(fileName).open(FileMode.ReadOnly);
    try {
      // A new handle starts at byte 0, so the position has to be set before the read.
      handle.offset = from;
      return handle.readBytes(length);
    } finally {
      handle.close();
    }
  },
  sha256,
  clear: () => files.remove(FOLDER),
  // Without the permission, the installer itself sends the user to the setting.
  canInstall: () => true,
  async install(fileName) {
    const { startActivityAsync } = await import('expo-intent-launcher');
    // The installer is another app and can't open a path in this app's cache. The content address
    // together with the read grant gives it access to this one file.
    await startActivityAsync('android.intent.action.VIEW', {
      data: packageFile(fileName).contentUri,
      type: 'application/vnd.android.package-archive',
      flags: FLAG_GRANT_READ_URI_PERMISSION,
    });
  },
  async openInstallSettings() {
    const { startActivityAsync } = await import('expo-intent-launcher');
    await startActivityAsync('android.settings.MANAGE_UNKNOWN_APP_SOURCES', {
      data: `package:${applicationId}`,
    });
  },
};

/**
 * A missing build version becomes 0 and one that isn't a number becomes NaN. Neither is greater
 * than 0, so both give null, while `"42"` gives 42 and enables updates.
 */
export const appUpdate: AppUpdate | null = phoneUpdate.installedBuild > 0 ? phoneUpdate : null;
