/*
 * Feeds `fetchPreview` with prepared responses in place of the network and checks what it makes of
 * them. The request itself, the choice and cleaning of the title, and the refusal of unsuitable
 * pages come first. The last tests use a body without end and a fetch that never settles, to show
 * that reading and waiting are both bounded.
 */
import { expect, test, vi } from 'vitest';
import { fetchPreview, PREVIEW_READ } from './fetchPreview';

const HREF = 'https://a.id/page';

function page(html: string, init: ResponseInit = {}, url = '') {
  // The mixed case shows that the type is matched regardless of case. A test's own headers come
  // last and win.
  const headers = { 'Content-Type': 'Text/HTML; charset=utf-8', ...init.headers };
  const response = new Response(html, { ...init, headers });
  // A constructed response has an empty, read-only address, so it is defined anew here. Left
  // empty, the requested link is checked instead.
  Object.defineProperty(response, 'url', { value: url });
  return async () => response;
}
const read = (html: string) => fetchPreview(HREF, page(html));

test('the page is asked for its first bytes, without cookies', async () => {
  // A partial answer, 206, counts as success. The range includes both ends, so 0-199999 is 200,000
  // bytes.
  const fetch = vi.fn(page('<title>T</title>', { status: 206 }));
  expect(await fetchPreview(HREF, fetch)).toEqual({ href: HREF, title: 'T' });
  expect(fetch).toHaveBeenCalledWith(
    HREF,
    expect.objectContaining({
      credentials: 'omit',
      headers: { Accept: 'text/html,application/xhtml+xml', Range: 'bytes=0-199999' },
    }),
  );
});

// An og:title that is blank after decoding gives way to the title element. Unknown entities and
// `&#0;` stay as written, while a lone surrogate becomes the replacement character.
test.each([
  ['<meta property="og:title" content="A &amp; B&#x21;"><title>no</title>', 'A & B!'],
  [`<META content='T' name='Twitter:Title'>`, 'T'],
  [
    '<meta property="og:title" content=" &nbsp; "><title lang="id">Ti&#116;le\n x</title>',
    'Title x',
  ],
  ['<!-- <title>no</title> --><script>"<title>no</title>"</script><title>yes</title>', 'yes'],
  ['<style><title>no</title></style ><title>a</title>', 'no'],
  ['<titles>no</titles><title>&unknown; &#0; &#xD800;</title>', '&unknown; &#0; \ufffd'],
])('%s is titled %j', async (html, title) => {
  expect((await read(html))?.title).toBe(title);
});

test('a description comes along, both cleaned and cut', async () => {
  const html = `<title>${'t'.repeat(200)}</title><meta name=description content="no"><meta name="description" content="${'d '.repeat(200)}">`;
  expect(await read(html)).toEqual({
    href: HREF,
    title: 't'.repeat(120),
    description: 'd '.repeat(100),
  });
});

// `text/htmlish` begins like an accepted type but goes on with a letter, so it is refused. The
// redirect is judged by the response's final address.
test.each([
  ['no title', page('<p>hello</p>')],
  ['another type', page('<title>T</title>', { headers: { 'Content-Type': 'text/htmlish' } })],
  ['not found', page('<title>T</title>', { status: 404 })],
  ['a redirect into the local network', page('<title>T</title>', {}, 'https://nas.local/')],
  ['no network', async () => Promise.reject(new TypeError('offline'))],
])('%s gives nothing', async (_, fetch) => {
  expect(await fetchPreview(HREF, fetch)).toBeUndefined();
});

test('of a large page only the beginning is read, and the rest is cancelled', async () => {
  const cancel = vi.fn();
  let chunks = 0;
  const body = new ReadableStream({
    pull(stream) {
      chunks++;
      stream.enqueue(
        new TextEncoder().encode(chunks === 1 ? '<title>T</title>' : ' '.repeat(50_000)),
      );
    },
    cancel,
  });
  const response = new Response(body, { headers: { 'Content-Type': 'text/html' } });
  expect((await fetchPreview(HREF, async () => response))?.title).toBe('T');
  // The title takes 16 bytes, so four more chunks of 50,000 fill the limit. The margin allows for
  // chunks that the stream prepares before they are read.
  expect(chunks * 50_000).toBeLessThan(PREVIEW_READ + 150_000);
  expect(cancel).toHaveBeenCalled();
});

test('the fetch ends on a timeout and on cancellation', async () => {
  vi.useFakeTimers();
  // This fetch ignores its signal, so only the race against the abort can end the wait.
  const never = () => new Promise<Response>(() => {});
  const slow = fetchPreview(HREF, never);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await slow).toBeUndefined();
  const stop = new AbortController();
  const unwanted = fetchPreview(HREF, never, 5000, stop.signal);
  stop.abort();
  expect(await unwanted).toBeUndefined();
  // The cancelled call must clear its own timeout too, long before the 5000 ms are over.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
