/**
 * An HTTP request with timeouts: one for the headers and a longer one for the body. A file may take
 * as long as it needs, unless no more of it arrives. Failures become the app's error types, and every
 * response is passed to the maintenance detection.
 */
import {
  abortError,
  BodyParseError,
  isAbortError,
  isUnanswered,
  NetworkError,
  timeoutError,
} from '#/base/errors';
import { fromUtf8 } from '#/crypto/bytes';
import { maintenanceRevision, noteResponse } from '#/net/notices/maintenance';
import { http } from '#/platform/http';
import type { Fetch } from '#/platform/http.types';
import { wholeBody } from '#/platform/wholeBody';
import { reasonOf } from './linkedSignal';
import { noteAnswer, noteLostAnswer } from './lostAnswers';

export interface TimedRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit;
  signal?: AbortSignal;
  /** Until the headers; the body then has three times that, at least a minute. */
  timeoutMs?: number;
}

/** A response whose headers have arrived. Reading its body is subject to the timeout too. */
export interface TimedResponse {
  readonly status: number;
  readonly ok: boolean;
  readonly statusText: string;
  readonly headers: Headers;
  /** For streaming reads. The stream fails when the time is up. */
  readonly body: ReadableStream<Uint8Array> | null;
  json(): Promise<unknown>;
  text(): Promise<string>;
  /** For files. `onProgress` is called at the start and whenever a part has arrived. */
  bytes(onProgress?: () => void): Promise<Uint8Array>;
}

const ANSWER_MS = 20_000;
const LEAST_BODY_MS = 60_000;
/** A file is given up when nothing more of it has arrived for this long. */
const STALLED_MS = 60_000;

/**
 * The phone's client returns a truncated text without an error. An answer that is labelled as JSON
 * and doesn't parse therefore counts as a lost connection; a proxy's error page has another type.
 */
function parse(text: string, headers: Headers): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    const isCutOff = headers.get('Content-Type')?.includes('json');
    throw isCutOff
      ? new NetworkError('the answer broke off')
      : new BodyParseError((error as Error).message);
  }
}

/** Aborts the request when it times out or when the caller cancels it. */
function createLimits(timeoutMs: number, caller?: AbortSignal) {
  const transfer = new AbortController();
  let timedOut = false;
  let failRead: ((error: unknown) => void) | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const finish = () => {
    clearTimeout(timer);
    caller?.removeEventListener('abort', cancel);
  };
  const end = (reason: unknown) => {
    transfer.abort(reason);
    failRead?.(reason);
    finish();
  };
  const expire = () => {
    timedOut = true;
    end(timeoutError());
  };
  const cancel = () => end(caller ? reasonOf(caller, 'Aborted') : abortError('Aborted'));
  const arm = (ms: number) => {
    clearTimeout(timer);
    if (!transfer.signal.aborted) timer = setTimeout(expire, ms);
  };

  const failure = (error: unknown): unknown => {
    if (timedOut) return timeoutError();
    if (caller?.aborted || isAbortError(error)) return error;
    if (error instanceof NetworkError || error instanceof BodyParseError) return error;
    const message = error instanceof Error ? error.message : '';
    return Object.assign(new NetworkError(message || undefined), { cause: error });
  };

  arm(timeoutMs);
  if (caller?.aborted) cancel();
  else caller?.addEventListener('abort', cancel, { once: true });

  return {
    signal: transfer.signal,
    arm,
    finish,
    /** Runs one step of the transfer. The last step clears the timer and the abort listener. */
    async run<T>(step: () => Promise<T>, isLast: boolean): Promise<T> {
      if (timedOut) throw timeoutError();
      try {
        const interrupted = new Promise<never>((_, reject) => {
          failRead = reject;
        });
        const result = await Promise.race([step(), interrupted]);
        if (isLast) finish();
        return result;
      } catch (error) {
        finish();
        const reason = failure(error);
        if (isUnanswered(reason)) noteLostAnswer();
        throw reason;
      } finally {
        failRead = undefined;
      }
    },
  };
}

export async function fetchT(
  url: string,
  { timeoutMs = ANSWER_MS, signal: caller, ...request }: TimedRequest = {},
  transport: Fetch = http.fetch,
): Promise<TimedResponse> {
  const limits = createLimits(timeoutMs, caller);
  const revision = maintenanceRevision();
  const response = await limits.run(
    () => transport(url, { ...request, cache: 'no-store', signal: limits.signal }),
    false,
  );
  noteResponse(url, response, revision);
  if (response.ok || response.status === 304) noteAnswer();
  if (response.status === 204 || response.status === 304) limits.finish();
  else limits.arm(Math.max(LEAST_BODY_MS, 3 * timeoutMs));

  return {
    status: response.status,
    ok: response.ok,
    statusText: response.statusText,
    headers: response.headers,
    body: response.body,
    json: async () => parse(await limits.run(() => response.text(), true), response.headers),
    // Read as bytes, because the phone's client reports a truncated body only there.
    text: async () =>
      fromUtf8(new Uint8Array(await limits.run(() => response.arrayBuffer(), true))),
    bytes(onProgress) {
      const noteProgress = () => {
        limits.arm(STALLED_MS);
        onProgress?.();
      };
      return limits.run(() => {
        noteProgress();
        return wholeBody(response, noteProgress);
      }, true);
    },
  };
}
