/*
 * Runs the phone's HTTP module against a fake streaming client and a fake file class, so no
 * request reaches the network. A test prepares the client's response with `answer` or a rejection,
 * calls `http.fetch` or `http.upload`, and checks what the client was given or what the caller
 * gets back. The client mock is shared and reset before each test, so a test that fetches must set
 * up its own response first.
 */
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Vitest moves `vi.mock` calls to the top of the module, so the mock they use has to be created
 * there too.
 */
const { client } = vi.hoisted(() => ({
  client: vi.fn<(url: string, init: RequestInit) => Promise<Response>>(),
}));
vi.mock('expo/fetch', () => ({ fetch: client }));
vi.mock('expo-file-system', () => ({
  UploadType: { BINARY_CONTENT: 0 },
  File: class {
    constructor(readonly uri: string) {}
    /**
     * Reports progress once and answers with a mixed-case header name, which shows whether the
     * module lowers it.
     */
    async upload(_url: string, { onProgress }: { onProgress(at: object): void }) {
      onProgress({ bytesSent: 3, totalBytes: 3 });
      return { status: 413, body: '{}', headers: { 'Retry-After': '9' } };
    }
  },
}));
/**
 * Loads the real module, whose own imports still get the fakes above.
 */
const { http } = await vi.importActual<typeof import('./http')>('./http.ts');

const bytes = (text: string) => new TextEncoder().encode(text);

/** Like the client's: its own `arrayBuffer` gives what has come so far, whatever happened. */
function answer(pieces: string[], length?: number, error?: Error) {
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(bytes(piece));
      if (!error) controller.close();
    },
    // Runs when the reader wants more than the queued pieces. Raising the error in `start` would
    // throw those pieces away, and the body would fail before its first byte.
    pull: (controller) => controller.error(error),
  });
  const headers = new Headers(length === undefined ? {} : { 'Content-Length': String(length) });
  // Hides a broken connection, so the tests below pass only if the module puts its own
  // `arrayBuffer` in place.
  const arrayBuffer = async () => bytes(pieces.join('')).buffer;
  // Repeated calls get the same object, and its body can be read only once.
  client.mockResolvedValue({ status: 200, headers, body, arrayBuffer } as unknown as Response);
}

beforeEach(() => void client.mockReset());

test('responses are not cached on disk, and ranges are requested uncompressed', async () => {
  answer([]);
  await http.fetch('https://a.example/list', { headers: { 'If-None-Match': '"1"' } });
  await http.fetch('https://a.example/file', { headers: { Range: 'bytes=0-9' } });
  const [list, part] = client.mock.calls.map(([, init]) =>
    Object.fromEntries(init.headers as Headers),
  );
  // An exact comparison, so it also proves that a request without a range sends no
  // `Accept-Encoding`. `Headers` lowers the names.
  expect(list).toEqual({ 'if-none-match': '"1"', 'cache-control': 'no-store' });
  expect(part).toMatchObject({ range: 'bytes=0-9', 'accept-encoding': 'identity' });
});

test.each([
  ['with its length', 6],
  ['without a length', undefined],
  ['with the length of its compressed form', 4],
])('a body comes whole, %s', async (_case, length) => {
  // Six bytes arrive each time. A stated length of 4 must not cut them short or count as a
  // failure.
  answer(['a', 'bcd', 'ef'], length);
  const body = await (await http.fetch('https://a.example/file')).arrayBuffer();
  expect(new Uint8Array(body)).toEqual(bytes('abcdef'));
});

test('a body that broke off is a failure, not a shorter file', async () => {
  // Six bytes are promised and three come, after which the stream closes normally.
  answer(['abc'], 6);
  await expect((await http.fetch('https://a.example/f')).arrayBuffer()).rejects.toThrow(
    'broke off',
  );
  answer(['abc'], undefined, new Error('connection reset'));
  await expect((await http.fetch('https://a.example/f')).arrayBuffer()).rejects.toThrow('reset');
});

test('callers get their own reason for an abort', async () => {
  client.mockRejectedValue(new Error('fetch failed: The operation was aborted.'));
  const reason = new Error('signed out');
  const signal = AbortSignal.abort(reason);
  // `toBe` asks for the very same object, because callers compare the reason by identity.
  await expect(http.fetch('https://a.example', { signal })).rejects.toBe(reason);
  await expect(http.fetch('https://a.example')).rejects.toThrow('fetch failed');
});

test('files of the phone are sent by the system', async () => {
  const onProgress = vi.fn();
  const sent = await http.upload!('https://a.example', 'content://b/1', {}, { onProgress });
  expect(sent).toEqual({ status: 413, body: '{}', headers: { 'retry-after': '9' } });
  expect(onProgress).toHaveBeenLastCalledWith(3, 3);
  // Null tells the caller to send the bytes itself.
  expect(await http.upload!('https://a.example', 'data:,x', {}, {})).toBeNull();
});
