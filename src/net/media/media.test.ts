/*
 * Exercises the media calls of a chat client, from uploads and picture sources to previews and the
 * cache sweep, and beneath them the sealed disk cache and the memory of opened pictures. Some
 * tests talk to a service created for each test and read its request log; others replace `fetch`
 * to decide when and how a download ends. Many checks count requests or compare their order, since
 * a result alone does not tell whether it came from a cache or the server. Deferred promises hold
 * a step open so that another can overtake it, and fake timers pass time limits without real
 * waiting.
 */
import { setMaxListeners } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { concatBytes, toB64, utf8 } from '#/crypto/bytes';
import { rememberFileKey } from '#/crypto/fileKeys';
import { sealFile } from '#/crypto/sealedFile';
import { createChatApi } from '#/net/api/chatApi';
import { onAnswersBack } from '#/net/http/lostAnswers';
import { createRequestScope } from '#/net/http/requestScope';
import type { Uploader } from '#/platform/http.types';
import { secureStore } from '#/platform/secureStore';
import { createService, type Service } from '#server/handler';
import { deferred } from '#test/deferred';
import { headlessClient, serveAt } from '#test/headlessClient';
import { memoryCacheStore } from '#test/memoryCacheStore';
import { createMediaCache } from './mediaCache';
import { mobileMediaCacheStore } from './mediaCacheStore';
import { createOpenedImages } from './openedImages';

const BASE = 'http://media.test';
/**
 * The length matters more than the content: the size limits in the cache tests are worked out from
 * these 11 bytes.
 */
const PNG = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3]);
const inline = (bytes: Uint8Array) => `data:image/png;base64,${toB64(bytes)}`;
let service: Service;

// All work of an account listens to one signal, and Node warns of more than ten listeners.
setMaxListeners(100);

beforeEach(() => {
  service = createService();
  serveAt(BASE, service);
});
// Tests that switch to fake timers don't switch back themselves, so it is done here even when one
// fails.
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

/**
 * The second account is needed only for its id, as the other member of the direct chat. In the
 * result, `chat` is the client's API and `chatId` is the conversation.
 */
async function oneChat() {
  const client = headlessClient(BASE);
  const user = await client.signIn('ani@example.org');
  const { id } = await headlessClient(BASE).signIn('budi@example.org');
  const chat = (await client.chat.create('direct', [id])).id;
  const upload = async (bytes: Uint8Array, name = 'a.png') =>
    (await client.chat.upload(chat, bytes, name)).id;
  // The path must match exactly, query included, so an upload is found only with its `?name=`
  // part.
  const asked = async (path: string) =>
    ((await service.control('/log')) as { path: string }[]).filter((one) => one.path === path);
  return { ...client, user, chatId: chat, upload, asked };
}

// Only `Date` is faked, so real timers still serve the requests. The refusal holds for 120 s;
// after 30.5 s, 89.5 s remain, reported as 90. The log still shows one upload, so the second was
// refused without asking the server. After 120.5 s the next one goes through.
test('uploads of a full account fail locally until the wait is over', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { chat, chatId, upload, asked } = await oneChat();
  const path = `/v1/conversations/${chatId}/media`;
  await service.control('/fault', { path, code: 'quota_exceeded', retryAfter: 120 });
  await expect(upload(PNG)).rejects.toMatchObject({ status: 413, retryAfter: 120 });
  vi.setSystemTime(Date.now() + 30_500);
  await expect(upload(PNG)).rejects.toMatchObject({ code: 'quota_exceeded', retryAfter: 90 });
  expect(await asked(`${path}?name=a.png`)).toHaveLength(1);
  vi.setSystemTime(Date.now() + 90_000);
  expect(await chat.mediaRaw(await upload(PNG))).toEqual(PNG);
});

test('device files go through the native upload, everything else as bytes', async () => {
  // A result is taken as the server's answer, here an error whose body isn't JSON. Null means that
  // the native upload doesn't handle this address, and the upload goes through `fetch` instead.
  const native = vi.fn<Uploader>(async (_url, uri) =>
    uri === 'file:///a' ? { status: 500, body: '<html>', headers: {} } : null,
  );
  vi.stubGlobal('fetch', async () => Response.json({ id: 'x' }));
  const getAccessToken = async () => 't';
  const api = createChatApi({ baseUrl: BASE, getAccessToken, upload: native });
  await expect(api.upload('c', { uri: 'file:///a' }, 'a b')).rejects.toMatchObject({
    code: 'error',
    message: 'HTTP 500',
  });
  expect(native.mock.calls[0]?.[0]).toBe(`${BASE}/v1/conversations/c/media?name=a%20b`);
  expect(await api.upload('c', PNG, 'a')).toEqual({ id: 'x' });
  expect(await api.upload('c', { uri: 'blob:a' }, 'a')).toEqual({ id: 'x' });
  expect(native).toHaveBeenCalledTimes(2);

  // A rejection, unlike null, doesn't lead to a second attempt through `fetch`: the upload fails
  // as a network error that keeps the cause in its message.
  native.mockRejectedValueOnce(new Error('broken pipe'));
  await expect(api.upload('c', { uri: 'file:///a' }, 'a')).rejects.toMatchObject({
    name: 'NetworkError',
    message: 'Network request failed: broken pipe',
  });
});

test('an upload succeeds only if the response has a media id', async () => {
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 't' });
  vi.stubGlobal('fetch', async () => Response.json({}));
  await expect(api.upload('c', PNG, 'a')).rejects.toMatchObject({ name: 'BodyParseError' });
  vi.stubGlobal('fetch', async () => {
    // The headers arrive with status 200 and the body breaks afterwards. This counts as a lost
    // connection, not as a malformed response.
    const cut = new ReadableStream({ start: (body) => body.error(new TypeError('cut')) });
    return new Response(cut);
  });
  await expect(api.upload('c', PNG, 'a')).rejects.toMatchObject({ name: 'NetworkError' });
});

test('pictures: the address while plain, opened when sealed, from the cache the second time', async () => {
  const { auth, chat, upload, asked } = await oneChat();
  const plain = await upload(PNG);
  const Authorization = `Bearer ${await auth.getAccessToken()}`;
  expect(await chat.mediaSource(plain)).toEqual({
    uri: `${BASE}/v1/media/${plain}`,
    headers: { Authorization },
  });
  // The source of a plain picture is only an address with a token, so nothing has been downloaded
  // yet.
  expect(await asked(`/v1/media/${plain}`)).toHaveLength(0);

  const file = sealFile(PNG);
  const sealed = await upload(file.data, 'a.bin');
  // The key must be known under the media id before the picture is requested. Without it the file
  // would count as plain, and its bytes would be shown still sealed.
  rememberFileKey(sealed, file.key, 'image/png');
  const { store, entries } = memoryCacheStore();
  chat.setMediaCache(createMediaCache(store));
  expect(await chat.imageSource(sealed)).toEqual({ uri: inline(PNG), headers: {} });
  expect(chat.cachedMediaSource(sealed)?.uri).toBe(inline(PNG));
  // The picture is returned without waiting for the cache write, so the entry may appear a little
  // later.
  await vi.waitFor(() => expect(entries.size).toBe(1));
  // Forgetting the opened picture forces the next call down to the disk cache. The log must still
  // show a single download.
  chat.forgetMediaSource(sealed, inline(PNG));
  expect((await chat.imageSource(sealed)).uri).toBe(inline(PNG));
  expect(await asked(`/v1/media/${sealed}`)).toHaveLength(1);
  // Checked after the request count, because `mediaBytes` doesn't look in the disk cache and may
  // ask the server again.
  expect(await chat.mediaBytes(sealed)).toEqual(PNG);

  // This store has no `hasMedia`, so `isKept` has to fall back to `getMedia`. After the reset the
  // store is detached, and the same id is no longer kept.
  const getMedia = vi.fn(async () => ({ mime: 'image/png', bytes: PNG }));
  chat.setLocalMedia({ getMedia });
  expect((await chat.imageSource('elsewhere')).uri).toBe(inline(PNG));
  expect(getMedia).toHaveBeenCalledTimes(1);
  expect(await chat.isKept('elsewhere')).toBe(true);
  chat.reset();
  expect(chat.cachedMediaSource(sealed)).toBeNull();
  expect(await chat.isKept('elsewhere')).toBe(false);
});

test('pictures are downloaded three at a time, those on screen first', async () => {
  const started: string[] = [];
  const answers = new Map<string, (status: number) => void>();
  // Each download stays open until the test gives its status through `answers` or its signal
  // aborts, so the test controls when a place in the queue becomes free.
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    const id = url.slice(-1);
    started.push(id);
    const status = await new Promise<number>((resolve, reject) => {
      answers.set(id, resolve);
      signal?.addEventListener('abort', () => reject(signal.reason));
    });
    return new Response(PNG, { status, headers: { 'Content-Type': 'image/png' } });
  });
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 't' });
  const { store } = memoryCacheStore();
  const cache = createMediaCache(store);
  // Written in the cache's own entry format: the length of the type (9 for `image/png`), the type,
  // then the media.
  await cache.put('cached', concatBytes(Uint8Array.of(9), utf8('image/png'), PNG));
  api.setMediaCache(cache);
  const settled: string[] = [];
  const ask = (id: string, signal?: AbortSignal, byUser?: boolean) =>
    api.imageSource(id, signal, byUser).then(
      () => settled.push(id),
      () => settled.push(`${id} failed`),
    );
  const startedNow = (ids: string) => vi.waitFor(() => expect(started.join('')).toBe(ids));

  const gone = new AbortController();
  // Three downloads start and 4, 5 and 6 wait. The second request for 1 joins the first: it
  // settles on its own but starts nothing.
  for (const id of '123456') void ask(id, id === '6' ? gone.signal : undefined);
  void ask('1');
  await startedNow('123');
  // A cached picture needs no download, so it settles while all three places are taken.
  await ask('cached');
  // A picture requested by the user bypasses the queue and starts as a fourth download.
  void ask('9', undefined, true);
  await startedNow('1239');

  // 6 is first in line but is cancelled before a place is free, so 5 follows when 1 ends. 4
  // follows when 2 fails, since a failed download frees its place too.
  api.loadFirst(['6', '5']);
  gone.abort();
  answers.get('1')?.(200);
  await startedNow('12395');
  answers.get('2')?.(500);
  await startedNow('123954');
  expect(settled).toEqual(['cached', '6 failed', '1', '1', '2 failed']);

  for (const id of '78') void ask(id);
  api.reset();
  // Five had settled before. The reset ends the four still downloading (3, 9, 5 and 4) and the two
  // waiting (7 and 8), which makes 11.
  await vi.waitFor(() => expect(settled).toHaveLength(11));
  for (const id of 'abc') void ask(id);
  // 7 and 8 never started, and three new downloads begin at once, so the reset gave back all
  // places.
  await startedNow('123954abc');
});

test('none begins while one on screen is looked up on the device, which may hang or fail', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const started: string[] = [];
  vi.stubGlobal('fetch', (url: string) => {
    started.push(url.slice(-1));
    return new Promise(() => {});
  });
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 't' });
  api.setMediaCache(createMediaCache(memoryCacheStore().store));
  // One pending look-up for each id, so that the test decides when the device answers.
  const lookUps = new Map([...'123456789'].map((id) => [id, deferred<null>()]));
  api.setLocalMedia({ getMedia: (id) => lookUps.get(id)!.promise });
  const startedAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    // Sorted, because this test checks which downloads have begun, not in what order.
    return started.toSorted().join('');
  };
  const askAll = (ids: string, signal?: AbortSignal) => {
    // Aborted requests reject, and an unhandled rejection would fail the run.
    for (const id of ids) api.imageSource(id, signal).catch(() => {});
  };
  const missing = (ids: string) => {
    for (const id of ids) lookUps.get(id)!.resolve(null);
  };

  const chat = new AbortController();
  api.loadFirst(['4', '5']);
  askAll('12345', chat.signal);
  missing('1235');
  // 4 is on screen and still being looked up. 5, also on screen, may start, but 1, 2 and 3 are
  // held back so that they don't take the place 4 may need.
  expect(await startedAfter(1000)).toBe('5');
  lookUps.get('4')!.reject(new Error('the store failed'));
  // The failed look-up counts as a miss, so 4 is downloaded. With 5 and 4 running, one place is
  // left, and 1 takes it.
  expect(await startedAfter(0)).toBe('145');

  // Ends the three downloads and drops 2 and 3, so all places are free for the second half.
  chat.abort();
  api.loadFirst(['9']);
  askAll('6789');
  missing('678');
  expect(await startedAfter(1000)).toBe('145');
  // The look-up of 9 never ends. The others wait for it for more than 1 s, but have started by 2.5
  // s, so a hanging store can't block the queue for good.
  expect(await startedAfter(1500)).toBe('145678');
});

test('previews download no more than their limit', async () => {
  const { chat, upload } = await oneChat();
  const text = new Uint8Array(5000).fill(65);
  const id = await upload(text, 'a.txt');
  // One byte more than the limit tells the caller that the file goes on. The range `bytes=0-2000`
  // includes both ends and so asks for exactly 2001 bytes.
  expect((await chat.mediaPreviewBytes(id, 2000, true))?.length).toBe(2001);
  expect(await chat.mediaPreviewBytes(id, 2000, false)).toBeNull();
  expect((await chat.mediaPreviewBytes(id, 5000, false))?.length).toBe(5000);
  const file = sealFile(text);
  const sealed = await upload(file.data, 'a.bin');
  rememberFileKey(sealed, file.key, 'text/plain');
  // A sealed file can't be opened in part: it is downloaded whole, decrypted and then cut to 2001
  // bytes.
  expect((await chat.mediaPreviewBytes(sealed, 2000, true))?.length).toBe(2001);
  expect(await chat.mediaPreviewBytes(sealed, 2000, false)).toBeNull();
});

test('a preview whose download stands still is a lost answer', async () => {
  vi.useFakeTimers();
  const retry = vi.fn();
  onAnswersBack(retry);
  vi.stubGlobal('fetch', async () => new Response(new ReadableStream()));
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 't' });
  // The expectation is attached before the clock moves, or the rejection would come while nothing
  // handles it.
  const failure = expect(api.mediaPreviewBytes('a', 99, true)).rejects.toThrow('timed out');
  await vi.advanceTimersByTimeAsync(60_000);
  await failure;
  // The timeout only records that an answer was lost. The retry comes with the next request that
  // is answered, here an unrelated one.
  expect(retry).not.toHaveBeenCalled();
  vi.stubGlobal('fetch', async () => Response.json({ blocked: [] }));
  await api.blocked();
  expect(retry).toHaveBeenCalledTimes(1);
});

test('the sweep asks for 500 at a time and drops what the server lost', async () => {
  const asked: string[][] = [];
  let status = 200;
  vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => {
    const { ids } = JSON.parse(String(init.body));
    asked.push(ids);
    // Leaves out the first id of each batch, as if the server no longer had it. Three batches lose
    // one each: 1234 - 3 = 1231.
    return Response.json({ ids: ids.slice(1) }, { status });
  });
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 't' });
  const { store, entries } = memoryCacheStore();
  const refill = () => {
    for (let n = 0; n < 1234; n++) entries.set(`${n}`, { bytes: PNG, stored: n });
  };
  refill();
  api.setMediaCache(createMediaCache(store));
  await api.sweepMediaCache();
  expect(asked.map((ids) => ids.length)).toEqual([500, 500, 234]);
  expect(entries.size).toBe(1231);
  // Puts the three dropped files back behind the cache's back. Its index doesn't list them, so the
  // store can only end up empty if the whole cache is cleared.
  refill();
  status = 404;
  await api.sweepMediaCache();
  // One more request, not three: the sweep stops at the first 404.
  expect(asked).toHaveLength(4);
  expect(entries.size).toBe(0);
});

test('the cache is sealed, bounded and emptied with its key', async () => {
  const { store, entries, key } = memoryCacheStore();
  const cache = createMediaCache(store, { maxBytes: 100, maxFile: 50 });
  expect(await cache.get('a')).toBeNull();
  // Looking for an entry doesn't create a key; only the first write does.
  expect(key()).toBeNull();
  // Not awaited: `get` queues behind writes already begun and must find this one.
  void cache.put('a', PNG);
  expect(await cache.get('a')).toEqual(PNG);
  await cache.put('large', new Uint8Array(51));
  await cache.put('b', PNG);
  await cache.put('c', PNG);
  // The 51 bytes were over the file limit and were skipped. Each sealed entry takes 11 + 28 = 39
  // bytes, so two fit in 100 but three take 117, and `a`, the oldest, went.
  expect(await cache.ids()).toEqual(['b', 'c']);

  const taken = entries.get('b');
  // The bytes of `b` under the name of `c` can't be decrypted, because the id is authenticated.
  // The bad entry is deleted as well, so it isn't tried again.
  if (taken) entries.set('c', taken);
  expect(await cache.get('c')).toBeNull();
  expect(entries.has('c')).toBe(false);

  void cache.put('late', PNG);
  // A write begun before `clear` must leave neither a file nor a key behind. The next `put` then
  // makes a new key.
  await cache.clear();
  expect([entries.size, key()]).toEqual([0, null]);
  await cache.put('new', PNG);
  expect(await cache.get('new')).toEqual(PNG);
});

test('the folder is read once, while files are written and removed', async () => {
  const { store, entries } = memoryCacheStore();
  const FILE_BYTES = PNG.length + 28;
  // Not in the order in which they were written.
  for (const [name, stored] of Object.entries({ d: -1, a: -4, c: -2, b: -3 })) {
    entries.set(name, { bytes: new Uint8Array(FILE_BYTES), stored });
  }
  const { list } = store;
  const held = deferred<void>();
  // The listing is taken at once but handed over late, so it is out of date by the time the index
  // gets it.
  store.list = vi.fn(async () => {
    const listed = await list();
    await held.promise;
    return listed;
  });
  const cache = createMediaCache(store, { maxBytes: 3 * FILE_BYTES });
  const storing = [cache.put('new', PNG), cache.put('b', PNG)];
  expect(await cache.get('b')).toEqual(PNG);
  await cache.remove(['a']);
  // Four files are 156 bytes against a limit of 117, but nothing is evicted until the folder has
  // been read. Reads, writes and removals go on meanwhile.
  expect([...entries.keys()]).toEqual(['d', 'c', 'b', 'new']);
  held.resolve();
  await Promise.all(storing);
  // The late listing still has `a`, which must not return. The index becomes `c`, `d`, `new`, `b`:
  // older files by age, then the writes made meanwhile. `c` is the oldest and goes.
  expect(await cache.ids()).toEqual(['d', 'new', 'b']);
  // The system may empty the folder at any time.
  entries.clear();
  // The index still counts the three vanished files. Each `put` evicts one of them, which must
  // work although the file is gone, and the new files stay.
  for (const id of ['1', '2', '3']) await cache.put(id, PNG);
  expect([...entries.keys()]).toEqual(['1', '2', '3']);
  await cache.put('4', PNG);
  expect([...entries.keys()]).toEqual(['2', '3', '4']);
  expect(store.list).toHaveBeenCalledTimes(1);
});

test('a key that is read while the cache is emptied is not used again', async () => {
  const { store } = memoryCacheStore();
  await createMediaCache(store).put('a', PNG);
  const { loadKey } = store;
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  store.loadKey = async () => {
    // The key is fetched before the wait, so the reader holds the old key while `clear` deletes
    // it.
    const key = await loadKey();
    await held;
    return key;
  };
  const cache = createMediaCache(store);
  const reading = cache.get('a');
  // Lets the read get as far as loading the key before the cache is cleared.
  await new Promise((resolve) => setImmediate(resolve));
  await cache.clear();
  answer();
  await reading;
  await cache.put('b', PNG);
  // A second cache has only the stored key to go by. It could not open `b` if the first had sealed
  // it with the deleted key.
  expect(await createMediaCache(store).get('b')).toEqual(PNG);
});

test('a secure store that hangs leaves the cache empty, not waiting', async () => {
  const hanging = vi.spyOn(secureStore, 'get').mockReturnValue(new Promise(() => {}));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const found = createMediaCache(mobileMediaCacheStore).get('a');
  await vi.advanceTimersByTimeAsync(4000);
  // `found` is listed first and wins if it has settled. Otherwise the string wins, and the test
  // fails at once instead of hanging.
  expect(await Promise.race([found, 'waiting'])).toBeNull();
  hanging.mockRestore();
});

test('opened pictures: the least recently used goes first', () => {
  const scope = createRequestScope();
  const images = createOpenedImages(scope);
  for (let n = 0; n < 512; n++) images.put(`${n}`, `data:${n}`);
  // Reading counts as use: 0 becomes the newest, so the 513th picture pushes out 1 instead.
  images.get('0');
  images.put('512', 'data:512');
  expect([images.get('0')?.uri, images.get('1'), images.get('512')?.uri]).toEqual([
    'data:0',
    null,
    'data:512',
  ]);
  // One character over 24 Mi, so the address is too long to be kept.
  images.put('huge', 'x'.repeat(24 * 1024 * 1024 + 1));
  expect(images.get('huge')).toBeNull();
  scope.reset();
  expect(images.get('0')).toBeNull();
});
