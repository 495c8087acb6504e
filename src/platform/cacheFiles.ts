/** The phone's cache folder. Copies and downloads run natively, without passing through memory. */
import { File, FileMode, Paths } from 'expo-file-system';
import type { CacheFiles, LocalFile } from './cacheFiles.types';
import { cachePath } from './cachePath';
import { files } from './files';

const uriOf = (path: string) => files.uri!(path);

/**
 * Common path of all operations that make a file: the folder first, then the content, and the size
 * last, when the content is there. For `cache/voice/a.m4a`, `nameAt` is 12, which splits the path
 * into `cache/voice/` and `a.m4a`.
 */
async function make(path: string, fill: (file: File) => Promise<unknown>): Promise<LocalFile> {
  const nameAt = path.lastIndexOf('/') + 1;
  await files.makeFolder(path.slice(0, nameAt));
  const file = new File(uriOf(path));
  await fill(file);
  return { uri: file.uri, name: path.slice(nameAt), size: file.size };
}

export const cacheFiles: CacheFiles = {
  write: (path, bytes) => make(path, () => files.write(path, bytes)),
  writeInPieces: (path, fill) =>
    make(path, async (file) => {
      // Starts from an empty file. Otherwise a shorter new content could leave the end of the old
      // one behind it.
      file.create({ overwrite: true });
      const handle = file.open(FileMode.WriteOnly);
      try {
        // Pieces are appended in the order of the calls. The handle closes as soon as `fill`
        // settles, so `append` must not be called after that.
        await fill((bytes) => handle.writeBytes(bytes));
      } finally {
        handle.close();
      }
    }),
  async readInPieces(uri, consume) {
    const handle = new File(uri).open(FileMode.ReadOnly);
    try {
      // Counts down what is left, so no read goes past the end. For a file of 10 bytes, reads of 4
      // give 4, 4 and 2 bytes, and then empty arrays without touching the file.
      let unread = handle.size ?? 0;
      // The await keeps the handle open until `consume` is done; returning the bare promise would
      // close it during the first reads.
      return await consume(async (length) => {
        const bytes = unread > 0 ? handle.readBytes(Math.min(length, unread)) : new Uint8Array(0);
        unread -= bytes.length;
        return bytes;
      });
    } finally {
      handle.close();
    }
  },
  copy: (uri, path) => make(path, (file) => new File(uri).copy(file, { overwrite: true })),
  move: (uri, path) => make(path, (file) => new File(uri).move(file, { overwrite: true })),
  download: ({ uri, headers }, path, signal) =>
    make(path, (file) =>
      File.downloadFileAsync(uri, file, {
        // Without this the system keeps a second, unsealed copy in its HTTP cache.
        headers: { ...headers, 'Cache-Control': 'no-store' },
        idempotent: true,
        signal,
      }),
    ),
  async readStart(uri, length) {
    const handle = new File(uri).open(FileMode.ReadOnly);
    try {
      return handle.readBytes(length);
    } finally {
      handle.close();
    }
  },
  info(uri) {
    try {
      const file = new File(uri);
      return file.exists ? { size: file.size ?? 0, type: file.type ?? '' } : null;
    } catch {
      // Another app may have withdrawn access to its file.
      return null;
    }
  },
  pathOf: (uri) => cachePath(uri, Paths.cache.uri),
  // Adds to each entry the address that views and players need, built from the folder and the
  // entry's name.
  list: async (folder) =>
    (await files.list(folder)).map((entry) => ({
      ...entry,
      uri: uriOf(`${folder}/${entry.name}`),
    })),
  remove: (path) => files.remove(path),
};
