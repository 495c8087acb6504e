/** Requests that transfer encrypted history between a user's devices and to new group members. */

import { retryAfterOf } from '#/base/retry';
import type { Caller } from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import { path, query } from '#/net/http/path';
import { plainRefusal, readRefusal } from '#/net/http/refusal';
import type {
  GroupHistoryCandidate,
  GroupHistoryShare,
  HistoryApi,
  HistoryTransfer,
} from '#/net/types';

/**
 * Three minutes for one part, in either direction.
 */
const PART_MS = 180_000;

export function historyRequests({ json, run }: Caller): HistoryApi {
  // Upload and download share this path and differ only in the method, so a part is read back
  // under the same id and number that it was stored under.
  const partOf = (id: string, part: number) => path`/v1/history-transfers/${id}/parts/${part}`;
  return {
    historyTransfers: async (signal) =>
      listIn<HistoryTransfer>(await json('GET', '/v1/history-transfers', { signal }), 'transfers'),
    // An absent or empty `requestId` sends no body at all, not an object with an empty member.
    historyAsk: async (signal, requestId) =>
      json('POST', '/v1/history-transfers', {
        body: requestId ? { requestId } : undefined,
        signal,
      }),
    historyTake: async (id, signal) =>
      json('POST', path`/v1/history-transfers/${id}/take`, { signal }),
    // Takes the number of parts, not their content; the bytes travel separately through
    // `historyPutPart`.
    historyReady: async (id, parts, signal) =>
      json('POST', path`/v1/history-transfers/${id}/ready`, { body: { parts }, signal }),
    // The default `{}` lets a caller end a transfer without saying how.
    async historyEnd(id, { signOut, done } = {}, signal) {
      // `signOut` wins over `done`: with both set, the query holds only `signOut`. With neither,
      // the path gets no query.
      const how = signOut ? query({ signOut: 1 }) : done ? query({ done: 1 }) : '';
      return json('DELETE', path`/v1/history-transfers/${id}` + how, { signal });
    },
    historyPutPart: async (id, part, bytes, signal) =>
      run(signal, async (operation) => {
        // A part is raw bytes, so this goes through `fetch` and has to check the response itself,
        // which requests through `json` leave to that function.
        const response = await operation.fetch(partOf(id, part), {
          method: 'PUT',
          headers: { 'Content-Type': 'application/octet-stream' },
          body: bytes as BodyInit,
          withDevice: true,
          timeoutMs: PART_MS,
        });
        // A 429 is named here as the status to wait on, so that an upload that was slowed down can
        // be told from one that was refused for good.
        if (!response.ok) throw await readRefusal(response, { waitsOn: [429] });
      }),
    historyPart: async (id, part, signal) =>
      run(signal, async (operation) => {
        const response = await operation.fetch(partOf(id, part), {
          withDevice: true,
          timeoutMs: PART_MS,
        });
        // The body is read inside `run`, so the operation covers the whole download and not just
        // the arrival of the headers.
        if (response.ok) return response.bytes();
        const refusal = plainRefusal(response);
        // Only a 429 gets a waiting time here; any other refusal is thrown as `plainRefusal` made
        // it.
        if (response.status === 429) refusal.retryAfter = retryAfterOf(response);
        throw refusal;
      }),

    // The answer keeps its candidates under `members`, unlike the other lists here, whose member
    // has the name of what it holds.
    historyCandidates: async (chat) =>
      listIn<GroupHistoryCandidate>(
        await json('GET', path`/v1/conversations/${chat}/history-candidates`),
        'members',
      ),
    // The share is itself the body, so its members are the members of the request.
    shareHistory: async (chat, share) =>
      json('POST', path`/v1/conversations/${chat}/history-shares`, { body: share }),
    historyShares: async () =>
      listIn<GroupHistoryShare>(await json('GET', '/v1/history-shares'), 'shares'),
    historyShare: async (id) => json('GET', path`/v1/history-shares/${id}`),
    dropHistoryShare: async (id) => json('DELETE', path`/v1/history-shares/${id}`),
  };
}
