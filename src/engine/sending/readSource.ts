/**
 * Reads files that are being sent. Another app is asked only once for its file, however long it takes
 * to hand it over.
 */
import { failAfter } from '#/base/failAfter';
import { bytesOf } from '#/net/media/uploads';
import type { UploadBody } from '#/net/types';

const READ_MS = 30_000;

export const isOfAnotherApp = (body: UploadBody) =>
  'uri' in body && body.uri.startsWith('content:');

/** The reads in progress. */
const reads = new WeakMap<UploadBody, Promise<Uint8Array>>();

export function contentOnce(body: UploadBody): Promise<Uint8Array> {
  const running = reads.get(body) ?? bytesOf(body).finally(() => reads.delete(body));
  reads.set(body, running);
  return running;
}

/** Another app may never answer, and other files wait until this has ended. */
export const readSource = (body: UploadBody) =>
  failAfter(contentOnce(body), READ_MS, 'the source did not answer');
