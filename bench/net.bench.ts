/*
 * Measures the work of the network code for an unchanged chat list and for a long event stream.
 * `listReader` replaces the global `fetch` and reads the list with or without a memo. `readEvents`
 * cuts a text into chunks, parses each block that comes out and returns the most that was held
 * back, so it serves both the time and the buffer bench.
 */
import { createAccountRequests, type Memo } from '#/net/http/accountRequests';
import { createBlockReader, parseStreamBlock } from '#/net/stream/eventStream';
import { type Bench, ratioOf } from './measure';

const CHATS = 2_000;
const conversations = Array.from({ length: CHATS }, (_, n) => ({
  id: `c${n}`,
  kind: 'direct',
  title: '',
  last: { id: `m${n}`, body: `Message ${n} `.repeat(10), seq: n },
  members: [{ userId: 'u1' }, { userId: `u${n}`, name: `Person ${n}` }],
}));
const listText = JSON.stringify({ conversations });

/** Reads the list; the fake server answers 304 to a request with an ETag. */
function listReader(memo?: Memo) {
  globalThis.fetch = async (_url, init) => {
    const isKnown = new Headers(init?.headers).has('If-None-Match');
    // A body can be read only once, so each call makes a new response. One with status 304 must
    // have none.
    return new Response(isKnown ? null : listText, {
      status: isKnown ? 304 : 200,
      headers: { ETag: '"a"' },
    });
  };
  const getAccessToken = async () => 't';
  const { json } = createAccountRequests({ baseUrl: 'http://bench.test', getAccessToken }).bind();
  return () => json('GET', '/v1/conversations', { memo });
}

const CHUNK = 16_384;
const eventText = (count: number) =>
  Array.from({ length: count }, (_, n) => `event: conv\ndata: {"c":"c${n}"}\n\n`).join('');

/** Returns the most characters that the reader buffered between two chunks. */
function readEvents(text: string): number {
  const blocks = createBlockReader();
  let mostHeld = 0;
  for (let at = 0; at < text.length; at += CHUNK) {
    for (const block of blocks.read(text.slice(at, at + CHUNK))) {
      if (!parseStreamBlock(block)) throw new Error('an event was cut');
    }
    mostHeld = Math.max(mostHeld, blocks.heldLength());
  }
  return mostHeld;
}

export const benches: Bench[] = [
  {
    name: 'an unchanged list of 2,000 chats against the same list read and parsed',
    limit: 0.2,
    async ratio() {
      const network = globalThis.fetch;
      try {
        // Without `await`, `finally` would put the real `fetch` back before the rounds have run.
        // The empty memo has no ETag yet, so its first request reads the whole list, in a warm-up
        // round.
        return await ratioOf(listReader({}), listReader());
      } finally {
        globalThis.fetch = network;
      }
    },
  },
  {
    name: '10,000 events of the stream against ten times 1,000',
    limit: 2,
    async ratio() {
      const [many, few] = [eventText(10_000), eventText(1_000)];
      return ratioOf(
        async () => readEvents(many),
        async () => {
          for (let time = 0; time < 10; time++) readEvents(few);
        },
      );
    },
  },
  {
    name: 'text buffered between two chunks of the stream against its longest block',
    limit: 1,
    async ratio() {
      const text = eventText(10_000);
      // No event has more digits than the last: its block is 33 characters, the most that may be
      // held.
      const longest = text.slice(text.lastIndexOf('event:')).length;
      return { measured: readEvents(text), baseline: longest, unit: 'characters' };
    },
  },
];
