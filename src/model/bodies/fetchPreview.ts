/**
 * Reads the head of a linked page straight from its own site, without cookies or sign-in. Never
 * fails: whatever goes wrong, the message goes out without a preview.
 */

import { parseLink } from '#/model/text/links';
import type { Fetch } from '#/platform/http.types';
import { type FetchedPreview, previewTarget } from './linkPreview';
import { readPageHead } from './pageHead';

/** Bytes of a page at most. */
export const PREVIEW_READ = 200_000;
const MAX_EMPTY_CHUNKS = 16;
const HTML = /^(?:text\/html|application\/xhtml\+xml)(?!\w)/i;

export async function fetchPreview(
  href: string,
  fetch: Fetch,
  timeoutMs = 5000,
  signal?: AbortSignal,
): Promise<FetchedPreview | undefined> {
  const stop = new AbortController();
  const abort = () => stop.abort();
  const timer = setTimeout(abort, timeoutMs);
  signal?.addEventListener('abort', abort, { once: true });
  if (signal?.aborted) abort();
  try {
    const page = await untilAborted(readPage(href, fetch, stop.signal), stop.signal);
    return page === undefined ? undefined : readPageHead(page, href);
  } catch {
    return undefined;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', abort);
    abort();
  }
}

/** Stops waiting on abort, so that a fetch that ignores its signal can't delay the message. */
function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T | undefined> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) resolve(undefined);
    signal.addEventListener('abort', () => resolve(undefined), { once: true });
    work.then(resolve, reject);
  });
}

async function readPage(href: string, fetch: Fetch, signal: AbortSignal) {
  if (signal.aborted) return undefined;
  const response = await fetch(href, {
    signal,
    credentials: 'omit',
    redirect: 'follow',
    headers: {
      Accept: 'text/html,application/xhtml+xml',
      Range: `bytes=0-${PREVIEW_READ - 1}`,
    },
  });
  const reader = response.body?.getReader();
  if (!reader) return undefined;
  // Always cancel the download, because the rest of the page isn't needed.
  // Cancelling fails only when the download has already failed.
  const cancel = () => void reader.cancel().catch(() => {});
  signal.addEventListener('abort', cancel, { once: true });
  if (signal.aborted) cancel();
  const isUsable =
    response.ok &&
    HTML.test(response.headers.get('Content-Type') ?? '') &&
    isPublicLink(response.url || href);
  if (!isUsable || signal.aborted) return undefined;
  const bytes = await readStart(reader);
  return bytes && new TextDecoder().decode(bytes).slice(0, PREVIEW_READ);
}

/** Redirects may end inside a local network. */
const isPublicLink = (address: string) =>
  parseLink(address) !== undefined && previewTarget(address) !== undefined;

async function readStart(reader: ReadableStreamDefaultReader<Uint8Array>) {
  const bytes = new Uint8Array(PREVIEW_READ);
  let length = 0;
  let emptyChunks = 0;
  while (length < PREVIEW_READ) {
    const { done, value } = await reader.read();
    if (done) break;
    if (value.length === 0 && ++emptyChunks === MAX_EMPTY_CHUNKS) return undefined;
    const part = value.subarray(0, PREVIEW_READ - length);
    bytes.set(part, length);
    length += part.length;
  }
  return bytes.subarray(0, length);
}
