/*
 * Checks stream reading at two levels: the block parser and splitter directly, and whole
 * connections through a chat client with a stub for fetch. `streamed` opens a connection at once
 * and turns its outcome into a string, while `sending` feeds it chunks on timers. The connection
 * tests therefore install fake timers before calling `streamed`, then advance the clock and
 * compare the outcome.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createChatApi } from '#/net/api/chatApi';
import type { StreamEvent } from '#/net/types';
import type { Fetch } from '#/platform/http.types';
import { createBlockReader, parseStreamBlock } from './eventStream';

afterEach(() => {
  vi.useRealTimers();
});

test('blocks are parsed into events', () => {
  // Bad data is treated differently by event. `ready` survives broken JSON, since only a literal
  // true selects `ready_history`, while `conv` needs a non-empty string. `typing` accepts an odd
  // `c`: 7 becomes '7', and an object becomes an empty string because String() would throw on
  // `{"toString":1}`.
  const cases: [block: string, event: StreamEvent | 'bye' | null][] = [
    ['event: ready\ndata: {"callHistory":true}', 'ready_history'],
    ['event: ready\ndata: {"callHistory":1}', 'ready'],
    ['event: ready\ndata: broken', 'ready'],
    ['id: 7\nevent: sync\ndata: whatever', 'sync'],
    ['event: bye', 'bye'],
    ['event: conv\ndata: {"c":"abc"}', { type: 'conv', conv: 'abc' }],
    ['event: conv\ndata: {"c":""}', null],
    ['event: conv\ndata: {"c":7}', null],
    ['event: conv', null],
    ['event: typing\ndata: {"u":"u1","c":7}', { type: 'typing', conv: '7', user: 'u1', on: false }],
    [
      'event: typing\ndata: {"u":"u1","c":{"toString":1}}',
      { type: 'typing', conv: '', user: 'u1', on: false },
    ],
    ['event: typing\ndata: {"c":"c1"}', null],
    [
      'event: presence\ndata: {"u":"u1","on":true,"t":5}',
      { type: 'presence', user: 'u1', on: true, at: 5 },
    ],
    ['event:sync', null],
    ['Event: sync', null],
    [': ping', null],
  ];
  for (const [block, event] of cases) expect(parseStreamBlock(block), block).toEqual(event);
});

test('only an empty line of LF closes a block, wherever the pieces are cut', () => {
  const blocks = createBlockReader();
  const read = (text: string) => [...blocks.read(text)];
  expect(read('one\n')).toEqual([]);
  // The held 'one\n' ends in half a separator, so the search must begin at index 3, one character
  // before the new text.
  expect(read('\ntwo\n\nth')).toEqual(['one', 'two']);
  expect(blocks.heldLength()).toBe(2);
  // CRLF CRLF has no two adjacent LFs, so 'three' stays buffered.
  expect(read('ree\r\n\r\n')).toEqual([]);
});

/** A server that sends these pieces, one every `gapMs`, and then falls silent. */
const sending =
  (pieces: Uint8Array[], gapMs: number): Fetch =>
  async (_url, init) => {
    const body = new ReadableStream<Uint8Array>({
      async start(controller) {
        // The stub has no network to drop, so a pending read fails only if the abort is passed on
        // as a stream error.
        init?.signal?.addEventListener('abort', () => controller.error(init.signal?.reason));
        for (const piece of pieces) {
          await new Promise((resolve) => setTimeout(resolve, gapMs));
          controller.enqueue(piece);
        }
      },
    });
    return new Response(body);
  };

function streamed(fetch: Fetch) {
  const events: StreamEvent[] = [];
  const getAccessToken = async () => 'token';
  const api = createChatApi({ baseUrl: 'http://stream.test', getAccessToken, fetch });
  const done = api
    .stream((event) => events.push(event))
    .then(
      () => 'ended',
      (error: Error) => error.message,
    );
  return { api, events, done };
}

const utf8 = (text: string) => new TextEncoder().encode(text);

test('a character split across chunks arrives whole, and nothing is delivered after bye', async () => {
  vi.useFakeTimers();
  const bytes = utf8('event: conv\ndata: {"c":"é"}\n\nevent: bye\n\nevent: sync\n\n');
  // In UTF-8 "é" is C3 A9; cutting after C3 leaves half a character in the first chunk, which the
  // streaming decoder must hold back.
  const cut = bytes.indexOf(0xc3) + 1;
  const { events, done } = streamed(sending([bytes.slice(0, cut), bytes.slice(cut)], 10));
  await vi.advanceTimersByTimeAsync(20);
  expect(await done).toBe('ended');
  expect(events).toEqual([{ type: 'conv', conv: 'é' }]);
  expect(vi.getTimerCount()).toBe(0);
});

test('the stream ends after 45 idle seconds, and heartbeats keep it open', async () => {
  vi.useFakeTimers();
  const ping = utf8(': ping\n\n');
  const { done } = streamed(sending([ping, ping, ping], 44_000));
  // The last ping comes at 132,000 ms and restarts the idle timer, so the deadline is 177,000 ms;
  // this stops 1 ms short.
  await vi.advanceTimersByTimeAsync(3 * 44_000 + 44_999);
  expect(await Promise.race([done, 'open'])).toBe('open');
  await vi.advanceTimersByTimeAsync(1);
  expect(await done).toBe('stream idle');

  const silent = streamed((_url, init) => {
    return new Promise((_, reject) => {
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
    });
  });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await silent.done).toBe('stream unanswered');
});

test('a stalled error response or an endless block ends the stream', async () => {
  vi.useFakeTimers();
  const stalled = streamed(async (_url, init) => {
    const body = new ReadableStream({
      start(controller) {
        init?.signal?.addEventListener('abort', () => controller.error(init.signal?.reason));
      },
    });
    return new Response(body, { status: 502, statusText: 'Bad Gateway' });
  });
  await vi.advanceTimersByTimeAsync(20_000);
  // The connect timer still runs while the error body is read. Its abort breaks the body, and the
  // refusal is then built from the status alone.
  expect(await Promise.race([stalled.done, 'open'])).toBe('Bad Gateway');

  // Sixteen pieces make exactly 1,048,576 characters, which is still allowed; the seventeenth, at
  // 170 ms, exceeds the limit.
  const endless = streamed(sending(Array(20).fill(utf8('x'.repeat(65_536))), 10));
  await vi.advanceTimersByTimeAsync(200);
  expect(await Promise.race([endless.done, 'open'])).toBe('stream block too long');
});

test('events of an account that ended reach nobody', async () => {
  vi.useFakeTimers();
  const sync = utf8('event: sync\n\n');
  const { api, events, done } = streamed(sending([sync, sync], 10));
  await vi.advanceTimersByTimeAsync(10);
  // The reset falls between the two sync events, so only the first may be delivered.
  api.reset();
  await vi.advanceTimersByTimeAsync(10);
  expect(await done).toBe('account operation cancelled');
  expect(events).toEqual(['sync']);
});
