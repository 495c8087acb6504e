/*
 * Runs the call log on a fake clock, with an in-memory store and a mocked history request, so that
 * minutes of waiting pass at once. A helper joins a real cache to a real log and hands out what
 * the tests look at: the requests, the store writes and the shown state. The first tests follow
 * rows from the server through the log into the store; the later ones check the cache and the row
 * texts by themselves. The fake timers must be on before a log opens, or its waits would be real
 * ones.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NetworkError } from '#/base/errors';
import { callLogRows } from '#/calls/rules/callLogRows';
import type { CallLogEntry } from '#/net/records';
import type { CallsApi } from '#/net/types';
import { memoryMeta } from '#test/memoryMeta';
import { createCallLog } from './callLog';
import { createCallLogCache } from './callLogCache';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * The start is built in local time, so 9 March 23:50 holds in whatever time zone the tests run.
 */
const entry = (callId: string, more?: Partial<CallLogEntry>): CallLogEntry => ({
  ...{ callId, group: false, peers: [], outcome: 'answered', dir: 'in', mode: 'voice' },
  startedAt: new Date(2026, 2, 9, 23, 50).toISOString(),
  durationSec: 0,
  ...more,
});
const entries = (count: number) => Array.from({ length: count }, (_, at) => entry(`k${at}`));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function open(cached?: object) {
  const meta = memoryMeta(cached && { 'call-log:v1': cached });
  // Sixty rows are more than the 50 that the cache keeps, so the shown rows and the stored rows
  // can be told apart.
  const history = vi.fn(async () => entries(60));
  const { signal } = new AbortController();
  const api = { historySession: () => ({ history, signal }), clearHistory: async () => {} };
  const cache = createCallLogCache(meta);
  const log = createCallLog({
    api: api as unknown as CallsApi,
    userId: 'me',
    cache,
    isVisible: () => true,
  });
  return { log, history, meta, cache, shown: log.shown.get };
}

test('the cache shows until the server answers; five failures wait for the stream', async () => {
  const { log, history, meta, shown } = open({ rows: entries(1), savedAt: 5 });
  for (let count = 0; count < 5; count++) history.mockRejectedValueOnce(new NetworkError());
  log.watch();
  await pass(600_000);
  expect(history).toHaveBeenCalledTimes(5);
  expect(shown()).toEqual({ rows: entries(1), savedAt: 5, failed: true });
  log.reader.streamReady(true);
  await pass(60_000);
  // `toEqual` skips undefined keys, so this also proves that `savedAt` was cleared.
  expect(shown()).toEqual({ rows: entries(60), failed: false });
  // Five failures and two good reads make seven requests. The second good read gives the same
  // text, so the cache skips its write.
  expect([history.mock.calls.length, meta.writes]).toEqual([7, 1]);
  expect(meta.json('call-log:v1').rows).toHaveLength(50);
});

test('a read in flight does not bring cleared calls back', async () => {
  const { log, history, shown } = open();
  history.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 500, entries(3))),
  );
  log.watch();
  // The clearing comes at 100 ms and the old answer with three calls at 500 ms, when it must no
  // longer count.
  await pass(100);
  await log.changeCallLog();
  await pass(500);
  expect(shown().rows).toEqual([]);
});

// In order: one row over the limit of 50, a time that isn't above zero, a row without peers, and a
// row that is null.
test.each([
  { rows: entries(51), savedAt: 1 },
  { rows: [], savedAt: 0 },
  { rows: [{ callId: 'k', startedAt: '' }], savedAt: 1 },
  { rows: [null], savedAt: 1 },
])('a damaged cache reads as nothing (%#)', async (cached) => {
  expect(await open(cached).cache.read()).toBeUndefined();
});

test('a discarded cache is deleted and takes no more rows', () => {
  const { cache, meta } = open({ rows: entries(1), savedAt: 5 });
  cache.discard();
  cache.save(entries(2));
  expect(meta.json('call-log:v1')).toBeNull();
});

// The call starts at 23:50 and the rows are made at 0:10, so twenty minutes already count as
// yesterday. 3725 seconds are 1 hour, 2 minutes and 5 seconds, and the seconds are dropped.
test.each<[Partial<CallLogEntry>, object]>([
  [{}, { name: 'Call', label: 'Yesterday 23:50', duration: undefined }],
  [{ durationSec: 3725 }, { duration: '1 hr 2 min' }],
  [
    { durationSec: 61, peers: [{ id: 'a', name: 'Ani' }, { id: 'b' }] },
    { name: 'Ani, Quelmor user', duration: '1 min 1 sec' },
  ],
  [
    { outcome: 'missed', durationSec: 9 },
    { dir: 'missed', bad: true, duration: undefined },
  ],
])('the row of a call (%#)', (more, row) => {
  expect(callLogRows([entry('k', more)], [], new Date(2026, 2, 10, 0, 10))[0]).toMatchObject(row);
});
