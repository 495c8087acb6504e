/** What happens to loads that failed, and to searches, when the server can be reached again. */
import { expect, test } from 'vitest';
import { messageId } from '#server/testClient';
import { video } from '../native/video';
import { createWorld } from '../world';

/**
 * Signs in, receives one message and waits for a live stream, because a reconnection needs a
 * stream that can be dropped.
 */
async function start() {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  const { chatId } = await world.say(budi, ani, 'Hello');
  await ani.see(/^Budi, Hello/);
  // A fresh array on each call matters: the set on the service changes, and a list taken before
  // the drop must keep the old streams.
  const streams = () => [...world.service.state.streams];
  await ani.waitFor(() => streams().length > 0);
  return {
    world,
    ani,
    budi,
    /** An outage too short to be shown as offline. */
    async reconnect() {
      const old = streams();
      await world.control('/stream', { user: ani.id, do: 'drop' });
      // The streams are compared by identity. Their number could be the same before and after,
      // since one goes and another comes.
      await ani.waitFor(() => streams().some((stream) => !old.includes(stream)));
    },
    async receive(name: string) {
      const chat = `/v1/conversations/${chatId}`;
      const { id } = await budi.request(`POST ${chat}/media?name=${name}`, Uint8Array.of(97, 98));
      await budi.request(`POST ${chat}/messages`, { id: messageId(), body: '', mediaId: id });
      // Ends inside the chat, so callers can press the received file at once.
      await ani.press(/^Budi, /);
    },
  };
}

test('a failed load recovers after an outage too short to be shown as offline', async () => {
  const { world, ani, budi, reconnect } = await start();
  const { token } = await budi.request('POST /v1/me/invites', { expiresInHours: 24, maxUses: 0 });
  // The original handler is kept in a variable before it is replaced. A wrapper that called
  // world.service.handle would call itself without end.
  const { handle } = world.service;
  // Requests for invites alone fail; the stream and the rest keep working, so the phone has no
  // reason to appear offline.
  world.service.handle = async (request) =>
    request.url.includes('/v1/invites/') ? new Response('', { status: 500 }) : handle(request);
  ani.openLink(`quelmor://join/${token}`);
  await ani.see('Try again');

  // The handler is restored before the stream is dropped, so the load that follows the
  // reconnection can succeed. "Try again" is never pressed.
  world.service.handle = handle;
  await reconnect();
  await ani.see('Budi invites you to chat.');
});

test('a search also finds what came during an outage, and keeps it without an answer', async () => {
  const { world, ani, budi, reconnect } = await start();
  await ani.type('Search conversations', 'lunch');
  await ani.see('No results');
  await world.say(budi, ani, 'Lunch at one?');
  // A later message takes the place of the searched one as the chat's latest, so the text below
  // has to come from the search.
  await world.say(budi, ani, 'Bye');
  await reconnect();
  await ani.see(/Lunch at one/);

  const { handle } = world.service;
  let lost = 0;
  world.service.handle = async (request) => {
    if (!request.url.includes('/v1/search')) return handle(request);
    lost += 1;
    return new Response('', { status: 500 });
  };
  await reconnect();
  // The results may be judged only after a repeated search has really failed; before that, their
  // presence would say nothing about a lost answer.
  await ani.waitFor(() => lost > 0);
  await ani.see(/Lunch at one/);
});

test('a file whose download breaks off is downloaded by itself only once more', async () => {
  const { world, ani, reconnect, receive } = await start();
  await receive('plan.txt');
  const { handle } = world.service;
  let downloads = 0;
  world.service.handle = async (request) => {
    // The real answer is fetched first, so the broken one keeps its status and headers. Its body
    // fails at the first read, which looks like a download that started and broke off.
    const response = await handle(request);
    if (!request.url.includes('/v1/media/')) return response;
    downloads += 1;
    const broken = new ReadableStream({ pull: (body) => body.error(new Error('broken off')) });
    return new Response(broken, response);
  };
  await ani.press('Open file plan.txt');
  await ani.see('Try again');
  await reconnect();
  // The first download came from the press and the second from the reconnection. The next
  // reconnection must add none, so the count ends at 2.
  await ani.waitFor(() => downloads === 2);
  await ani.see('Try again');
  await reconnect();
  await ani.see('Try again');
  expect(downloads).toBe(2);
});

test('a video that failed is started again once, but not in the background', async () => {
  const { world, ani, budi, receive } = await start();
  await receive('clip.mp4');
  const player = ani.native(video);
  player.fails = true;
  await ani.press('Play video clip.mp4');
  await ani.see('Try again');

  // Holding this answer lets the phone go to the background between a request and its answer, so
  // the answer arrives while the app is out of sight.
  const release = world.holdAnswer('GET /v1/conversations');
  const lists = async () => {
    const log = (await world.control('/log')) as { method: string; path: string }[];
    return log.filter(({ method, path }) => `${method} ${path}` === 'GET /v1/conversations').length;
  };
  // The log already holds the lists loaded since sign-up, so the wait below compares with this
  // number and not with zero.
  const before = await lists();
  await world.control('/fault', { method: 'GET', path: '/v1/conversations/*', lose: true });
  await world.say(budi, ani, 'Did you see it?');
  await ani.waitFor(async () => (await lists()) > before);
  ani.setAppState('background');
  release();
  await ani.see('Try again');
  // Each start of the player adds a source. One means that the answer in the background did not
  // start the video again.
  expect(player.sources).toHaveLength(1);
  ani.setAppState('active');
  await ani.waitFor(() => player.sources.length === 2);
  await ani.see('Try again');
  ani.setAppState('background');
  ani.setAppState('active');
  await ani.see('Try again');
  // The first return to the foreground used up the one automatic start, so a second return leaves
  // the count at 2.
  expect(player.sources).toHaveLength(2);
});
