/** The connection to the local server's stand-in room: JSON lines come in, ordered posts go out. */
import type { MeshSignal } from './meshPeer.web';

export interface Switches {
  identity: string;
  mic: boolean;
  cam: boolean;
}

export type HubMessage =
  | { type: 'welcome'; identity: string; ticket: string; others: Switches[] }
  | ({ type: 'joined' | 'switched' } & Switches)
  | { type: 'left'; identity: string }
  | { type: 'signal'; identity: string; signal: MeshSignal }
  | { type: 'closed'; reason: string };

/**
 * Resolves once the headers have arrived, so a caller can go on to read the body as a stream.
 */
async function post(url: string, body: object, signal: AbortSignal): Promise<Response> {
  const headers = { 'Content-Type': 'application/json' };
  const response = await fetch(url, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
    signal,
  });
  // `fetch` rejects only when no answer comes, so an error status has to be turned into a failure
  // here.
  if (!response.ok) throw new Error(`the room answered ${response.status}`);
  return response;
}

async function* messagesOf({ body }: Response): AsyncGenerator<HubMessage> {
  let rest = '';
  for await (const text of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    // A chunk may end inside a line. After `{"a":1}\n{"b"` the first object is yielded and `{"b"`
    // waits in `rest` for the next chunk.
    const lines = (rest + text).split('\n');
    rest = lines.pop() ?? '';
    for (const line of lines) yield JSON.parse(line);
  }
}

/** Resolves on admission. `onBroken` is called when a post doesn't arrive. */
export async function joinHub(
  url: string,
  token: string,
  signal: AbortSignal,
  onBroken: () => void,
) {
  const messages = messagesOf(await post(url, { token }, signal));
  // Takes only the first message; the caller goes on with the same generator. A stream that ends
  // at once gives undefined and is refused too.
  const welcome: HubMessage | undefined = (await messages.next()).value;
  if (welcome?.type !== 'welcome') throw new Error('the room did not admit us');
  let posts: Promise<unknown> = Promise.resolve();
  return {
    welcome,
    messages,
    send(message: object) {
      const body = { ...message, ticket: welcome.ticket };
      // Each post waits for the one before. The `catch` keeps the chain usable after a failure,
      // and aborting `signal` also leads to `onBroken` for unfinished posts.
      posts = posts.then(() => post(`${url}/messages`, body, signal)).catch(onBroken);
    },
  };
}

export type Hub = Awaited<ReturnType<typeof joinHub>>;
