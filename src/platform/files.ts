/** The app's files on the phone, in the system's documents and cache folders. */
import { Directory, File, FileMode, Paths } from 'expo-file-system';
import type { FileEntry, FileHandle, Files, Root } from './files.types';

/** `listInBackground` asks the system about so many files at a time. */
const PORTION = 50;

/**
 * Functions instead of values, so the system folder is looked up at each use and not when the
 * module loads.
 */
const ROOTS: Record<Root, () => Directory> = {
  documents: () => Paths.document,
  cache: () => Paths.cache,
};

/**
 * Splits on slashes and drops empty parts, so `documents//a/b.txt` becomes the documents folder,
 * `a` and `b.txt`. The other methods build their files and folders through here, so a bad path
 * throws before the disk is touched.
 */
function resolvePath(path: string): [Directory, ...string[]] {
  const [root, ...names] = path.split('/').filter((name) => name !== '');
  // A `..` after the root could climb out of it. One in first place fails the test of the root.
  if (names.includes('..') || !(root === 'documents' || root === 'cache')) {
    throw new Error(`not a path of the app: ${path}`);
  }
  return [ROOTS[root](), ...names];
}

const fileAt = (path: string) => new File(...resolvePath(path));
const folderAt = (path: string) => new Directory(...resolvePath(path));

/**
 * For targets of a write or move: creates the missing parent folders first, so callers needn't
 * make them.
 */
function writable(path: string): File {
  const file = fileAt(path);
  if (!file.parentDirectory.exists) file.parentDirectory.create({ intermediates: true });
  return file;
}

/**
 * The accessors pass through to the native handle, so setting `offset` moves the place of the next
 * read or write. A missing offset or size reads as 0.
 */
function open(path: string): FileHandle {
  const handle = fileAt(path).open(FileMode.ReadWrite);
  return {
    get offset() {
      return handle.offset ?? 0;
    },
    set offset(value) {
      handle.offset = value;
    },
    get size() {
      return handle.size ?? 0;
    },
    writeBytes: (bytes) => handle.writeBytes(bytes),
    readBytes: (length) => handle.readBytes(length),
    close: () => handle.close(),
  };
}

export const files: Files = {
  readTextSync(root, name) {
    const file = fileAt(`${root}/${name}`);
    return file.exists ? file.textSync() : null;
  },
  async writeText(root, name, text) {
    writable(`${root}/${name}`).write(text);
  },
  async move(root, from, to) {
    await fileAt(`${root}/${from}`).move(writable(`${root}/${to}`), { overwrite: true });
  },
  async read(path) {
    const file = fileAt(path);
    return file.exists ? file.bytes() : null;
  },
  async write(path, bytes) {
    const file = writable(path);
    file.write(bytes);
    // A write to a full disk can stop early without an error.
    if (file.size !== bytes.length) throw new Error('the file could not be written whole');
  },
  async list(folder) {
    const directory = folderAt(folder);
    if (!directory.exists) return [];
    // Folders get 0 as size and time here, while `listInBackground` reports the modification time
    // of a folder too.
    return directory.list().map((entry) => ({
      name: entry.name,
      size: entry instanceof File ? entry.size : 0,
      modified: entry instanceof File ? (entry.lastModified ?? 0) : 0,
      folder: entry instanceof Directory,
    }));
  },
  async listInBackground(folder) {
    const directory = folderAt(folder);
    if (!directory.exists) return [];
    // `Directory.list` blocks, and parses the address of each file three times. The older half of
    // the library works in the background and gives names.
    const { getInfoAsync, readDirectoryAsync } = await import('expo-file-system/legacy');
    // Leaves exactly one slash at the end, whether the address had none or several, so that names
    // can be appended.
    const parent = directory.uri.replace(/\/*$/, '/');
    async function entryOf(name: string): Promise<FileEntry[]> {
      // Names come unescaped but go into an address: `a#1.txt` must become `a%231.txt`, or the
      // rest would count as a fragment.
      const info = await getInfoAsync(parent + encodeURIComponent(name));
      // A file removed since the names were read gives an empty array, which `flat` drops.
      if (!info.exists) return [];
      const { isDirectory, size, modificationTime } = info;
      const modified = Math.round(modificationTime * 1000);
      return [{ name, size: isDirectory ? 0 : size, modified, folder: isDirectory }];
    }
    const names = await readDirectoryAsync(directory.uri);
    const entries: FileEntry[] = [];
    // 120 names make portions of 50, 50 and 20. Each is awaited before the next starts, and the
    // order of the names is kept.
    for (let at = 0; at < names.length; at += PORTION) {
      const portion = await Promise.all(names.slice(at, at + PORTION).map(entryOf));
      entries.push(...portion.flat());
    }
    return entries;
  },
  exists: (path) => Paths.info(fileAt(path).uri).exists,
  async remove(path) {
    const { exists, isDirectory } = Paths.info(fileAt(path).uri);
    // The address alone doesn't tell a file from a folder, so the class to delete with follows
    // from what is on disk.
    if (exists) (isDirectory ? folderAt(path) : fileAt(path)).delete();
  },
  async makeFolder(path) {
    folderAt(path).create({ intermediates: true, idempotent: true });
  },
  uri: (path) => fileAt(path).uri,
  open,
};
