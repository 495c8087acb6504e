/**
 * The browser's cache folder, kept in memory. A file's address is an object address, which is
 * revoked when the file is removed.
 */
import type { CacheFiles, LocalFile } from './cacheFiles.types';

interface Entry {
  path: string;
  blob: Blob;
  modified: number;
}

const byUri = new Map<string, Entry>();
let lastAdopted = 0;

function blobAt(uri: string): Blob {
  const entry = byUri.get(uri);
  if (!entry) throw new Error('no such file');
  return entry.blob;
}

function remove(path: string): void {
  for (const [uri, entry] of byUri) {
    if (entry.path !== path && !entry.path.startsWith(`${path}/`)) continue;
    byUri.delete(uri);
    URL.revokeObjectURL(uri);
  }
}

export function putBlob(path: string, blob: Blob): LocalFile {
  const names = path.split('/');
  if (names[0] !== 'cache' || names.includes('..')) throw new Error(`not a cache path: ${path}`);
  remove(path);
  const uri = URL.createObjectURL(blob);
  byUri.set(uri, { path, blob, modified: Date.now() });
  return { uri, name: names.at(-1) ?? '', size: blob.size };
}

/** Stores what a picker or recorder produced under a new name in the folder. */
export const adoptBlob = (folder: string, blob: Blob): LocalFile =>
  putBlob(`cache/${folder}/${++lastAdopted}`, blob);

export const cacheFiles: CacheFiles = {
  write: async (path, bytes) => putBlob(path, new Blob([bytes as BlobPart])),
  async writeInPieces(path, fill) {
    // The browser can move blobs to disk, which it can't do with arrays.
    const pieces: Blob[] = [];
    await fill((bytes) => void pieces.push(new Blob([bytes as BlobPart])));
    return putBlob(path, new Blob(pieces));
  },
  async readInPieces(uri, consume) {
    const blob = blobAt(uri);
    let offset = 0;
    return consume(async (length) => {
      const piece = blob.slice(offset, offset + length);
      offset += piece.size;
      return new Uint8Array(await piece.arrayBuffer());
    });
  },
  copy: async (uri, path) => putBlob(path, blobAt(uri)),
  async move(uri, path) {
    const blob = blobAt(uri);
    remove(byUri.get(uri)!.path);
    return putBlob(path, blob);
  },
  async download({ uri, headers }, path, signal) {
    const response = await fetch(uri, { headers, signal, cache: 'no-store' });
    if (!response.ok) throw new Error(`download failed with status ${response.status}`);
    // Dropping the type keeps a sender's HTML or SVG from ever running under this page's origin.
    return putBlob(path, (await response.blob()).slice());
  },
  readStart: async (uri, length) =>
    new Uint8Array(await blobAt(uri).slice(0, length).arrayBuffer()),
  info(uri) {
    const blob = byUri.get(uri)?.blob;
    return blob ? { size: blob.size, type: blob.type } : null;
  },
  pathOf: (uri) => byUri.get(uri)?.path ?? null,
  async list(folder) {
    const children = new Map<string, Awaited<ReturnType<CacheFiles['list']>>[number]>();
    for (const [uri, { path, blob, modified }] of byUri) {
      if (!path.startsWith(`${folder}/`)) continue;
      const [name = '', ...rest] = path.slice(folder.length + 1).split('/');
      const isFolder = rest.length > 0;
      const details = isFolder ? { uri: '', size: 0 } : { uri, size: blob.size };
      children.set(name, { name, modified, folder: isFolder, ...details });
    }
    return [...children.values()];
  },
  remove: async (path) => remove(path),
};
