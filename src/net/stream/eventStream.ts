/**
 * Reads the server's event stream, whose events say what has changed. One connection runs until it
 * closes, goes idle or its account ends. Reconnecting is left to the caller.
 */

import type { ApiError } from '#/base/errors';
import { parseRecord } from '#/base/json';
import { retryAfterOf } from '#/base/retry';
import type { AccountOperation } from '#/net/http/accountRequests';
import { linkSignals } from '#/net/http/linkedSignal';
import { refusalFrom } from '#/net/http/refusal';
import type { StreamEvent } from '#/net/types';
import type { Fetch } from '#/platform/http.types';

export const STREAM_IDLE_MS = 45_000;
const CONNECT_MS = 20_000;
/** Characters; events have a few hundred. */
const MAX_BLOCK = 1024 * 1024;

/** This platform can't stream a response, so the caller must poll instead. */
export class StreamUnsupported extends Error {
  override name = 'StreamUnsupported';

  constructor() {
    super('streaming responses are not supported here');
  }
}

function dataOf(block: string): Record<string, unknown> {
  return parseRecord(/^data: ([^\n]*)/m.exec(block)?.[1]) ?? {};
}

const textOf = (value: unknown) =>
  value === undefined || typeof value === 'object' ? '' : String(value);

/** Returns null for a block that this app doesn't use. */
export function parseStreamBlock(block: string): StreamEvent | 'bye' | null {
  const name = /^event: (\w+)/m.exec(block)?.[1];
  switch (name) {
    case 'ready':
      return dataOf(block).callHistory === true ? 'ready_history' : 'ready';
    case 'sync':
    case 'call_history':
    case 'bye':
      return name;
    case 'conv': {
      const { c } = dataOf(block);
      return typeof c === 'string' && c ? { type: 'conv', conv: c } : null;
    }
    case 'typing': {
      const { c, u, on } = dataOf(block);
      if (typeof u !== 'string') return null;
      return { type: 'typing', conv: textOf(c), user: u, on: Boolean(on) };
    }
    case 'presence': {
      const { u, on, t } = dataOf(block);
      if (typeof u !== 'string') return null;
      const at = typeof t === 'number' ? { at: t } : {};
      return { type: 'presence', user: u, on: Boolean(on), ...at };
    }
    default:
      return null;
  }
}

/** Splits text into blocks at empty lines, buffering only the incomplete last block. */
export function createBlockReader() {
  let rest = '';
  return {
    *read(text: string): Generator<string> {
      // A separator may have been cut in two.
      let searchFrom = Math.max(0, rest.length - 1);
      const buffer = rest + text;
      let start = 0;
      for (;;) {
        const end = buffer.indexOf('\n\n', searchFrom);
        if (end < 0) break;
        yield buffer.slice(start, end);
        start = end + 2;
        searchFrom = start;
      }
      rest = buffer.slice(start);
    },
    heldLength: () => rest.length,
  };
}

export interface StreamOptions {
  baseUrl: string;
  fetch: Fetch;
  onUnauthorized?(): void;
  onEvent(event: StreamEvent): void;
}

async function refusalOf(response: Response): Promise<ApiError> {
  // A proxy's error page is not JSON; the status alone then describes the refusal.
  const answer = await response.json().catch(() => ({}));
  return refusalFrom(response.status, answer, response.statusText, retryAfterOf(response));
}

async function connect(
  operation: AccountOperation,
  { baseUrl, fetch, onUnauthorized }: StreamOptions,
  signal: AbortSignal,
  abort: (reason: unknown) => void,
): Promise<Response> {
  const token = await operation.token();
  let isUnanswered = false;
  const timer = setTimeout(() => {
    isUnanswered = true;
    abort(undefined);
  }, CONNECT_MS);
  try {
    const response = await fetch(`${baseUrl}/v1/events?scoped=1`, {
      headers: { Authorization: `Bearer ${token}`, Accept: 'text/event-stream' },
      cache: 'no-store',
      signal,
    }).catch((error) => {
      throw isUnanswered ? new Error('stream unanswered') : error;
    });
    operation.check();
    if (response.ok) return response;
    if (response.status === 401) onUnauthorized?.();
    const refusal = await refusalOf(response);
    operation.check();
    throw refusal;
  } finally {
    // Clear the timer only now, because the body of an error response may stall too.
    clearTimeout(timer);
  }
}

/** Reads the next chunk, or fails when the stream has been idle for too long. */
async function readOrIdle(reader: ReadableStreamDefaultReader<Uint8Array>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const idle = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('stream idle')), STREAM_IDLE_MS);
  });
  try {
    return await Promise.race([reader.read(), idle]);
  } finally {
    clearTimeout(timer);
  }
}

async function readEvents(
  operation: AccountOperation,
  reader: ReadableStreamDefaultReader<Uint8Array>,
  onEvent: (event: StreamEvent) => void,
) {
  const decoder = new TextDecoder();
  const blocks = createBlockReader();
  for (;;) {
    const { done, value } = await readOrIdle(reader);
    operation.check();
    if (done) return;
    for (const block of blocks.read(decoder.decode(value, { stream: true }))) {
      const event = parseStreamBlock(block);
      if (event === 'bye') return;
      operation.check();
      if (event) onEvent(event);
    }
    if (blocks.heldLength() > MAX_BLOCK) throw new Error('stream block too long');
  }
}

export async function runStream(operation: AccountOperation, options: StreamOptions) {
  const { signal, abort, close } = linkSignals(operation.signal);
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;
  try {
    const response = await connect(operation, options, signal, abort);
    if (!response.body) throw new StreamUnsupported();
    reader = response.body.getReader();
    await readEvents(operation, reader, options.onEvent);
  } finally {
    close();
    abort(undefined);
    // Cancelling fails only when the connection has already failed.
    reader?.cancel().catch(() => {});
    reader?.releaseLock();
  }
}
