/** Members of one notes space, who all have it open. They share one simulated clock. */
import { refreshInBackground } from '#/spaces/core/sync/spaceController';
import { signIn } from '#server/testClient';
import type { Message } from '#server/types';
import { seedSpace } from '#test/spaceSeed';
import { createSpaceDevice, type SpaceDevice } from './spaceDevice';
import { createWorld, type World } from './world';

/** How soon a device learns of a change. */
const ANNOUNCED_MS = 100;

export interface SpaceMembers {
  world: World;
  devices: SpaceDevice[];
  /** The operations that the server has, in its order. */
  log: readonly Message[];
  close(): void;
}

export async function createSpaceMembers(seed: number, count: number): Promise<SpaceMembers> {
  const world = createWorld(seed);
  const { service, during } = world;
  const devices: SpaceDevice[] = [];
  for (let n = 0; n < count; n++) devices.push(await during(createSpaceDevice(`+62812000000${n}`)));
  const members = Object.fromEntries(devices.map(({ meId }) => [meId, 'editor' as const]));
  const owner = await during(signIn(service));
  const chatId = await during(seedSpace(owner, { type: 'notes', members }));
  const log = service.state.chats.get(chatId)!.messages;
  let announced = 0;
  const timer = setInterval(() => {
    if (log.length === announced) return;
    announced = log.length;
    for (const { space } of devices) if (space) refreshInBackground(space.refresh);
  }, ANNOUNCED_MS);
  for (const device of devices) device.start(chatId);
  await world.pass(1000);
  return {
    world,
    devices,
    log,
    close() {
      clearInterval(timer);
      for (const device of devices) device.kill();
      world.close();
    },
  };
}
