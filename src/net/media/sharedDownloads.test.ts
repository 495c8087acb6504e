/*
 * Checks how readers of the same file share one download, and when they must send a request of
 * their own. The first test runs against the real service and counts requests in its log. The
 * others use `slowServer`, where `asked` lists the requests in the order sent and `pass` moves the
 * clock. Their usual course is to start reading, call `pass` so that the requests go out, answer
 * by index, and then compare the results and the length of `asked`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toB64 } from '#/crypto/bytes';
import { rememberFileKey } from '#/crypto/fileKeys';
import { sealFile } from '#/crypto/sealedFile';
import { createChatApi } from '#/net/api/chatApi';
import { createService, type Service } from '#server/handler';
import { headlessClient, serveAt } from '#test/headlessClient';
import { memoryCacheStore } from '#test/memoryCacheStore';
import { createMediaCache } from './mediaCache';

const BASE = 'http://shared.test';
const PNG = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3]);
const inline = (bytes: Uint8Array) => `data:image/png;base64,${toB64(bytes)}`;

let service: Service;
beforeEach(() => {
  service = createService();
  serveAt(BASE, service);
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

test.each([
  ['the screen, and meanwhile the device', ['imageSource', 'mediaRaw'], false],
  ['the device, and meanwhile the screen', ['mediaRaw', 'imageSource'], false],
  ['the screen, and then the device', ['imageSource', 'mediaRaw'], true],
  ['the device, and then the screen', ['mediaRaw', 'imageSource'], true],
] as const)('%s need one download', async (_, readers, isAfter) => {
  const { chat, signIn } = headlessClient(BASE);
  await signIn('ani@example.org');
  const { id: budi } = await headlessClient(BASE).signIn('budi@example.org');
  const chatId = (await chat.create('direct', [budi])).id;
  // The same picture is uploaded plain and sealed. `mediaRaw` must return the sealed bytes as
  // stored, while `imageSource` opens them with the remembered key.
  const file = sealFile(PNG);
  const plain = await chat.upload(chatId, PNG, 'a.png');
  const sealed = await chat.upload(chatId, file.data, 'a.bin');
  rememberFileKey(sealed.id, file.key, 'image/png');
  chat.setMediaCache(createMediaCache(memoryCacheStore().store));
  for (const [id, raw] of [
    [plain.id, PNG],
    [sealed.id, file.data],
  ] as const) {
    const results = new Map<string, unknown>();
    const reading = readers.map(async (reader, place) => {
      // In the "and then" cases the second reader starts only once the first has its result, so
      // there is no running download left to join.
      if (isAfter && place > 0) await vi.waitFor(() => expect(results.size).toBe(1));
      results.set(reader, await chat[reader](id));
    });
    await Promise.all(reading);
    expect(results.get('mediaRaw')).toEqual(raw);
    expect(results.get('imageSource')).toEqual({ uri: inline(PNG), headers: {} });
    const log = (await service.control('/log')) as { path: string }[];
    expect(log.filter(({ path }) => path === `/v1/media/${id}`)).toHaveLength(1);
  }
});

/** A server that answers each request when the test says so, on a clock that the test moves. */
function slowServer() {
  // Promises still run by themselves; only timers and the date stand still until a test moves
  // them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const asked: {
    signal: AbortSignal;
    answer(body: BodyInit, status?: number, more?: Record<string, string>): void;
  }[] = [];
  vi.stubGlobal('fetch', (_: string, { signal }: { signal: AbortSignal }) => {
    return new Promise<Response>((resolve, reject) => {
      const answer = (body: BodyInit, status = 200, more = {}) =>
        resolve(new Response(body, { status, headers: { 'Content-Type': 'image/png', ...more } }));
      asked.push({ signal, answer });
      // Like the real fetch, a pending request rejects with the reason of its signal.
      signal.addEventListener('abort', () => reject(signal.reason));
    });
  });
  // The session returns this same object each time, so a test changes the account by replacing its
  // `signal`.
  const account = { signal: new AbortController().signal, userId: 'u1' };
  const getAccessToken = async () => 't';
  const api = createChatApi({ baseUrl: BASE, getAccessToken, session: () => account });
  api.setMediaCache(createMediaCache(memoryCacheStore().store));
  // Even with 0 ms this lets pending promise callbacks run, which a request needs before it shows
  // up in `asked`.
  const pass = async (ms = 0) => void (await vi.advanceTimersByTimeAsync(ms));
  return { api, asked, account, pass };
}

const picture = { uri: inline(PNG), headers: {} };

test('the screen waits only seconds for a download that hangs, and longer for a slow one', async () => {
  const { api, asked, pass } = slowServer();
  const hanging = api.mediaRaw('a');
  await pass(1000);
  const shown = api.imageSource('a');
  // The download started at 0 and the screen joined at 1000. At 4900 the 5000 ms of ANSWER_MS
  // still run; at 5100 they are over and the screen sends its own request.
  await pass(3900);
  expect(asked).toHaveLength(1);
  await pass(200);
  expect(asked).toHaveLength(2);
  asked[1]!.answer(PNG);
  expect(await shown).toEqual(picture);
  // The first reader still follows the slow request, so losing the screen must not abort it.
  expect(asked[0]!.signal.aborted).toBe(false);
  asked[0]!.answer(PNG);
  expect(await hanging).toEqual(PNG);

  void api.mediaRaw('b');
  await pass(4000);
  const body = new TransformStream<Uint8Array, Uint8Array>();
  asked[2]!.answer(body.readable);
  const slow = api.imageSource('b');
  // The answer has started a new wait of PART_MS, 20,000 ms. After 19,000 the screen still waits,
  // and after 21,000 it asks again.
  await pass(19_000);
  expect(asked).toHaveLength(3);
  await pass(2000);
  expect(asked).toHaveLength(4);
  const writer = body.writable.getWriter();
  void writer.write(PNG);
  void writer.close();
  expect(await slow).toEqual(picture);
  // The older download has won the race after all, so the screen's own request loses its only
  // reader and is aborted.
  expect(asked[3]!.signal.aborted).toBe(true);
});

test('whoever opens a file joins its download, however long that takes', async () => {
  const { api, asked, pass } = slowServer();
  const stored = api.mediaRaw('a');
  await pass();
  const body = new TransformStream<Uint8Array, Uint8Array>();
  asked[0]!.answer(body.readable);
  await pass();
  expect(api.isLoading('a')).toBe(true);
  const opening = [api.mediaBytes('a'), api.mediaPreviewBytes('a', PNG.length, false)];
  const writer = body.writable.getWriter();
  // Eleven bytes at 19 seconds each take 209 seconds in all, but each one arrives within PART_MS
  // and so renews the patience of those who wait.
  for (const byte of PNG) {
    await pass(19_000);
    void writer.write(Uint8Array.of(byte));
  }
  void writer.close();
  expect(await Promise.all([stored, ...opening])).toEqual([PNG, PNG, PNG]);
  expect(asked).toHaveLength(1);
});

test('a file that is too large for its preview is refused before its download ends', async () => {
  const { api, asked, pass } = slowServer();
  void api.mediaRaw('a');
  await pass();
  // The named size of 9000 is above the 99 bytes of the preview, so waiting for this download
  // would be useless. The preview asks for itself and learns the total from the range.
  asked[0]!.answer(new TransformStream().readable, 200, { 'Content-Length': '9000' });
  await pass();
  const preview = api.mediaPreviewBytes('a', 99, false);
  await pass();
  expect(asked).toHaveLength(2);
  asked[1]!.answer(new Uint8Array(100), 206, { 'Content-Range': 'bytes 0-99/9000' });
  expect(await preview).toBeNull();
});

test('a preview does not wait for minutes if the server gives no answer', async () => {
  const { api, pass } = slowServer();
  // Nothing is answered in this test, so this reader may fail too; the catch keeps that from
  // counting as an unhandled rejection.
  void api.mediaRaw('a').catch(() => {});
  await pass();
  const onFailure = vi.fn();
  api.mediaPreviewBytes('a', 99, false).catch(onFailure);
  await pass(25_000);
  expect(onFailure).toHaveBeenCalledOnce();
});

test('a file is at hand after a download that took long', async () => {
  const { api, asked, pass } = slowServer();
  const first = api.mediaRaw('a');
  await pass();
  const body = new TransformStream<Uint8Array, Uint8Array>();
  asked[0]!.answer(body.readable);
  // HELD_MS counts from the end of a download and not from its start, or these 59 seconds would
  // have used it up. An empty body is held like any other.
  await pass(59_000);
  void body.writable.close();
  expect(await first).toEqual(new Uint8Array());
  await api.mediaRaw('a');
  expect(asked).toHaveLength(1);
});

test('whoever gives up does not end the download for the others, but the last one does', async () => {
  const { api, asked, pass } = slowServer();
  const readers = [1, 2, 3].map(() => new AbortController());
  const [shown, stored, third] = readers.map(({ signal }, place) =>
    (place === 0 ? api.imageSource('a', signal) : api.mediaRaw('a', signal)).catch(
      (error) => error,
    ),
  );
  await pass();
  readers[0]!.abort('scrolled away');
  readers[2]!.abort('stopped');
  // Each reader gets its own reason at once, without waiting for the download that goes on.
  expect([await shown, await third]).toEqual(['scrolled away', 'stopped']);
  await pass();
  expect(asked[0]!.signal.aborted).toBe(false);
  readers[1]!.abort('signed out');
  expect(await stored).toBe('signed out');
  expect(asked[0]!.signal.aborted).toBe(true);
  // A new reader must not join the aborted download, so a second request goes out.
  const next = api.mediaRaw('a');
  await pass();
  asked[1]!.answer(PNG);
  expect(await next).toEqual(PNG);
  expect(asked).toHaveLength(2);
});

test('a failure counts only for who has sent the request', async () => {
  const { api, asked, pass } = slowServer();
  const first = api.mediaRaw('a').catch((error) => error);
  const others = [api.mediaRaw('a'), api.imageSource('a')];
  await pass();
  asked[0]!.answer('', 500);
  expect(await first).toMatchObject({ status: 500 });
  await pass();
  // Both other readers fall back on a new request, but the first to do so starts it and the second
  // joins it: two requests in all, not three.
  expect(asked).toHaveLength(2);
  asked[1]!.answer(PNG);
  expect(await Promise.all(others)).toEqual([PNG, picture]);
});

test('nothing is shared over the end of an account', async () => {
  const { api, asked, account, pass } = slowServer();
  const ended = api.mediaRaw('ended');
  const cut = [api.mediaRaw('a'), api.mediaRaw('a')].map((one) => one.catch((error) => error));
  await pass();
  asked[0]!.answer(PNG);
  await ended;
  // Replacing the signal makes every earlier transfer belong to another account, both the one that
  // is held and the one under way.
  account.signal = new AbortController().signal;
  const next = [api.mediaRaw('ended'), api.mediaRaw('a')];
  await pass();
  expect(await Promise.all(cut)).toMatchObject([{ name: 'AbortError' }, { name: 'AbortError' }]);
  expect(asked).toHaveLength(4);
  // A different byte than in the first answers shows that neither result comes from the previous
  // account.
  for (const { answer } of asked.slice(2)) answer(Uint8Array.of(2));
  expect(await Promise.all(next)).toEqual([Uint8Array.of(2), Uint8Array.of(2)]);
});

test('the device stores what has been on screen without another download', async () => {
  const { api, asked, pass } = slowServer();
  const shown = api.imageSource('a');
  await pass();
  asked[0]!.answer(PNG);
  await shown;
  // Much longer than HELD_MS, so the bytes can't come from the shared download any more.
  await pass(60_000);
  expect(await api.mediaRaw('a')).toEqual(PNG);
  expect(asked).toHaveLength(1);
});

test('nothing comes from before the cache was cleared', async () => {
  const { api, asked, pass } = slowServer();
  const before = [api.mediaRaw('a'), api.mediaRaw('b')];
  await pass();
  asked[0]!.answer(PNG);
  await before[0];
  // At this point "a" has ended and is held, while "b" is still under way. Neither may serve a
  // later reader, hence four requests.
  await api.clearMediaCache();
  const after = ['a', 'b'].map((id) => api.imageSource(id).catch((error) => error));
  await pass();
  expect(asked).toHaveLength(4);
  for (const { answer } of asked.slice(2)) answer('', 404);
  expect(await Promise.all(after)).toMatchObject([{ status: 404 }, { status: 404 }]);
  // Clearing only forgets the running download and doesn't stop it, so its earlier reader still
  // gets the file.
  asked[1]!.answer(PNG);
  expect(await before[1]).toEqual(PNG);
});

test.each([
  ['small', PNG],
  ['large', new Uint8Array(5 * 1024 * 1024).fill(1)],
])('all readers of a %s file get bytes of their own', async (_, bytes) => {
  const { api, asked, pass } = slowServer();
  const reading = [api.mediaRaw('a'), api.mediaRaw('a')];
  await pass();
  asked[0]!.answer(bytes);
  for (const got of await Promise.all(reading)) {
    expect(got[0]).toBe(bytes[0]);
    // Overwriting one result must change neither the other reader's bytes nor those held for the
    // next one.
    got.fill(0);
  }
  const next = api.mediaRaw('a');
  await pass();
  // The small file is still held and needs no second request. The large one, 5 MiB, exceeds
  // LARGEST_HELD and is requested again.
  asked[1]?.answer(bytes);
  expect((await next)[0]).toBe(bytes[0]);
});

test('only a few small files are held, and only for seconds', async () => {
  const { api, asked, pass } = slowServer();
  /** How many requests reading these files takes. */
  const requestsFor = async (ids: string, bytes = PNG) => {
    const before = asked.length;
    for (const id of ids) {
      const reading = api.mediaRaw(id);
      await pass();
      // If the file was held, this answers an older request again, which has no effect.
      asked.at(-1)!.answer(bytes);
      await reading;
    }
    return asked.length - before;
  };
  // When "e" ends, five files are held, one more than MOST_HELD, so "a" is dropped. The next four
  // reads cost nothing, and "a" costs a request again.
  expect(await requestsFor('abcde')).toBe(5);
  expect(await requestsFor('ebcd')).toBe(0);
  expect(await requestsFor('a')).toBe(1);
  await pass(6000);
  // These four are the ones held before the pause, so all four requests are due to the time that
  // has passed.
  expect(await requestsFor('acde')).toBe(4);
  expect(await requestsFor('LL', new Uint8Array(5 * 1024 * 1024))).toBe(2);
});

test('no timer keeps a file in memory that is no longer held', async () => {
  const { api, asked, pass } = slowServer();
  const reading = [...'abcde'].map((id) => api.mediaRaw(id));
  await pass();
  for (const { answer } of asked) answer(PNG);
  await Promise.all(reading);
  // One timer for each held file; the fifth was cleared together with the oldest file.
  expect(vi.getTimerCount()).toBe(4);
  const late = api.mediaRaw('late');
  await pass();
  await api.clearMediaCache();
  // This download ends after it was forgotten, so it must not start a timer of its own.
  asked.at(-1)!.answer(PNG);
  await late;
  expect(vi.getTimerCount()).toBe(0);
});
