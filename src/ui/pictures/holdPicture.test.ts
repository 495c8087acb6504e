/*
 * Checks how the picture cache shares, keeps and renews downloads, against a stubbed `fetch` that
 * refuses the token `old`. The cache outlives each test, so every case uses its own picture name.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { holdPicture } from './holdPicture.web';

const source = (name: string, token: string) => ({
  uri: `https://server.test/${name}`,
  headers: { Authorization: token },
});

const fetch = vi.fn(async (_uri: string, { headers }: { headers: { Authorization: string } }) => {
  const isOld = headers.Authorization === 'old';
  return new Response('bytes', { status: isOld ? 401 : 200 });
});
vi.stubGlobal('fetch', fetch);
afterEach(() => {
  vi.useRealTimers();
  fetch.mockClear();
});

test('a picture is fetched once for all its users and stays cached for a while', async () => {
  vi.useFakeTimers();
  const [first, second] = [holdPicture(source('a', 'new')), holdPicture(source('a', 'new'))];
  expect(await first.address).toBe(await second.address);
  first.release();
  second.release();
  vi.advanceTimersByTime(29_999);
  // One millisecond before the 30,000 run out, this hold cancels the removal. The next minute then
  // changes nothing, and a newer token alone starts no second request.
  const third = holdPicture(source('a', 'new'));
  vi.advanceTimersByTime(60_000);
  expect(await holdPicture(source('a', 'newer')).address).toBe(await third.address);
  expect(fetch).toHaveBeenCalledTimes(1);
});

test('a request with an expired token is retried with the new one', async () => {
  // The first holder keeps its own promise, which rejects; only the second holder's promise has
  // the retry chained to it.
  const refused = holdPicture(source('b', 'old'));
  const meanwhile = holdPicture(source('b', 'new'));
  await expect(refused.address).rejects.toThrow('401');
  expect(await meanwhile.address).toMatch(/^blob:/);

  // Here the failure has already removed the entry, so the second hold starts afresh.
  await expect(holdPicture(source('c', 'old')).address).rejects.toThrow('401');
  expect(await holdPicture(source('c', 'new')).address).toMatch(/^blob:/);
});
