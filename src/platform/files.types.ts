/** Files of the app. Paths are `root/name`, for example `documents/servers.json`. */
export type Root = 'documents' | 'cache';

export interface FileEntry {
  name: string;
  size: number;
  /** Milliseconds since the epoch. */
  modified: number;
  folder: boolean;
}

export interface FileHandle {
  offset: number;
  readonly size: number;
  /** On disk when it returns. */
  writeBytes(bytes: Uint8Array): void;
  readBytes(length: number): Uint8Array;
  close(): void;
}

export interface Files {
  /** Null when there is no such file. In a browser only for what `writeText` wrote. */
  readTextSync(root: Root, name: string): string | null;
  writeText(root: Root, name: string, text: string): Promise<void>;
  /** Replaces the target. If the process dies midway, at least `from` is still complete. */
  move(root: Root, from: string, to: string): Promise<void>;
  read(path: string): Promise<Uint8Array | null>;
  write(path: string, bytes: Uint8Array): Promise<void>;
  /** Empty for a folder that is not there. */
  list(folder: string): Promise<FileEntry[]>;
  /**
   * The same for a folder of thousands of files, without blocking the app. A file that is written
   * or removed meanwhile may be in the list or not.
   */
  listInBackground(folder: string): Promise<FileEntry[]>;
  exists(path: string): boolean;
  /** Removes a file or a whole folder; succeeds if it doesn't exist. */
  remove(path: string): Promise<void>;
  makeFolder(path: string): Promise<void>;
  /** The `file:` address for native modules. Null in the browser. */
  uri: ((path: string) => string) | null;
  /** Random access to a file. Null in the browser. */
  open: ((path: string) => FileHandle) | null;
}
