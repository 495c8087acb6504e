/*
 * Feeds `readPreviewPrefix` with made-up answers and compares only how many bytes come back, with
 * null for a refused file. `read` builds status, headers and body separately, so that a test can
 * let them contradict each other, and sends them through `fetchT`.
 */
import { expect, test } from 'vitest';
import { fetchT } from '#/net/http/timedFetch';
import { readPreviewPrefix } from './previewPrefix';

interface Served {
  status?: number;
  range?: string;
  length?: number;
  /** The sizes of the chunks that the body delivers. */
  pieces: number[];
}

async function read({ status = 200, range, length, pieces }: Served, limit: number, whole = false) {
  const headers = new Headers();
  if (range) headers.set('Content-Range', range);
  if (length !== undefined) headers.set('Content-Length', String(length));
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const size of pieces) controller.enqueue(new Uint8Array(size));
      controller.close();
    },
  });
  const transport = async () => new Response(body, { status, headers });
  const response = await fetchT('http://preview.test/v1/media/a', {}, transport);
  const bytes = await readPreviewPrefix(response, limit, new AbortController().signal, whole);
  return bytes?.length ?? null;
}

const part = (range: string, pieces: number[]): Served => ({ status: 206, range, pieces });

test('reads at most the limit, and all of the announced length', async () => {
  expect(await read(part('bytes 0-1023/5000', [1000, 24]), 1024)).toBe(1024);
  // The total of 5000 already rules out the whole file, before the body is read.
  expect(await read(part('bytes 0-1023/5000', [1024]), 1024, true)).toBeNull();
  expect(await read(part('bytes 0-99/100', [100]), 1024)).toBe(100);
  // Takes 60,000 bytes and then 40,000 of the second chunk; the buffer grows from 65,536 to
  // exactly the limit.
  expect(await read({ pieces: [60_000, 60_000, 80_000] }, 100_000)).toBe(100_000);
  expect(await read({ pieces: [60_000, 60_000] }, 100_000, true)).toBeNull();
  // A length equal to the limit already counts as too long.
  expect(await read({ length: 100, pieces: [100] }, 100, true)).toBeNull();
  expect(await read({ pieces: [] }, 100)).toBe(0);
});

test('responses that contradict their headers', async () => {
  await expect(read(part('bytes 0-99/100', [80]), 1024)).rejects.toThrow('Incomplete preview body');
  await expect(read(part('bytes 0-49/100', [50]), 1024)).rejects.toThrow(
    'Incomplete preview range',
  );
  await expect(read(part('bytes 10-99/100', [90]), 1024)).rejects.toThrow('Invalid preview range');
  // The 33rd empty chunk in a row is one more than MAX_EMPTY_CHUNKS allows.
  const stuck = { pieces: Array(40).fill(0) };
  await expect(read(stuck, 1024)).rejects.toThrow('did not make progress');
});
