/** expo-file-system on the phone's temporary folder. Transfers go to the local server. */
import * as fs from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { type Host, SharedObject, standIn } from '../harness/standIn';
import { otherApp } from './otherApp';

/**
 * Runs file operations synchronously on real files with Node's `fs`, and hands them out as the new
 * and the older native module. `Entry` holds an address, and its file and directory subclasses
 * turn that into a path through `pathOf` at each use, so `file:` and `content:` addresses reach
 * the same disk. File handles keep their own offset, while transfers pass whole bodies through
 * `host.fetch`. The only state that a test sets here is the folder that the picker returns.
 */
interface CreateOptions {
  intermediates?: boolean;
  idempotent?: boolean;
  overwrite?: boolean;
}

interface TransferOptions {
  httpMethod?: string;
  headers?: Record<string, string>;
}

/** Other apps' files have `content:` addresses; here such an address wraps a path. */
const CONTENT_PREFIX = 'content://test.files';

export const contentUriOf = (fileUri: string) => fileUri.replace('file://', CONTENT_PREFIX);
/**
 * Undoes `contentUriOf` and then decodes escapes such as `%20`. A plain `file:` address passes the
 * replacement untouched, so callers need not check which kind they hold.
 */
export const pathOf = (uri: string) => fileURLToPath(uri.replace(CONTENT_PREFIX, 'file://'));

/** Puts a file on the phone, as a picker would: `addFile(phone, 'cache/a.png', bytes)`. */
export function addFile(phone: { storage: string }, name: string, content: Uint8Array | string) {
  const path = join(phone.storage, name);
  fs.mkdirSync(dirname(path), { recursive: true });
  fs.writeFileSync(path, content);
  return pathToFileURL(path).href;
}

const isContent = (uri: string) => uri.startsWith('content:');
/**
 * Gives undefined for a missing file instead of throwing, which is why callers use `?.` and pick
 * their own fallback.
 */
const statOf = (uri: string) => fs.statSync(pathOf(uri), { throwIfNoEntry: false });

const MIME_TYPES: Record<string, string> = {
  '.apk': 'application/vnd.android.package-archive',
  '.jpg': 'image/jpeg',
  '.m4a': 'audio/mp4',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.txt': 'text/plain',
  '.webp': 'image/webp',
};

/** Android finds no type for a file of the app whose name has a space or an accent. */
function typeOf(uri: string): string | null {
  const name = basename(pathOf(uri));
  // The test sees the decoded name: `my photo.png` gives null under a `file:` address but
  // `image/png` under a `content:` one. An ending outside the table gives null for both.
  const isKnown = isContent(uri) || /^[\w.()%-]+$/.test(name);
  return (isKnown && MIME_TYPES[extname(name)]) || null;
}

/** Another app never replaces a file. It numbers the new one. */
function freePath(folder: string, name: string): string {
  const ending = extname(name);
  let path = join(folder, name);
  // The number goes before the ending: with `a.txt` and `a (1).txt` taken, the result is `a
  // (2).txt`. Nothing is created here, so the caller has to write the file before asking for
  // another path.
  for (let n = 1; fs.existsSync(path); n++) {
    path = join(folder, `${basename(name, ending)} (${n})${ending}`);
  }
  return path;
}

/**
 * The address is mutable, because a move changes it in place. Nothing is cached beside it, so
 * subclasses see the disk as it is at each call.
 */
class Entry {
  constructor(public uri: string) {}
  validatePath() {}
  delete() {
    fs.rmSync(pathOf(this.uri), { recursive: true });
  }
  copySync(to: Entry, options?: CreateOptions) {
    fs.cpSync(pathOf(this.uri), this.#targetPath(to, options), { recursive: true });
  }
  moveSync(to: Entry, options?: CreateOptions) {
    // The target must be worked out before the rename, since it may take its last part from the
    // old address. Afterwards this object follows the file to its new place, while `to` keeps its
    // own address.
    const target = this.#targetPath(to, options);
    fs.renameSync(pathOf(this.uri), target);
    this.uri = pathToFileURL(target).href;
  }
  async copy(to: Entry, options?: CreateOptions) {
    this.copySync(to, options);
  }
  async move(to: Entry, options?: CreateOptions) {
    this.moveSync(to, options);
  }
  #targetPath(to: Entry, options?: CreateOptions) {
    const isIntoFolder = statOf(to.uri)?.isDirectory();
    // Moving `/a/x.txt` to the existing folder `/b` gives `/b/x.txt`. If `/b` is not a folder, the
    // empty second part leaves `/b` itself as the target, which renames the entry.
    const target = join(pathOf(to.uri), isIntoFolder ? basename(pathOf(this.uri)) : '');
    // The check is on the final path, so an existing destination folder is no obstacle unless it
    // already holds an entry of that name.
    if (fs.existsSync(target) && !options?.overwrite) throw new Error('Destination already exists');
    return target;
  }
}

class FileSystemDirectory extends Entry {
  get exists() {
    return statOf(this.uri)?.isDirectory() ?? false;
  }
  create({ intermediates, idempotent }: CreateOptions = {}) {
    if (isContent(this.uri))
      throw new Error("Directory.create doesn't work with content addresses");
    if (this.exists && !idempotent) throw new Error('Directory already exists');
    // With `idempotent`, an existing folder is left alone, contents included. Without
    // `intermediates`, a missing parent makes `mkdirSync` throw.
    if (!this.exists) fs.mkdirSync(pathOf(this.uri), { recursive: intermediates });
  }
  createFile(name: string) {
    const path = freePath(pathOf(this.uri), name);
    fs.writeFileSync(path, '');
    const { href } = pathToFileURL(path);
    // The new file keeps the kind of address that its folder has, so a file made in a picked
    // folder is still subject to the `content:` limits.
    return new FileSystemFile(isContent(this.uri) ? contentUriOf(href) : href);
  }
  listAsRecords() {
    const path = pathOf(this.uri);
    return fs.readdirSync(path, { withFileTypes: true }).map((entry) => {
      const { href } = pathToFileURL(join(path, entry.name));
      return {
        isDirectory: entry.isDirectory(),
        uri: isContent(this.uri) ? contentUriOf(href) : href,
      };
    });
  }
}

class FileSystemFile extends Entry {
  get exists() {
    return statOf(this.uri)?.isFile() ?? false;
  }
  get size() {
    return statOf(this.uri)?.size ?? null;
  }
  get type() {
    return typeOf(this.uri);
  }
  get lastModified() {
    return statOf(this.uri)?.mtimeMs ?? null;
  }
  get contentUri() {
    return contentUriOf(this.uri);
  }
  create({ intermediates, overwrite }: CreateOptions = {}) {
    if (isContent(this.uri)) throw new Error("File.create doesn't work with content addresses");
    if (intermediates) fs.mkdirSync(dirname(pathOf(this.uri)), { recursive: true });
    // The flag `wx` makes the write fail if the file exists, whereas `w` empties it.
    fs.writeFileSync(pathOf(this.uri), '', { flag: overwrite ? 'w' : 'wx' });
  }
  write(content: string | Uint8Array, options?: { encoding?: BufferEncoding; append?: boolean }) {
    // Without `append` the old content is replaced. Both flags create a missing file, but not a
    // missing folder.
    const flag = options?.append ? 'a' : 'w';
    fs.writeFileSync(pathOf(this.uri), content, { encoding: options?.encoding, flag });
  }
  bytesSync() {
    return new Uint8Array(fs.readFileSync(pathOf(this.uri)));
  }
  textSync() {
    return fs.readFileSync(pathOf(this.uri), 'utf8');
  }
  async bytes() {
    // On Android no request begins until the other app has answered.
    if (isContent(this.uri)) throw new Error('File.bytes on a file of another app blocks this one');
    return this.bytesSync();
  }
  async text() {
    return this.textSync();
  }
  async base64() {
    return fs.readFileSync(pathOf(this.uri), 'base64');
  }
  /**
   * The default depends on the address because `rw` is refused for `content:`; without it, a bare
   * `open()` on such a file would throw.
   */
  open(mode: Mode = isContent(this.uri) ? 'r' : 'rw') {
    if (isContent(this.uri) && mode === 'rw') throw new Error(`Unsupported file mode: '${mode}'`);
    return new FileHandle(pathOf(this.uri), mode);
  }
}

/** To read, to write, or both; `wa` appends and `wt` truncates. */
type Mode = 'r' | 'w' | 'wa' | 'wt' | 'rw';

const { O_CREAT, O_RDONLY, O_RDWR, O_TRUNC } = fs.constants;

class FileHandle {
  offset: number;
  readonly #descriptor: number;

  constructor(
    path: string,
    private readonly mode: Mode,
  ) {
    // Only `wt` empties the file. In mode `w`, writing 3 bytes over a file of 10 leaves the last 7
    // in place. Mode `r` lacks `O_CREAT`, so a missing file throws.
    const flags = mode === 'r' ? O_RDONLY : O_RDWR | O_CREAT | (mode === 'wt' ? O_TRUNC : 0);
    this.#descriptor = fs.openSync(path, flags);
    // `size` asks the open descriptor, so this has to follow `openSync`. Appending rests on this
    // starting offset alone: after a caller sets `offset`, `wa` writes there.
    this.offset = mode === 'wa' ? this.size : 0;
  }
  get size() {
    return fs.fstatSync(this.#descriptor).size;
  }
  readBytes(length: number) {
    if (!this.mode.startsWith('r')) throw new Error('Cannot read. File opened in write-only mode.');
    const bytes = new Uint8Array(length);
    // The read may be shorter than asked. With 4 bytes left and a length of 10, `count` is 4, the
    // offset moves by 4 and the slice drops the 6 unused zeros. At the end of the file the result
    // is empty.
    const count = fs.readSync(this.#descriptor, bytes, 0, length, this.offset);
    this.offset += count;
    return bytes.slice(0, count);
  }
  writeBytes(bytes: Uint8Array) {
    if (this.mode === 'r') throw new Error('Cannot write. File opened in read-only mode.');
    this.offset += fs.writeSync(this.#descriptor, bytes, 0, bytes.length, this.offset);
  }
  close() {
    fs.closeSync(this.#descriptor);
  }
}

function createTransfers(host: Host) {
  class FileSystemUploadTask extends SharedObject {
    #cancelled = new AbortController();

    async start(url: string, file: FileSystemFile, { httpMethod, headers }: TransferOptions) {
      // The controller belongs to the task, so a cancel before `start` also aborts the request,
      // and a cancelled task cannot be started again.
      const { signal } = this.#cancelled;
      const request = new Request(url, {
        method: httpMethod,
        headers,
        body: file.bytesSync(),
        signal,
      });
      const response = await host.fetch(request);
      const body = await response.text();
      return { status: response.status, headers: Object.fromEntries(response.headers), body };
    }
    cancel() {
      this.#cancelled.abort();
    }
  }

  async function downloadFileAsync(url: string, to: FileSystemFile, options?: TransferOptions) {
    const response = await host.fetch(new Request(url, { headers: options?.headers }));
    // Thrown before anything is written, so an error status leaves an existing target file
    // untouched. An upload, in contrast, returns its status whatever it is.
    if (!response.ok) throw new Error(`Unable to download: status ${response.status}`);
    to.write(new Uint8Array(await response.arrayBuffer()));
    return to.uri;
  }

  return { FileSystemUploadTask, FileSystemDownloadTask: SharedObject, downloadFileAsync };
}

const foldersOf = ({ storage }: Host) => ({
  documentDirectory: pathToFileURL(`${storage}/files/`).href,
  cacheDirectory: pathToFileURL(`${storage}/cache/`).href,
  bundleDirectory: 'asset://',
});

export const fileSystem = standIn({
  /** The address of the folder that the user picks; null cancels the picker. */
  state: () => ({ pickedFolder: null as string | null }),
  install: (host, state) => ({
    expo: {
      FileSystem: {
        ...createTransfers(host),
        ...foldersOf(host),
        FileSystemFile,
        FileSystemDirectory,
        availableDiskSpace: 8 * 1024 ** 3,
        info(uri: string) {
          const stat = statOf(uri);
          // For a missing entry `isDirectory` is null, not false; `getInfoAsync` below answers
          // false instead.
          return { exists: Boolean(stat), isDirectory: stat?.isDirectory() ?? null };
        },
        async pickDirectoryAsync() {
          await otherApp(host, () => {});
          // `pickedFolder` is read after the wait, so a value set while the picker is open still
          // counts. It is a `file:` address, wrapped here so that the folder behaves as another
          // app's.
          if (state.pickedFolder) return new FileSystemDirectory(contentUriOf(state.pickedFolder));
          const error = new Error('The file picker was cancelled by the user');
          throw Object.assign(error, { code: 'ERR_PICKER_CANCELLED' });
        },
      },
      // The older half of the library.
      ExponentFileSystem: {
        ...foldersOf(host),
        readDirectoryAsync: async (uri: string) => fs.readdirSync(pathOf(uri)),
        async getInfoAsync(uri: string) {
          const stat = statOf(uri);
          if (!stat) return { exists: false, isDirectory: false };
          // Node gives milliseconds and this module answers in seconds: 1500 becomes 1.5.
          // `lastModified` above stays in milliseconds.
          const [isDirectory, modificationTime] = [stat.isDirectory(), stat.mtimeMs / 1000];
          return { exists: true, isDirectory, uri, size: stat.size, modificationTime };
        },
        async readSAFDirectoryAsync(uri: string) {
          if (!isContent(uri)) throw new Error(`Not a Storage Access Framework URI: ${uri}`);
          return new FileSystemDirectory(uri).listAsRecords().map((entry) => entry.uri);
        },
      },
    },
  }),
});
