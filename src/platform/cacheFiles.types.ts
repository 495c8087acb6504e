/**
 * Short-lived files in the app's cache. `localAddresses.read` gives a whole file's bytes.
 * Paths start with `cache/`, as in `files`. A file's address works in views, players and uploads.
 */
import type { FileEntry } from './files.types';

export interface LocalFile {
  uri: string;
  name: string;
  /** Bytes. */
  size: number;
}

export interface RemoteSource {
  uri: string;
  headers: Record<string, string>;
}

/** Every operation that makes a file creates missing folders and replaces an existing file. */
export interface CacheFiles {
  write(path: string, bytes: Uint8Array): Promise<LocalFile>;
  /** For files too large for memory. When `fill` fails, the caller removes the unfinished file. */
  writeInPieces(
    path: string,
    fill: (append: (bytes: Uint8Array) => void) => Promise<void>,
  ): Promise<LocalFile>;
  /** `read` gives the next `length` bytes, or fewer at the end of the file. */
  readInPieces<Result>(
    uri: string,
    consume: (read: (length: number) => Promise<Uint8Array>) => Promise<Result>,
  ): Promise<Result>;
  copy(uri: string, path: string): Promise<LocalFile>;
  move(uri: string, path: string): Promise<LocalFile>;
  download(source: RemoteSource, path: string, signal?: AbortSignal): Promise<LocalFile>;
  /** The first `length` bytes, or fewer for a shorter file. */
  readStart(uri: string, length: number): Promise<Uint8Array>;
  /** Null when the file is missing or unreadable. `type` is empty when it is unknown. */
  info(uri: string): { size: number; type: string } | null;
  /** The resolved path, or null for an address outside the cache. */
  pathOf(uri: string): string | null;
  /** Empty for a missing folder. */
  list(folder: string): Promise<(FileEntry & { uri: string })[]>;
  /** Removes a file or a whole folder; a missing one is no failure. */
  remove(path: string): Promise<void>;
}
