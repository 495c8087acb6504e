import type { MediaSource } from '#/net/types';
import { cacheFiles } from '#/platform/cacheFiles';
import { http } from '#/platform/http';

const CHECK_LIMIT_MS = 15_000;

/** After a picture failed to load: true when its bytes exist, so that trying again won't help. */
export async function imageBytesThere({ uri, headers }: MediaSource, signal: AbortSignal) {
  if (signal.aborted) return false;
  if (/^(file|blob):/i.test(uri)) return (cacheFiles.info(uri)?.size ?? 0) > 0;
  if (!/^https?:/i.test(uri)) return true;
  try {
    const limited = AbortSignal.any([signal, AbortSignal.timeout(CHECK_LIMIT_MS)]);
    return (await http.fetch(uri, { method: 'HEAD', headers, signal: limited })).ok;
  } catch {
    return false;
  }
}
