/**
 * The first bytes of an answer, for previews that never download a whole file. Reads at most
 * `limit` bytes and then cancels the transfer.
 */
import { reasonOf } from '#/net/http/linkedSignal';
import type { TimedResponse } from '#/net/http/timedFetch';

const FIRST_BUFFER = 65_536;
const MAX_EMPTY_CHUNKS = 32;

interface Plan {
  /** Exactly this many bytes must come; undefined when the server did not say. */
  expected?: number;
  /** The file exceeds the limit, which matters to callers who need all of it. */
  tooLong: boolean;
}

function planOf(response: TimedResponse, limit: number): Plan {
  const header = response.headers.get('content-length');
  const length = header === null || header.trim() === '' ? Number.NaN : Number(header);
  if (response.status !== 206) return { tooLong: length >= limit };

  const range = /^bytes 0-(\d+)\/(\d+)$/i.exec(response.headers.get('content-range') ?? '');
  if (!range) throw new Error('Invalid preview range');
  const expected = Number(range[1]) + 1;
  const total = Number(range[2]);
  if (!Number.isSafeInteger(total) || expected !== Math.min(total, limit)) {
    throw new Error('Incomplete preview range');
  }
  return { expected, tooLong: total >= limit || length >= limit };
}

function firstSize(response: TimedResponse, expected: number | undefined, limit: number) {
  if (expected !== undefined) return expected;
  const length = Number(response.headers.get('content-length') ?? Number.NaN);
  return Math.min(Number.isInteger(length) && length >= 0 ? length : FIRST_BUFFER, limit);
}

async function collect(
  next: () => Promise<ReadableStreamReadResult<Uint8Array>>,
  firstBuffer: number,
  limit: number,
) {
  let buffer = new Uint8Array(firstBuffer);
  let filled = 0;
  let emptyChunks = 0;
  while (filled < limit) {
    const { done, value } = await next();
    if (done) break;
    if (value.length === 0) {
      emptyChunks += 1;
      if (emptyChunks > MAX_EMPTY_CHUNKS) throw new Error('Preview stream did not make progress');
      continue;
    }
    emptyChunks = 0;
    const taken = value.subarray(0, limit - filled);
    const needed = filled + taken.length;
    if (needed > buffer.length) {
      const larger = new Uint8Array(Math.min(limit, Math.max(buffer.length * 2, needed)));
      larger.set(buffer.subarray(0, filled));
      buffer = larger;
    }
    buffer.set(taken, filled);
    filled = needed;
  }
  return buffer.subarray(0, filled);
}

/** Null when `wholeOnly` is asked for and the body has `limit` bytes or more. */
export async function readPreviewPrefix(
  response: TimedResponse,
  limit: number,
  signal: AbortSignal,
  wholeOnly: boolean,
): Promise<Uint8Array | null> {
  const cancelled = () => reasonOf(signal, 'Preview download cancelled');
  if (signal.aborted) throw cancelled();
  const { expected, tooLong } = planOf(response, limit);
  if (wholeOnly && tooLong) {
    // Cancelling fails only when the transfer has already failed.
    response.body?.cancel().catch(() => {});
    return null;
  }
  if (!response.body) {
    return response.headers.get('content-length') === '0' ? new Uint8Array() : null;
  }

  const reader = response.body.getReader();
  let stop = () => {};
  const stopped = new Promise<never>((_, reject) => {
    stop = () => reject(cancelled());
  });
  // Avoids an unhandled rejection when the abort comes while no read is waiting.
  stopped.catch(() => {});
  signal.addEventListener('abort', stop, { once: true });
  try {
    const bytes = await collect(
      () => Promise.race([reader.read(), stopped]),
      firstSize(response, expected, limit),
      limit,
    );
    if (signal.aborted) throw cancelled();
    if (expected !== undefined && bytes.length !== expected) {
      throw new Error('Incomplete preview body');
    }
    return wholeOnly && bytes.length >= limit ? null : bytes;
  } finally {
    signal.removeEventListener('abort', stop);
    // Not awaited, because a stalled transfer may never answer. A failed cancel changes nothing.
    reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}
