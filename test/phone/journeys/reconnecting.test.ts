/** What happens to loads that failed, and to searches, when the server can be reached again. */
import { test } from 'vitest';
import { createWorld } from '../world';

async function start() {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Hello');
  await ani.see(/^Budi, Hello/);
  const streams = () => [...world.service.state.streams];
  await ani.waitFor(() => streams().length > 0);
  return {
    ...{ world, ani, budi },
    /** An outage too short to be shown as offline. */
    async reconnect() {
      const old = streams();
      await world.control('/stream', { user: ani.id, do: 'drop' });
      await ani.waitFor(() => streams().some((stream) => !old.includes(stream)));
    },
  };
}

test('a failed load recovers after an outage too short to be shown as offline', async () => {
  const { world, ani, budi, reconnect } = await start();
  const { token } = await budi.request('POST /v1/me/invites', { expiresInHours: 24, maxUses: 0 });
  const { handle } = world.service;
  world.service.handle = async (request) =>
    request.url.includes('/v1/invites/') ? new Response('', { status: 500 }) : handle(request);
  ani.openLink(`quelmor://join/${token}`);
  await ani.see('Try again');

  world.service.handle = handle;
  await reconnect();
  await ani.see('Budi invites you to chat.');
});

test('a search also finds what came during an outage', async () => {
  const { world, ani, budi, reconnect } = await start();
  await ani.type('Search conversations', 'lunch');
  await ani.see('No results');
  await world.say(budi, ani, 'Lunch at one?');
  await world.say(budi, ani, 'Bye');
  await reconnect();
  await ani.see(/Lunch at one/);
});
