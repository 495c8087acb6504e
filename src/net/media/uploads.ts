/**
 * Uploads files. When the server reports that the account's quota is used up, further uploads fail
 * locally until the time that the server named.
 */

import { ApiError, isAbortError, NetworkError } from '#/base/errors';
import { parseJson } from '#/base/json';
import { retryAfterOf } from '#/base/retry';
import { msLeft, type Wait, waitFor } from '#/base/wait';
import type { AccountOperation, Caller } from '#/net/http/accountRequests';
import { neededIn } from '#/net/http/answers';
import { path, query } from '#/net/http/path';
import { refusalFrom } from '#/net/http/refusal';
import type { RequestScope } from '#/net/http/requestScope';
import type { MediaApi, MediaRecord, OnProgress, UploadBody } from '#/net/types';
import type { Uploader } from '#/platform/http.types';
import { localAddresses } from '#/platform/localAddresses';

/**
 * The common result of both ways of sending, so refusalOf and the success check need not know
 * which one ran.
 */
interface Answer {
  status: number;
  headers: { get(name: string): string | null };
  answer: unknown;
  fallbackMessage: string;
}

/**
 * Blocks an account's uploads until the wait ends. The message is that of the server's refusal,
 * repeated in each local one.
 */
interface QuotaHold {
  wait: Wait;
  message: string;
}

/**
 * The timeout of an empty body; sendBytes adds time for the size on top.
 */
const LEAST_MS = 210_000;
/** The slowest upload speed that the timeout allows for. */
const BYTES_PER_SECOND = 40_000;

/**
 * Sends the file at a local address through the platform's uploader. A null result is passed on,
 * and the caller then sends the bytes itself.
 */
async function sendFile(
  upload: Uploader,
  url: string,
  uri: string,
  operation: AccountOperation,
  headers: Record<string, string>,
  onProgress?: OnProgress,
): Promise<Answer | null> {
  const { signal } = operation;
  const result = await upload(url, uri, headers, { signal, onProgress }).catch((error) => {
    // Aborts pass through unchanged, so that a cancelled upload isn't reported as a network
    // failure.
    if (signal.aborted || isAbortError(error)) throw error;
    const reason = (error as Error | undefined)?.message || 'upload';
    throw Object.assign(new NetworkError(`Network request failed: ${reason}`), { cause: error });
  });
  operation.check();
  // The lookup lowercases the name, so it finds only headers stored under lowercase keys. A body
  // that parses to nothing becomes an empty object.
  return (
    result && {
      status: result.status,
      headers: { get: (name) => result.headers[name.toLowerCase()] ?? null },
      answer: parseJson(result.body) ?? {},
      fallbackMessage: `HTTP ${result.status}`,
    }
  );
}

export const bytesOf = async (body: UploadBody): Promise<Uint8Array> =>
  'uri' in body ? localAddresses.read(body.uri) : body;

async function sendBytes(
  url: string,
  body: UploadBody,
  operation: AccountOperation,
  headers: Record<string, string>,
): Promise<Answer> {
  // The whole file is read into memory first, because its length sets the timeout.
  const bytes = await bytesOf(body);
  // For 4,000,000 bytes the timeout is 210,000 + 1000 * 100 = 310,000 ms. A started second counts
  // in full, so one byte gives 211,000 ms.
  const response = await operation.fetch(url, {
    method: 'POST',
    headers,
    body: bytes as BodyInit,
    timeoutMs: LEAST_MS + 1000 * Math.ceil(bytes.length / BYTES_PER_SECOND),
  });
  // An error response counts even without a readable body, but a truncated success doesn't.
  const answer = await response.json().catch((error) => {
    // For an error status the answer stays undefined, and refusalFrom still has the status and the
    // status text.
    if (response.ok) throw error;
  });
  return {
    status: response.status,
    headers: response.headers,
    answer,
    fallbackMessage: response.statusText,
  };
}

/**
 * The holds live in this closure, so every function returned from it shares them, whichever caller
 * it was made for.
 */
export function createUploads(baseUrl: string, scope: RequestScope, uploader?: Uploader | null) {
  /** By account: a new sign-in starts without a hold. */
  const holds = new WeakMap<AbortSignal, QuotaHold>();

  // Throws the same kind of error as the server's refusal, with the remaining seconds rounded up:
  // 1,200 ms left gives 2. A hold that has run out is deleted here.
  function checkHold(account: AbortSignal) {
    const hold = holds.get(account);
    if (!hold) return;
    const left = msLeft(hold.wait);
    if (left > 0) throw new ApiError(413, 'quota_exceeded', hold.message, Math.ceil(left / 1000));
    holds.delete(account);
  }

  // Returns the error for the caller to throw. A 429 gets a retry time too, but only a used-up
  // quota sets a hold.
  function refusalOf(account: AbortSignal, { status, headers, answer, fallbackMessage }: Answer) {
    const error = refusalFrom(status, answer, fallbackMessage);
    const isQuota = status === 413 && error.code === 'quota_exceeded';
    const retryAfter = isQuota || status === 429 ? retryAfterOf({ headers }) : undefined;
    if (retryAfter === undefined) return error;
    error.retryAfter = retryAfter;
    const wait = waitFor(retryAfter * 1000);
    // Uploads can overlap, so a refusal never shortens a hold: with 60 seconds left, a new one of
    // 30 changes neither the time nor the message.
    if (isQuota && msLeft(wait) > msLeft(holds.get(account)?.wait)) {
      holds.set(account, { wait, message: error.message });
    }
    return error;
  }

  return ({ run }: Caller): MediaApi['upload'] =>
    async (chat, body, name, signal, onProgress) =>
      run(signal, async (operation) => {
        const token = await operation.token();
        // Captured once before sending, so that a late refusal sets the hold on the account that
        // sent the file.
        const account = scope.capture();
        checkHold(account);
        const url = path`/v1/conversations/${chat}/media` + query({ name });
        const headers = { 'Content-Type': 'application/octet-stream' };
        let sent: Answer | null = null;
        if (uploader && 'uri' in body) {
          // The uploader works outside operation.fetch, so it needs the token and the full address
          // spelled out.
          const withToken = { ...headers, Authorization: `Bearer ${token}` };
          sent = await sendFile(
            uploader,
            baseUrl + url,
            body.uri,
            operation,
            withToken,
            onProgress,
          );
        }
        // Reached for bodies without a local address, without an uploader, or when the uploader
        // returned null. This path reports no progress.
        if (!sent) {
          // Another upload may have set a hold while the uploader was running.
          checkHold(account);
          sent = await sendBytes(url, body, operation, headers);
        }
        operation.check();
        if (sent.status < 200 || sent.status > 299) throw refusalOf(account, sent);
        // Without its id a message would go out without its file.
        neededIn<string>(sent.answer, 'id');
        return sent.answer as MediaRecord;
      });
}
