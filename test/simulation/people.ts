/** A few people with running apps on one clock, for tests of the engine as a whole. */
import { createDevice, type Device } from './device';
import { createWorld, type World } from './world';

export interface People {
  readonly world: World;
  /** Moves the clock until the work has settled. */
  during<T>(work: Promise<T>): Promise<T>;
  /** Signs in and starts the app. The same number with another id is a second device. */
  phone(name: string, number: string, id?: string): Promise<Device>;
  /** Two people with a chat. */
  pair(): Promise<{ ani: Device; budi: Device; chatId: string }>;
  /** The requests that the server got since the last call, as "METHOD /path". */
  requests(matching: RegExp): Promise<string[]>;
  close(): void;
}

interface Logged {
  method: string;
  path: string;
}

export function createPeople(seed = 7): People {
  const world = createWorld(seed);
  const { during } = world;
  const devices: Device[] = [];
  let seen = 0;

  async function phone(name: string, number: string, id = `d${name}`) {
    const device = await during(createDevice(number, name, id));
    devices.push(device);
    device.start();
    await world.pass(2000);
    return device;
  }

  return {
    world,
    during,
    phone,
    async pair() {
      const ani = await phone('Ani', '+628110000001');
      const budi = await phone('Budi', '+628110000002');
      const chatId = await during(ani.chats.createDirect(budi.userId));
      await world.pass(1000);
      return { ani, budi, chatId };
    },
    async requests(matching) {
      const log = (await world.service.control('/log')) as Logged[];
      const lines = log.slice(seen).map(({ method, path }) => `${method} ${path}`);
      seen = log.length;
      return lines.filter((line) => matching.test(line));
    },
    close() {
      for (const device of devices) device.kill();
      world.close();
    },
  };
}
