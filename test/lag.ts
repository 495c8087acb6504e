/**
 * Random delays for journeys (`npm run shake`). The local server and the stand-ins answer at once,
 * so without them an app or a test that relies on one order of events nearly always passes.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Service } from '#server/handler';

/** The longest delay of the network and of native code, so that the user gets ahead of the app. */
const LAG_MS = Number(process.env.LAG_MS ?? 0);
/** The pause before each step of the user, so that the app gets ahead of the user. */
export const PAUSE_MS = Number(process.env.PAUSE_MS ?? 0);

/** Mostly short and now and then long, which changes the order of events more than even delays do. */
export const randomLagMs = (share = 1) => Math.floor(Math.random() ** 3 * LAG_MS * share);

/** Settles like `work`, but later. `share` scales the delay down, for calls that come in hundreds. */
export function lagged<T>(work: Promise<T>, share?: number): Promise<T> {
  const delayMs = randomLagMs(share);
  return delayMs > 0 ? work.finally(() => sleep(delayMs)) : work;
}

/** Delays each request on its way in, its response on the way out, and each event of a stream. */
export function withLag(handle: Service['handle']): Service['handle'] {
  if (!LAG_MS) return handle;
  return async (request) => {
    await sleep(randomLagMs());
    const response = await lagged(handle(request));
    if (!response.body || response.headers.get('Content-Type') !== 'text/event-stream') {
      return response;
    }
    const delayEvents = new TransformStream({
      transform: async (event, out) => out.enqueue(await lagged(Promise.resolve(event))),
    });
    return new Response(response.body.pipeThrough(delayEvents), response);
  };
}
