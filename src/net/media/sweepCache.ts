/** Removes media that the server no longer serves from the disk cache. */
import { ApiError } from '#/base/errors';
import type { Caller } from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import type { MediaCache } from '#/net/types';

const CHECK_AT_ONCE = 500;

export async function sweepCache({ json }: Caller, cache: MediaCache): Promise<void> {
  try {
    const ids = await cache.ids();
    for (let at = 0; at < ids.length; at += CHECK_AT_ONCE) {
      const batch = ids.slice(at, at + CHECK_AT_ONCE);
      const answer = await json('POST', '/v1/media/check', { body: { ids: batch } });
      const served = new Set(listIn<string>(answer, 'ids'));
      const lost = batch.filter((id) => !served.has(id));
      if (lost.length > 0) await cache.remove(lost);
    }
  } catch (error) {
    // The sweep is best effort; the next one finds the same entries again.
    if (error instanceof ApiError && error.status === 404) await cache.clear().catch(() => {});
  }
}
