/**
 * The app's files in IndexedDB. Names, sizes and text files are cached in memory so that they can
 * be read synchronously; `loadFiles` fills the cache before the app's modules load.
 */
import { type Change, change, readEntries, readEntry } from './browserStorage.web';
import type { Files } from './files.types';

interface IndexEntry {
  size: number;
  modified: number;
  folder: boolean;
  /** Set for files written as text. The bytes of other files are in a separate store. */
  text?: string;
}

/**
 * Null until `loadFiles` has finished. Until then `index` throws, so that an unfilled cache is not
 * mistaken for an empty one.
 */
let loaded: Map<string, IndexEntry> | null = null;

export async function loadFiles(): Promise<void> {
  loaded = (await readEntries('fileIndex')) as Map<string, IndexEntry>;
}

function index(): Map<string, IndexEntry> {
  if (!loaded) throw new Error('the files are not loaded yet');
  return loaded;
}

/**
 * Passes both stores to one `change`. Text comes without bytes, and the undefined value clears the
 * key as in `remove`, so no old bytes stay behind when text replaces a binary file.
 */
async function put(path: string, entry: IndexEntry, bytes?: Uint8Array): Promise<void> {
  await change([
    { store: 'fileIndex', key: path, value: entry },
    { store: 'fileBytes', key: path, value: bytes },
  ]);
  // Comes after the stored change, so a rejected write never shows up in the synchronous reads.
  index().set(path, entry);
}

/**
 * The added slash keeps `cache/ab` out of the content of `cache/a`. This walks the whole index.
 */
const below = (folder: string) => [...index()].filter(([path]) => path.startsWith(`${folder}/`));

export const files: Files = {
  readTextSync(root, name) {
    const entry = index().get(`${root}/${name}`);
    if (!entry) return null;
    // The bytes of such a file are only in the database, which can't be read synchronously.
    if (entry.text === undefined) throw new Error(`${name} was not written as text`);
    return entry.text;
  },
  // The size counts UTF-8 bytes, not characters: "é" counts as 2.
  writeText: (root, name, text) =>
    put(`${root}/${name}`, {
      size: new TextEncoder().encode(text).length,
      modified: Date.now(),
      folder: false,
      text,
    }),
  async move(root, from, to) {
    const [source, target] = [`${root}/${from}`, `${root}/${to}`];
    const entry = index().get(source);
    if (!entry || entry.folder) throw new Error(`no such file: ${from}`);
    // Without this, the steps below would write the file and then delete it under the same key.
    if (source === target) return;
    await change([
      { store: 'fileIndex', key: target, value: entry },
      { store: 'fileBytes', key: target, value: await readEntry('fileBytes', source) },
      { store: 'fileIndex', key: source, value: undefined },
      { store: 'fileBytes', key: source, value: undefined },
    ]);
    index().set(target, entry);
    index().delete(source);
  },
  async read(path) {
    const entry = index().get(path);
    if (!entry || entry.folder) return null;
    // Text is stored only in the index entry, so its bytes are made anew at each read.
    if (entry.text !== undefined) return new TextEncoder().encode(entry.text);
    return (await readEntry('fileBytes', path)) as Uint8Array;
  },
  // Stores a copy, so the caller may reuse its buffer while the write is still running.
  write: (path, bytes) =>
    put(path, { size: bytes.length, modified: Date.now(), folder: false }, bytes.slice()),
  // Folders need no entry of their own. With only `documents/a/b.txt` stored, listing `documents`
  // gives a folder `a` with size and time 0.
  async list(folder) {
    const children = new Map<string, IndexEntry>();
    for (const [path, entry] of below(folder)) {
      const [name = '', ...rest] = path.slice(folder.length + 1).split('/');
      // A stored entry replaces an implied folder, and an implied one never replaces a stored
      // entry. The order of the index therefore doesn't matter, and a made folder keeps its time.
      if (rest.length === 0) children.set(name, entry);
      else if (!children.has(name)) children.set(name, { size: 0, modified: 0, folder: true });
    }
    return [...children].map(([name, { size, modified, folder }]) => ({
      name,
      size,
      modified,
      folder,
    }));
  },
  listInBackground: (folder) => files.list(folder),
  // The second test finds folders that exist only through the files in them.
  exists: (path) => index().has(path) || below(path).length > 0,
  async remove(path) {
    // An implied folder has no key of its own, so the filter leaves it out. For an unknown path
    // the list is empty and nothing is removed.
    const paths = [path, ...below(path).map(([inner]) => inner)].filter((key) => index().has(key));
    await change(
      paths.flatMap((key): Change[] => [
        { store: 'fileIndex', key, value: undefined },
        { store: 'fileBytes', key, value: undefined },
      ]),
    );
    for (const key of paths) index().delete(key);
  },
  async makeFolder(path) {
    // Writing again would turn an existing file into a folder, or reset the time of a folder.
    if (!index().has(path)) await put(path, { size: 0, modified: Date.now(), folder: true });
  },
  uri: null,
  open: null,
};
