/** Makes a plain temporary copy of an attachment. The caller removes it with `discard`. */
import { abortError } from '#/base/errors';
import { fileKeyOf } from '#/crypto/fileKeys';
import { auth, chatApi } from '#/net/clients';
import { linkSignals } from '#/net/http/linkedSignal';
import type { MediaApi } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { discard, temporaryPath } from './temporaryFiles';

export type CopySource = Pick<MediaApi, 'isKept' | 'isLoading' | 'mediaBytes' | 'mediaSource'>;

/** True when the server can't serve the plain bytes: they are encrypted, or kept on this device. */
export const isLocalMedia = async (mediaId: string, media: CopySource = chatApi) =>
  Boolean(fileKeyOf(mediaId)) || media.isKept(mediaId);

export async function localCopy(
  mediaId: string,
  name: string,
  caller?: AbortSignal,
  media: CopySource = chatApi,
): Promise<LocalFile> {
  const path = temporaryPath(mediaId.slice(0, 16), name);
  // The system's downloader knows nothing of accounts, and would go on after a sign-out.
  const { signal, close } = linkSignals(auth.session().signal, caller);
  async function step<T>(work: () => Promise<T>): Promise<T> {
    if (signal.aborted) throw abortError();
    const result = await work();
    if (signal.aborted) throw abortError();
    return result;
  }
  try {
    if ((await step(() => isLocalMedia(mediaId, media))) || media.isLoading(mediaId)) {
      const bytes = await step(() => media.mediaBytes(mediaId, signal));
      return await step(() => cacheFiles.write(path, bytes));
    }
    const source = await step(() => media.mediaSource(mediaId, signal));
    // A picture that is open already comes as inline data, which the downloader doesn't take.
    if (source.uri.startsWith('data:')) {
      const bytes = await step(() => media.mediaBytes(mediaId, signal));
      return await step(() => cacheFiles.write(path, bytes));
    }
    return await step(() => cacheFiles.download(source, path, signal));
  } catch (error) {
    await discard(path);
    throw signal.aborted ? abortError('attachment copy cancelled') : error;
  } finally {
    close();
  }
}
