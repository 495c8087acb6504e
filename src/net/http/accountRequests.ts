/**
 * Sends the chat client's requests. Each is bound to the signed-in account and checks it after
 * every await, so a response for an ended account has no effect. Retrying is left to the callers.
 */

import { ApiError, NetworkError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import type { Listeners } from '#/base/listeners';
import type { AccountSession } from '#/net/types';
import type { Fetch } from '#/platform/http.types';
import { abortedSignal } from './linkedSignal';
import { readRefusal, signInRequired } from './refusal';
import {
  accountEnded,
  createRequestScope,
  type RequestScope,
  type ScopedOperation,
} from './requestScope';
import { fetchT, type TimedRequest, type TimedResponse } from './timedFetch';

export interface Connection {
  /** Without a trailing slash. */
  baseUrl: string;
  getAccessToken(): Promise<string | null>;
  session?(): AccountSession;
  /** Absent: the server is not told which device asks. */
  deviceId?(): Promise<string>;
  /** The server refused the token. */
  onUnauthorized?(): void;
  /** Notified of each successful answer. The clients of one account share it. */
  answers?: Listeners;
  /** How long JSON requests wait for their answer. */
  answerMs?: number;
  /** The refusals whose Retry-After counts; null for all. */
  waitsOn?: number[] | null;
  fetch?: Fetch;
}

/** The last response and its ETag, reused while the server answers 304. */
export interface Memo {
  tag?: string;
  answer?: unknown;
  /** A response without an ETag leaves the cached one in place. */
  keepsOld?: boolean;
}

export interface JsonOptions {
  body?: unknown;
  signal?: AbortSignal;
  memo?: Memo;
}

export interface RawRequest extends Omit<TimedRequest, 'signal'> {
  withDevice?: boolean;
  signal?: AbortSignal;
  transport?: Fetch;
}

/** A multi-step operation for one account, with one cancellation scope. */
export interface AccountOperation extends ScopedOperation {
  /** Fails when nobody is signed in. */
  token(): Promise<string>;
  fetch(path: string, request?: RawRequest): Promise<TimedResponse>;
}

/** Bound to one account, or to the one signed in at the time of each call. */
export interface Caller {
  json<T>(method: string, path: string, options?: JsonOptions): Promise<T>;
  run<T>(
    signal: AbortSignal | undefined,
    work: (operation: AccountOperation) => Promise<T>,
  ): Promise<T>;
}

export interface AccountRequests {
  readonly scope: RequestScope;
  bind(scopeSignal?: AbortSignal): Caller;
  /** The account's signal. It is already aborted if a different user is signed in. */
  accountOf(userId?: UserId): AbortSignal;
  /** Milliseconds since the epoch by the server's clock. */
  serverNow(): number | null;
}

const JSON_WAITS = [429, 503];

/**
 * A failed renewal of the token is no answer to the request that needed it: callers would take its
 * 403 or 404 for the end of a chat, and would give up a change that waits to be sent. The sign-in
 * client keeps the wait itself, because it may end early.
 */
function tokenFailed(error: unknown): never {
  if (!(error instanceof ApiError)) throw error;
  if (error.isUnsent) throw new NetworkError(error.message);
  throw new ApiError(503, 'unavailable', error.message);
}

export function createAccountRequests(connection: Connection): AccountRequests {
  const { answerMs, waitsOn = JSON_WAITS } = connection;
  const scope = createRequestScope(connection.session);
  let clockOffset: number | undefined;

  function operationOf(scoped: ScopedOperation): AccountOperation {
    const token = async () => {
      const text = await connection.getAccessToken().catch(tokenFailed);
      scoped.check();
      if (!text) throw signInRequired();
      return text;
    };
    return {
      ...scoped,
      token,
      async fetch(path, { withDevice, transport, ...request } = {}) {
        const headers: Record<string, string> = {
          ...request.headers,
          Authorization: `Bearer ${await token()}`,
        };
        if (withDevice && connection.deviceId) {
          headers['X-Device'] = await connection.deviceId();
          scoped.check();
        }
        const url = connection.baseUrl + path;
        const whole = { signal: scoped.signal, ...request, headers };
        const response = await fetchT(url, whole, transport);
        scoped.check();
        if (response.ok || response.status === 304) connection.answers?.notify();
        return response;
      },
    };
  }

  function noteClock(response: TimedResponse) {
    const date = Date.parse(response.headers.get('Date') ?? '');
    if (!Number.isNaN(date)) clockOffset = date - Date.now();
  }

  async function json(
    operation: AccountOperation,
    method: string,
    path: string,
    { body, memo }: JsonOptions,
  ): Promise<unknown> {
    const response = await operation.fetch(path, {
      method,
      headers: {
        'Content-Type': 'application/json',
        ...(memo?.tag !== undefined && { 'If-None-Match': memo.tag }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      withDevice: true,
      timeoutMs: answerMs,
    });
    noteClock(response);
    if (response.status === 401) connection.onUnauthorized?.();
    if (response.status === 304 && memo?.answer !== undefined) return memo.answer;
    if (response.status === 204) return undefined;
    if (!response.ok) {
      const refusal = await readRefusal(response, { waitsOn });
      operation.check();
      throw refusal;
    }
    const answer = await response.json();
    operation.check();
    const tag = response.headers.get('ETag');
    if (memo && (tag || !memo.keepsOld)) {
      memo.tag = tag ?? undefined;
      memo.answer = tag ? answer : undefined;
    }
    return answer;
  }

  return {
    scope,
    accountOf(userId) {
      const current = scope.capture();
      const signedIn = connection.session?.().userId;
      return userId && signedIn && signedIn !== userId ? abortedSignal(accountEnded()) : current;
    },
    serverNow: () => (clockOffset === undefined ? null : Date.now() + clockOffset),
    bind(scopeSignal) {
      const run: Caller['run'] = async (signal, work) => {
        const scoped = scope.open(signal, scopeSignal);
        try {
          scoped.check();
          const result = await work(operationOf(scoped));
          scoped.check();
          return result;
        } finally {
          scoped.close();
        }
      };
      return {
        run,
        json: <T>(method: string, path: string, options: JsonOptions = {}) =>
          run(options.signal, (operation) => json(operation, method, path, options) as Promise<T>),
      };
    },
  };
}
