/** expo-file-system on the phone's temporary folder. Transfers go to the local server. */
import * as fs from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { type Host, SharedObject, standIn } from '../harness/standIn';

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
export const pathOf = (uri: string) => fileURLToPath(uri.replace(CONTENT_PREFIX, 'file://'));

/** Puts a file on the phone, as a picker would: `addFile(phone, 'cache/a.png', bytes)`. */
export function addFile(phone: { storage: string }, name: string, content: Uint8Array | string) {
  const path = join(phone.storage, name);
  fs.mkdirSync(dirname(path), { recursive: true });
  fs.writeFileSync(path, content);
  return pathToFileURL(path).href;
}

const statOf = (uri: string) => fs.statSync(pathOf(uri), { throwIfNoEntry: false });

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
    const target = join(pathOf(to.uri), isIntoFolder ? basename(pathOf(this.uri)) : '');
    if (fs.existsSync(target) && !options?.overwrite) throw new Error('Destination already exists');
    return target;
  }
}

class FileSystemDirectory extends Entry {
  get exists() {
    return statOf(this.uri)?.isDirectory() ?? false;
  }
  create({ intermediates, idempotent }: CreateOptions = {}) {
    if (this.exists && !idempotent) throw new Error('Directory already exists');
    if (!this.exists) fs.mkdirSync(pathOf(this.uri), { recursive: intermediates });
  }
  createFile(name: string) {
    const file = new FileSystemFile(pathToFileURL(join(pathOf(this.uri), name)).href);
    file.create();
    return file;
  }
  listAsRecords() {
    const path = pathOf(this.uri);
    return fs.readdirSync(path, { withFileTypes: true }).map((entry) => ({
      isDirectory: entry.isDirectory(),
      uri: pathToFileURL(join(path, entry.name)).href,
    }));
  }
}

class FileSystemFile extends Entry {
  get exists() {
    return statOf(this.uri)?.isFile() ?? false;
  }
  get size() {
    return statOf(this.uri)?.size ?? 0;
  }
  get lastModified() {
    return statOf(this.uri)?.mtimeMs ?? null;
  }
  get contentUri() {
    return contentUriOf(this.uri);
  }
  create({ intermediates, overwrite }: CreateOptions = {}) {
    if (intermediates) fs.mkdirSync(dirname(pathOf(this.uri)), { recursive: true });
    fs.writeFileSync(pathOf(this.uri), '', { flag: overwrite ? 'w' : 'wx' });
  }
  write(content: string | Uint8Array, options?: { encoding?: BufferEncoding; append?: boolean }) {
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
    return this.bytesSync();
  }
  async text() {
    return this.textSync();
  }
  async base64() {
    return fs.readFileSync(pathOf(this.uri), 'base64');
  }
  open() {
    return new FileHandle(fs.openSync(pathOf(this.uri), 'r+'));
  }
}

class FileHandle {
  offset = 0;

  constructor(private readonly descriptor: number) {}
  get size() {
    return fs.fstatSync(this.descriptor).size;
  }
  readBytes(length: number) {
    const bytes = new Uint8Array(length);
    const count = fs.readSync(this.descriptor, bytes, 0, length, this.offset);
    this.offset += count;
    return bytes.slice(0, count);
  }
  writeBytes(bytes: Uint8Array) {
    this.offset += fs.writeSync(this.descriptor, bytes, 0, bytes.length, this.offset);
  }
  close() {
    fs.closeSync(this.descriptor);
  }
}

function createTransfers(host: Host) {
  class FileSystemUploadTask extends SharedObject {
    #cancelled = new AbortController();

    async start(url: string, file: FileSystemFile, { httpMethod, headers }: TransferOptions) {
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
    if (!response.ok) throw new Error(`Unable to download: status ${response.status}`);
    to.write(new Uint8Array(await response.arrayBuffer()));
    return to.uri;
  }

  return { FileSystemUploadTask, FileSystemDownloadTask: SharedObject, downloadFileAsync };
}

export const fileSystem = standIn({
  /** The address of the folder that the user picks; null cancels the picker. */
  state: () => ({ pickedFolder: null as string | null }),
  install: (host, state) => ({
    expo: {
      FileSystem: {
        ...createTransfers(host),
        FileSystemFile,
        FileSystemDirectory,
        documentDirectory: pathToFileURL(`${host.storage}/files/`).href,
        cacheDirectory: pathToFileURL(`${host.storage}/cache/`).href,
        availableDiskSpace: 8 * 1024 ** 3,
        info(uri: string) {
          const stat = statOf(uri);
          return { exists: Boolean(stat), isDirectory: stat?.isDirectory() ?? null };
        },
        async pickDirectoryAsync() {
          if (state.pickedFolder) return new FileSystemDirectory(state.pickedFolder);
          const error = new Error('The file picker was cancelled by the user');
          throw Object.assign(error, { code: 'ERR_PICKER_CANCELLED' });
        },
      },
    },
  }),
});
