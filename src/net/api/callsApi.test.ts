/*
 * Runs the calls client against a stubbed `fetch` and a fake clock, so no request leaves the
 * process and a test moves time itself. One helper builds a client together with its scripted
 * server, and records the request id and cache tag of what is sent. The tests compare these
 * records with the results, because a result alone doesn't show whether a request was repeated,
 * answered from the cache or never sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AccountSession } from '#/net/types';
import { createCallsApi } from './callsApi';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A fake server that responds with these statuses in order; 0 is a lost connection. */
function scripted(...statuses: number[]) {
  const sent: { tag: string | null; requestId?: string }[] = [];
  vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => {
    const { requestId } = JSON.parse(String(init.body ?? '{}'));
    sent.push({ tag: new Headers(init.headers).get('If-None-Match'), requestId });
    // When the script has run out, further requests succeed with 200.
    const status = statuses.shift() ?? 200;
    if (status === 0) throw new TypeError('cut');
    // A `Response` with status 304 may not have a body; the constructor throws if it gets one.
    if (status === 304) return new Response(null, { status });
    return Response.json({ id: 'k1', calls: [] }, { status, headers: { ETag: '"a"' } });
  });
  const session: AccountSession = { signal: new AbortController().signal, userId: 'u1' };
  const getAccessToken = async () => 't';
  const calls = createCallsApi({
    baseUrl: 'http://calls.test',
    getAccessToken,
    session: () => session,
  });
  return { calls, sent };
}

test('a call is placed once, however often the request is sent', async () => {
  // The limit is three requests, the first and two retries, and then the last error reaches the
  // caller. A 429 or 400 is not repeated at all.
  const cases: [answers: number[], outcome: string, requests: number][] = [
    [[0, 503, 200], 'k1', 3],
    [[0, 0, 503], '503', 3],
    [[429], '429', 1],
    [[400], '400', 1],
  ];
  for (const [answers, outcome, requests] of cases) {
    const { calls, sent } = scripted(...answers);
    // Both outcomes become a value before the clock moves, so a rejection during the pauses is
    // already handled.
    const placed = calls.start('me', ['u2'], 'voice').then(
      (call) => call.id,
      (error) => String(error.status),
    );
    await vi.advanceTimersByTimeAsync(5000);
    expect(await placed).toBe(outcome);
    expect(sent).toHaveLength(requests);
    expect(new Set(sent.map((one) => one.requestId)).size).toBe(1);
  }
});

test('malformed entries of the log are completed or left out', async () => {
  const { calls } = scripted();
  vi.stubGlobal('fetch', async () => Response.json({ calls: [null, { callId: 'k1' }] }));
  expect(await calls.history('me')).toEqual([
    { callId: 'k1', peers: [], startedAt: expect.any(String), durationSec: 0 },
  ]);
});

test('an unchanged log is the same array, until the account is reset', async () => {
  const { calls, sent } = scripted(200, 304, 200);
  const log = await calls.history('me');
  expect(await calls.history('me')).toBe(log);
  calls.reset();
  await calls.history('me');
  // The tag of the first answer goes out with the second request. The reset forgets it, so the
  // third asks for the whole log.
  expect(sent.map((one) => one.tag)).toEqual([null, '"a"', null]);
});

test('views end with their account or their connection', async () => {
  const { calls, sent } = scripted();
  // The session belongs to "u1", so this view is over from the start and sends nothing; the count
  // at the end includes only the first ping.
  await expect(calls.historySession('u2').history()).rejects.toMatchObject({ name: 'AbortError' });
  const lifetime = new AbortController();
  const direct = calls.p2pSession(lifetime.signal);
  await direct.ping('me', 'k1');
  lifetime.abort();
  await expect(direct.ping('me', 'k1')).rejects.toMatchObject({ name: 'AbortError' });
  expect(direct.accountSignal.aborted).toBe(false);
  calls.reset();
  expect(direct.accountSignal.aborted).toBe(true);
  expect(sent).toHaveLength(1);
});
