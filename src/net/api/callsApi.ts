/**
 * The API client for voice and video calls. Requests are cancelled when the account ends. Starting
 * a call is idempotent, so a retry after a lost response doesn't start a second one.
 */
import { ApiError, isTimeout, NetworkError } from '#/base/errors';
import { newRequestId, type UserId } from '#/base/ids';
import { backoff, sleep } from '#/base/retry';
import { checkList } from '#/model/checks/members';
import {
  type Caller,
  type Connection,
  createAccountRequests,
  type Memo,
} from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import { path, query } from '#/net/http/path';
import type {
  AccountSession,
  ActiveCall,
  CallRecord,
  CallRoomAccess,
  CallsApi,
  IceSettings,
  SignalBatch,
} from '#/net/types';
import { checkedLogEntry } from './checkedAnswers';

export interface CallsConnection
  extends Pick<Connection, 'baseUrl' | 'getAccessToken' | 'answers'> {
  /**
   * A function and not a value, so that `signedIn` sees the account of the moment rather than the
   * one at creation.
   */
  session(): AccountSession;
}

const ANSWER_MS = 15_000;
const MAX_RETRIES = 2;

/**
 * A lost or late answer leaves open whether the call was placed, and a 5xx may pass. Any other
 * status, such as 400 or 429, is final here and goes straight to the caller.
 */
const mayRetryStart = (error: unknown) =>
  error instanceof NetworkError ||
  isTimeout(error) ||
  (error instanceof ApiError && error.status >= 500);

/** `memoOf` provides the cached response for requests that may be answered with 304. */
function callOperations({ json }: Caller, memoOf: (url: string) => Memo) {
  const call = (id: string) => path`/v1/calls/${id}`;
  const get = <T>(url: string, signal?: AbortSignal) =>
    json<T>('GET', url, { signal, memo: memoOf(url) });
  const post = <T>(url: string, body?: unknown, signal?: AbortSignal) =>
    json<T>('POST', url, { body, signal });
  return {
    post,
    active: async (signal?: AbortSignal) => get<ActiveCall>('/v1/calls/active', signal),
    // Because these methods are `async`, an error thrown while the path is built also arrives as a
    // rejection, so callers need only one way to handle failure.
    get: async (id: string, signal?: AbortSignal) => get<CallRecord>(call(id), signal),
    accept: async (id: string, p2p?: boolean) =>
      post<CallRecord>(`${call(id)}/accept`, p2p ? { p2p: true } : undefined),
    decline: async (id: string) => post<CallRecord>(`${call(id)}/decline`),
    invite: async (id: string, userId: UserId) =>
      post<CallRecord>(`${call(id)}/invite`, { userId }),
    async end(id: string, all?: boolean, connectFailed?: boolean) {
      // `all` takes precedence: if both flags are set, only `?all=true` is sent and the failed
      // connection isn't reported.
      const how = all ? '?all=true' : connectFailed ? '?reason=connect_failed' : '';
      return post<CallRecord>(`${call(id)}/end${how}`);
    },
    ice: async (id: string, signal?: AbortSignal) => get<IceSettings>(`${call(id)}/ice`, signal),
    signal: async (id: string, kind: string, data?: unknown, signal?: AbortSignal) =>
      post<void>(`${call(id)}/signal`, { kind, data }, signal),
    signals: async (id: string, after: number, signal?: AbortSignal) =>
      get<SignalBatch>(`${call(id)}/signals${query({ after })}`, signal),
    ping: async (id: string, report?: unknown, signal?: AbortSignal) =>
      post<void>(`${call(id)}/ping`, report, signal),
    fallback: async (id: string, signal?: AbortSignal) =>
      post<CallRecord>(`${call(id)}/fallback`, undefined, signal),
    token: async (id: string, signal?: AbortSignal, isResume?: boolean) =>
      post<CallRoomAccess>(`${call(id)}/token${isResume ? '?resume=1' : ''}`, undefined, signal),
    // An unchanged log must come back as the same array. A `map` or spread added to this chain
    // would make a new one for each request and break that.
    history: async (signal?: AbortSignal) =>
      checkList(listIn(await get('/v1/calls/history', signal), 'calls'), checkedLogEntry),
    forget: async (id: string) => json<void>('DELETE', path`/v1/calls/history/${id}`),
    clearHistory: async () => json<void>('DELETE', '/v1/calls/history'),
  };
}

/**
 * The plain methods share one set of operations that is bound to no particular account, while
 * `start` and the sessions bind to the account they find when they are called. All of them use the
 * same memos. The user argument is ignored except in `historySession`.
 */
export function createCallsApi(connection: CallsConnection): CallsApi {
  const requests = createAccountRequests({ ...connection, answerMs: ANSWER_MS, waitsOn: [429] });
  let memos = new Map<string, Memo>();
  // Requests for the same URL get the same memo object. With a new one each time there would be no
  // earlier answer to return on a 304.
  const memoOf = (url: string): Memo => {
    const memo = memos.get(url) ?? { keepsOld: true };
    memos.set(url, memo);
    return memo;
  };
  const boundTo = (account?: AbortSignal) => callOperations(requests.bind(account), memoOf);
  const calls = boundTo();

  return {
    async start(_user, calleeIds, mode, { p2p, conversationId } = {}) {
      // The account is taken once, before the first attempt, and also passed to the pause, so that
      // a retry can't place the call for an account that signed in meanwhile.
      const account = requests.accountOf();
      const { post } = boundTo(account);
      // Made outside the loop because all attempts must carry the same id; with a new one each
      // time, a retry after a lost response could start a second call.
      const requestId = newRequestId();
      // `p2p` is sent as true or not at all: `false` becomes `undefined`, which JSON leaves out.
      const body = { calleeIds, mode, p2p: p2p || undefined, conversationId, requestId };
      for (let retries = 0; ; retries++) {
        try {
          return await post<CallRecord>('/v1/calls', body);
        } catch (error) {
          // `retries` is 0 and 1 at the failures that may be followed by a pause, and 2 at the
          // third, which is thrown whatever its cause.
          if (retries >= MAX_RETRIES || !mayRetryStart(error)) throw error;
          await sleep(backoff(retries, 3000), account);
        }
      }
    },
    active: (_user, signal) => calls.active(signal),
    get: (_user, id, signal) => calls.get(id, signal),
    accept: (_user, id, options) => calls.accept(id, options?.p2p),
    decline: (_user, id) => calls.decline(id),
    invite: (_user, id, userId) => calls.invite(id, userId),
    end: (_user, id, all, connectFailed) => calls.end(id, all, connectFailed),
    ice: (_user, id, signal) => calls.ice(id, signal),
    signal: (_user, id, kind, data) => calls.signal(id, kind, data),
    signals: (_user, id, after, signal) => calls.signals(id, after, signal),
    ping: (_user, id, report) => calls.ping(id, report),
    fallback: (_user, id) => calls.fallback(id),
    token: (_user, id, signal, options) => calls.token(id, signal, options?.resume),
    history: (_user, signal) => calls.history(signal),
    forget: (_user, id) => calls.forget(id),
    clearHistory: () => calls.clearHistory(),

    historySession(userId) {
      // If `userId` is not the current account, the signal has already been aborted, so a view
      // opened too late fails instead of showing someone else's log.
      const signal = requests.accountOf(userId);
      return { signal, history: boundTo(signal).history };
    },
    tokenSession(_user, id) {
      const signal = requests.accountOf();
      const { token } = boundTo(signal);
      // `caller` cancels this one request, while `signal` ends whatever the session still does
      // when the account changes.
      return { signal, token: (caller, options) => token(id, caller, options?.resume) };
    },
    // Two signals limit these requests: the account's through the binding, and `lifetime` through
    // each call. Only the first is exposed, so a connection that merely ended isn't taken for a
    // change of account.
    p2pSession(lifetime) {
      const accountSignal = requests.accountOf();
      const own = boundTo(accountSignal);
      return {
        accountSignal,
        ice: (_user, id) => own.ice(id, lifetime),
        get: (_user, id) => own.get(id, lifetime),
        signal: (_user, id, kind, data) => own.signal(id, kind, data, lifetime),
        signals: (_user, id, after) => own.signals(id, after, lifetime),
        ping: (_user, id, report) => own.ping(id, report, lifetime),
        fallback: (_user, id) => own.fallback(id, lifetime),
      };
    },
    reset() {
      requests.scope.reset();
      // `memoOf` reads this variable at each request, so operations bound earlier use the new map
      // too. A request still under way keeps its old memo, which later requests can't reach.
      memos = new Map();
    },
    signedIn: () => Boolean(connection.session().userId),
  };
}
