/*
 * Checks the time limits, clean-up and error types of `fetchT` on a fake clock. Most tests pass a
 * transport with set delays, move the clock to just before or after a limit, and look at how the
 * promise settled. The clock must be faked before a request starts, because `fetchT` sets its
 * timer at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { abortError, BodyParseError } from '#/base/errors';
import type { Fetch } from '#/platform/http.types';
import { fetchT } from './timedFetch';

const URL = 'http://timed.test/v1/x';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A fake fetch that delays the headers and then the body, and honours the abort signal. */
const slow =
  (headMs: number, bodyMs = 0, text = '{}', status = 200): Fetch =>
  (_url, init) =>
    new Promise((resolve, reject) => {
      // Once the headers have resolved, this rejection has no effect; a late body is then ended by
      // `fetchT` itself.
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      // Called only when the headers are due, so `bodyMs` counts from their arrival and not from
      // the request.
      const body = () =>
        new ReadableStream<Uint8Array>({
          start(controller) {
            setTimeout(() => {
              controller.enqueue(new TextEncoder().encode(text));
              controller.close();
            }, bodyMs);
          },
        });
      const head = () => resolve(new Response(status === 204 ? null : body(), { status }));
      setTimeout(head, headMs);
    });

/**
 * Turns a rejection into a value before the clock moves, so that it is never unhandled. `outcome`
 * comes first in the race and wins if it has settled; otherwise the result is "waiting".
 */
async function settledAfter<T>(work: Promise<T>, ms: number) {
  const outcome = work.then(
    (value) => ({ value }),
    (error) => ({ error }),
  );
  await vi.advanceTimersByTimeAsync(ms);
  return Promise.race([outcome, Promise.resolve('waiting' as const)]);
}

test('the headers time out after 20 seconds, the body after another minute', async () => {
  const read = (transport: Fetch) => fetchT(URL, {}, transport).then((answer) => answer.json());
  // Each phase ends 1 ms before its own limit: 19,999 + 59,999 = 79,998 ms in total.
  expect(await settledAfter(read(slow(19_999, 59_999)), 80_000)).toEqual({ value: {} });
  const timeout = { error: { name: 'TimeoutError', message: 'request timed out' } };
  expect(await settledAfter(read(slow(20_001)), 20_000)).toMatchObject(timeout);
  expect(await settledAfter(read(slow(0, 60_001)), 60_000)).toMatchObject(timeout);
  // The body gets three times the header limit, here 90,000 ms, which exceeds the one-minute
  // minimum.
  const longer = fetchT(URL, { timeoutMs: 30_000 }, slow(0, 89_999)).then((answer) =>
    answer.text(),
  );
  expect(await settledAfter(longer, 89_999)).toEqual({ value: '{}' });
});

test('a file takes as long as it needs, unless it stands still for a minute', async () => {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  const answer = await fetchT(URL, {}, async () => new Response(readable));
  const file = answer.bytes();
  for (let minute = 0; minute < 20; minute++) {
    expect(await settledAfter(file, 59_999)).toBe('waiting');
    // Each part arrives 1 ms before the stall limit and starts the minute anew, so about 20
    // minutes pass without a time-out.
    void writer.write(Uint8Array.of(minute));
  }
  expect(await settledAfter(file, 59_999)).toBe('waiting');
  expect(await settledAfter(file, 1)).toMatchObject({ error: { name: 'TimeoutError' } });
  expect(vi.getTimerCount()).toBe(0);
});

test('no timer or listener is left behind', async () => {
  // A 204 has no body to read, so the timer must be gone as soon as the headers are in.
  await settledAfter(fetchT(URL, {}, slow(5, 0, '', 204)), 5);
  expect(vi.getTimerCount()).toBe(0);
  const read = fetchT(URL, {}, slow(5)).then((answer) => answer.bytes());
  await settledAfter(read, 10);
  expect(vi.getTimerCount()).toBe(0);
});

test('failures keep their kind', async () => {
  const caller = new AbortController();
  const cancelled = fetchT(URL, { signal: caller.signal }, slow(1000));
  caller.abort(abortError('enough'));
  await expect(cancelled).rejects.toThrow('enough');

  const reading = new AbortController();
  const answer = fetchT(URL, { signal: reading.signal }, slow(0, 1000));
  // Lets the headers arrive while the body is still 1,000 ms away, so the abort hits the reading
  // step.
  await vi.advanceTimersByTimeAsync(0);
  const body = expect((await answer).text()).rejects.toThrow('enough');
  reading.abort(abortError('enough'));
  await body;

  const broken: Fetch = async () => {
    throw new Error('no route');
  };
  await expect(fetchT(URL, {}, broken)).rejects.toMatchObject({
    name: 'NetworkError',
    message: 'no route',
  });
  // A string body is labelled as plain text, so the parse failure isn't taken for a cut-off
  // answer.
  const page: Fetch = async () => new Response('<html>');
  await expect((await fetchT(URL, {}, page)).json()).rejects.toBeInstanceOf(BodyParseError);
});

test('half an answer is a lost connection', async () => {
  /** Like the phone's client: only `arrayBuffer` notices that the body broke off. */
  const half: Fetch = async () => {
    const arrayBuffer = () => Promise.reject(new TypeError('the answer broke off'));
    return Object.assign(Response.json({}), { text: async () => '{"messages":[', arrayBuffer });
  };
  const lost = { name: 'NetworkError', message: 'the answer broke off' };
  // `json` gets here through the unparsable text under a JSON label, `text` through the rejected
  // `arrayBuffer`, whose message is kept.
  await expect((await fetchT(URL, {}, half)).json()).rejects.toMatchObject(lost);
  await expect((await fetchT(URL, {}, half)).text()).rejects.toMatchObject(lost);
});
