/** Downloads media from the server, in full or only the beginning for a preview. */
import { fileKeyOf } from '#/crypto/fileKeys';
import { E2EE_FILE_OVERHEAD, E2EE_MAX_FILE, openFile } from '#/crypto/sealedFile';
import type { AccountOperation } from '#/net/http/accountRequests';
import { linkSignals } from '#/net/http/linkedSignal';
import { noteLostAnswer } from '#/net/http/lostAnswers';
import { path } from '#/net/http/path';
import { plainRefusal } from '#/net/http/refusal';
import type { Fetch } from '#/platform/http.types';
import { readPreviewPrefix } from './previewPrefix';

export interface Content {
  type: string;
  bytes: Uint8Array;
}

interface PreviewRequest {
  limit: number;
  /** Whether the beginning of a longer file is useful to the caller. */
  prefixAllowed: boolean;
  stored?: Uint8Array;
  stream?: Fetch;
}

const PREVIEW_MS = 60_000;

export const mediaPath = (id: string) => path`/v1/media/${id}`;

/** As the server stores it: still sealed in encrypted chats. `onProgress` gets its whole size. */
export async function download(
  operation: AccountOperation,
  id: string,
  timeoutMs: number,
  onProgress: (size: number) => void,
): Promise<Content> {
  const response = await operation.fetch(mediaPath(id), { timeoutMs });
  if (!response.ok) throw plainRefusal(response);
  const size = Number(response.headers.get('Content-Length'));
  const bytes = await response.bytes(() => onProgress(size));
  const type = response.headers.get('Content-Type')?.split(';')[0]?.trim();
  return { type: type || 'application/octet-stream', bytes };
}

/** Reads at most `limit` + 1 raw bytes. With `whole`, a longer file gives null. */
async function readStart(
  operation: AccountOperation,
  id: string,
  limit: number,
  whole: boolean,
  stream?: Fetch,
) {
  const transfer = linkSignals(operation.signal);
  const timer = setTimeout(() => {
    noteLostAnswer();
    transfer.abort(new Error('preview download timed out'));
  }, PREVIEW_MS);
  try {
    const response = await operation.fetch(mediaPath(id), {
      headers: { Range: `bytes=0-${limit}` },
      signal: transfer.signal,
      transport: stream,
    });
    if (!response.ok) throw plainRefusal(response);
    return await readPreviewPrefix(response, limit + 1, transfer.signal, whole);
  } finally {
    clearTimeout(timer);
    transfer.close();
    transfer.abort(undefined);
  }
}

/** The first `limit` + 1 decrypted bytes, taken from `stored` if the device has the file. */
export async function previewBytes(
  operation: AccountOperation,
  id: string,
  { limit, prefixAllowed, stored, stream }: PreviewRequest,
): Promise<Uint8Array | null> {
  let bytes = stored ?? null;
  operation.check();
  if (!bytes) {
    const file = fileKeyOf(id);
    // An encrypted file can only be decrypted in full.
    const most = prefixAllowed ? E2EE_MAX_FILE : Math.min(limit, E2EE_MAX_FILE);
    const budget = file ? most + E2EE_FILE_OVERHEAD : limit;
    bytes = await readStart(operation, id, budget, Boolean(file) || !prefixAllowed, stream);
    operation.check();
    if (bytes && file) bytes = openFile(bytes, file.key);
  }
  if (!bytes || (!prefixAllowed && bytes.length > limit)) return null;
  return bytes.subarray(0, limit + 1);
}
