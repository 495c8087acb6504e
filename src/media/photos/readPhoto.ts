/** Reads a picked photo. Of one that is too large to be sent itself, the start is enough. */
import { MAX_UPLOAD } from '#/model/chats/limits';
import { cacheFiles } from '#/platform/cacheFiles';
import { localAddresses } from '#/platform/localAddresses';

/** In a JPEG the location stands within these. */
const START_BYTES = 256 * 1024;

export async function readPhoto(uri: string): Promise<{ bytes: Uint8Array; isPart: boolean }> {
  const isPart = (cacheFiles.info(uri)?.size ?? 0) > MAX_UPLOAD;
  const read = isPart ? cacheFiles.readStart(uri, START_BYTES) : localAddresses.read(uri);
  return { bytes: await read, isPart };
}
