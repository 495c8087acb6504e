/** Sharing, opening and saving files on the phone. The packages load on first use. */
import { Directory, File, FileMode, Paths } from 'expo-file-system';
import type { LocalFile } from './cacheFiles.types';
import type { FileExport } from './fileExport.types';
import { permissionRequest } from './permissionRequest';

const PIECE_BYTES = 1024 * 1024;
const FLAG_GRANT_READ_URI_PERMISSION = 1;

/**
 * Appends each piece instead of opening the target. The library's handle for another app's file
 * keeps no reference to its descriptor, so a garbage collection would close it in mid-copy.
 */
async function copyInPieces(from: File, to: File): Promise<void> {
  const source = from.open(FileMode.ReadOnly);
  try {
    for (let written = 0; ; ) {
      const piece = source.readBytes(PIECE_BYTES);
      if (piece.length === 0) break;
      to.write(piece, { append: written > 0 });
      written += piece.length;
      // Reading and writing block, so let the screen update between pieces.
      await new Promise((resolve) => setTimeout(resolve, 0));
    }
  } finally {
    source.close();
  }
  // Some storage providers ignore the request to append. Those that know no size report 0.
  if (to.size && to.size !== from.size) throw new Error('the file could not be written whole');
}

/**
 * The names in a folder on the phone's storage. `list` would block the screen, because it asks the
 * system about every single file. In the folders of other apps, such as a cloud drive, addresses
 * hold no names, and those apps find a free name by themselves.
 */
async function namesIn(folder: Directory): Promise<string[]> {
  const { StorageAccessFramework } = await import('expo-file-system/legacy');
  const uris = await StorageAccessFramework.readDirectoryAsync(folder.uri).catch(() => []);
  return uris.map((uri) => Paths.basename(uri));
}

async function saveInto(folder: Directory, file: LocalFile, name: string): Promise<void> {
  const source = new File(file.uri);
  const created = folder.createFile(name, source.type || 'application/octet-stream');
  if (created.size) throw new Error('the folder returned an existing file');
  try {
    await copyInPieces(source, created);
  } catch (error) {
    try {
      created.delete();
    } catch {
      // The failed copy is the error to report, not the failed clean-up.
    }
    throw error;
  }
}

export const fileExport: FileExport = {
  canShare: async () => (await import('expo-sharing')).isAvailableAsync(),
  async share({ uri }, { title, mimeType }) {
    const { isAvailableAsync, shareAsync } = await import('expo-sharing');
    if (!(await isAvailableAsync())) throw new Error('sharing is not available on this device');
    await shareAsync(uri, { dialogTitle: title, mimeType });
  },
  async open({ uri }) {
    const { startActivityAsync } = await import('expo-intent-launcher');
    const file = new File(uri);
    await startActivityAsync('android.intent.action.VIEW', {
      data: file.contentUri,
      type: file.type || undefined,
      flags: FLAG_GRANT_READ_URI_PERMISSION,
    });
  },
  async askGallery() {
    const { requestPermissionsAsync } = await import('expo-media-library');
    return (await permissionRequest(() => requestPermissionsAsync(true, []))).granted;
  },
  async addToGallery({ uri }) {
    const { Asset } = await import('expo-media-library');
    await Asset.create(uri);
  },
  async pickFolder() {
    const folder = await Directory.pickDirectoryAsync();
    return {
      names: () => namesIn(folder),
      save: (file, name) => saveInto(folder, file, name),
    };
  },
};
