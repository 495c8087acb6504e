/** A load that failed during an outage is repeated when the server can be reached again. */
import { test } from 'vitest';
import { createWorld } from '../world';

test('a failed load recovers after an outage too short to be shown as offline', async () => {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  const budi = await world.addUser('Budi');
  await world.say(budi, ani, 'Hello');
  await ani.see(/^Budi, Hello/);
  await ani.waitFor(() => [...world.service.state.streams].length > 0);
  const { token } = await budi.request('POST /v1/me/invites', { expiresInHours: 24, maxUses: 0 });
  const { handle } = world.service;
  world.service.handle = async (request) =>
    request.url.includes('/v1/invites/') ? new Response('', { status: 500 }) : handle(request);
  ani.openLink(`quelmor://join/${token}`);
  await ani.see('Try again');

  world.service.handle = handle;
  await world.control('/stream', { user: ani.id, do: 'drop' });
  await ani.see('Budi invites you to chat.');
});
