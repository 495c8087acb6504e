/*
 * Checks which previews are given up once files are sent, and in which order addresses are
 * revoked. Reporting a surplus releases nothing; that takes a separate call.
 */
import { expect, test } from 'vitest';
import { createPreviewUrls } from './previewUrls';

const MB = 1024 * 1024;

function previews() {
  const revoked: string[] = [];
  const urls = createPreviewUrls((url) => revoked.push(url));
  const send = (id: string, size: number) => {
    urls.add('c1', id, `url:${id}`, size);
    return urls.sent(id).map((ref) => ref.id);
  };
  return { urls, revoked, send };
}

test('keeps the twenty newest sent previews, and all that are still being sent', () => {
  const { urls, send } = previews();
  // Its 100 MB don't count towards the limits, because it is never marked as sent.
  urls.add('c1', 'sending', 'url', 100 * MB);
  for (let n = 1; n <= 20; n++) expect(send(`m${n}`, 1)).toEqual([]);
  expect(send('m21', 1)).toEqual(['m1']);
});

test('keeps no more than forty megabytes, but always the last one', () => {
  const { urls, send, revoked } = previews();
  expect(send('a', 24 * MB)).toEqual([]);
  expect(send('b', 24 * MB)).toEqual(['a']);
  urls.release('a');
  // 84 MB are over the limit, so b goes; c stays despite its 60 MB, being the one just sent.
  expect(send('c', 60 * MB)).toEqual(['b']);
  urls.add('c2', 'd', 'url:d', 1);
  urls.releaseChat('c2');
  urls.releaseAll();
  expect(revoked).toEqual(['url:a', 'url:d', 'url:b', 'url:c']);
});
