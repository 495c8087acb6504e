/**
 * Reads files that are being sent. Another app is asked only once for its file, however long it takes
 * to hand it over.
 */
import { failAfter } from '#/base/failAfter';
import { bytesOf } from '#/net/media/uploads';
import type { UploadBody } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import { localAddresses } from '#/platform/localAddresses';
import { overwriteFile } from '#/store/overwriteFile';

const READ_MS = 30_000;

export const isOfAnotherApp = (body: UploadBody): body is { uri: string } =>
  'uri' in body && body.uri.startsWith('content:');

let lastCopy = 0;

/**
 * The phone reads a file on the thread that also starts all requests, so the whole app would be
 * offline until the other one has answered. Copies have threads of their own. Undefined if there is no
 * room for a copy, and for a stream, whose copy is empty.
 */
async function readCopy(uri: string): Promise<Uint8Array | undefined> {
  const path = `cache/qm-unsent-${Date.now().toString(36)}-${++lastCopy}`;
  try {
    const copy = await cacheFiles.copy(uri, path);
    return copy.size > 0 ? await localAddresses.read(copy.uri) : undefined;
  } catch {
    // The file itself is read instead, and tells whether it can be.
    return undefined;
  } finally {
    overwriteFile(path);
    await cacheFiles.remove(path).catch(() => {
      // The next start of the app removes all files with such a name.
    });
  }
}

const read = async (body: UploadBody) =>
  (isOfAnotherApp(body) && (await readCopy(body.uri))) || bytesOf(body);

/** The reads in progress. */
const reads = new WeakMap<UploadBody, Promise<Uint8Array>>();

export function contentOnce(body: UploadBody): Promise<Uint8Array> {
  const running = reads.get(body) ?? read(body).finally(() => reads.delete(body));
  reads.set(body, running);
  return running;
}

/** Another app may never answer, and other files wait until this has ended. */
export const readSource = (body: UploadBody) =>
  failAfter(contentOnce(body), READ_MS, 'the source did not answer');
