/**
 * The soak: people with two devices each exchange messages while requests get lost, the network goes
 * down, stores fail and apps are killed. Once the faults stop, every device must show each of its
 * messages exactly once, in the same order. The same seed gives the same run.
 */
import { createDevice, type Device } from '#test/simulation/device';
import type { NetworkConditions } from '#test/simulation/network';
import { createWorld, type World } from '#test/simulation/world';
import { spendWeeks } from './absence';
import { act, OUTAGE_MAX_MS, type Soak, type SoakChat, ZERO_COUNTS } from './actions';
import { turnOnEncryption } from './encryptLater';
import { problemsAfterRecovery } from './recovery';

export interface SoakOptions {
  seed: number;
  /**
   * At least 3, as the direct chats need a second and a third user. Above 6 nobody is added, since
   * the names run out.
   */
  people: number;
  /** The number of random actions. */
  steps: number;
  /** Halfway, all devices but one are off for weeks. */
  hasAbsence?: boolean;
}

const UNRELIABLE: NetworkConditions = {
  lostRequests: 0.05,
  lostAnswers: 0.05,
  refusals: 0.04,
  maxDelayMs: 400,
};
const NAMES = ['Ani', 'Budi', 'Citra', 'Dewi', 'Eko', 'Fitri'];

/**
 * Both devices of a person get the same number, differing only in the device name, so `makeChats`
 * can reduce them to one user id. None is started until all have signed in.
 */
async function signInAll(world: World, people: number): Promise<Device[]> {
  const devices: Device[] = [];
  for (const [at, name] of NAMES.slice(0, people).entries()) {
    for (const kind of ['phone', 'tablet']) {
      const device = createDevice(`+6281100000${at}1`, name, `${name}-${kind}`);
      devices.push(await world.during(device));
    }
  }
  for (const device of devices) device.start();
  await world.pass(10_000);
  return devices;
}

/** Direct chats and groups: plain and encrypted, kept on the server and on devices. */
async function makeChats(world: World, devices: Device[]): Promise<SoakChat[]> {
  // The set keeps the order of sign-in, so the first id belongs to the owner of `devices[0]`, who
  // creates every chat. That is why the groups invite `users.slice(1)`.
  const users = [...new Set(devices.map(({ userId }) => userId))];
  const [, second, third] = users as [string, string, string];
  const { chats } = devices[0]!;
  // `creating` has already begun when it is passed in. The chats still come one after another,
  // because each `make` in the list below is awaited before the next argument is evaluated.
  // `prepare` has to wait for the id.
  const make = async (
    title: string,
    creating: Promise<string>,
    prepare?: (id: string) => Promise<unknown>,
  ): Promise<SoakChat> => {
    const id = await world.during(creating);
    await world.pass(3000);
    if (prepare) await world.during(prepare(id));
    await world.pass(3000);
    return { id, title };
  };
  const group = (title: string) => chats.createGroup(title, users.slice(1));
  const encrypt = (id: string) => chats.enableE2EE(id);
  return [
    await make('direct, on the server', chats.createDirect(second)),
    await make('direct, encrypted', chats.createDirect(third), encrypt),
    await make('group, on the server', group('1')),
    await make('group, on one device', group('2'), (id) => chats.setStorage(id, 'device')),
    await make('group, encrypted', group('3'), encrypt),
    { ...(await make('changing storage', group('6'))), hasChangingStorage: true },
    { ...(await make('changing members', group('4'))), hasChangingMembers: true },
    {
      ...(await make('changing members, encrypted', group('5'), encrypt)),
      hasChangingMembers: true,
    },
    { ...(await make('encrypted later', group('7'))), isEncryptedLater: true },
  ];
}

/**
 * Signs in and makes the chats first, then turns on the faults, acts at random and checks what is
 * left after recovery. Problems are returned, not thrown, so the caller can print the counts
 * beside them.
 */
export async function runSoak({ seed, people, steps, hasAbsence }: SoakOptions) {
  const world = createWorld(seed);
  const startedAt = Date.now();
  let devices: Device[] = [];
  try {
    devices = await signInAll(world, people);
    const chats = await makeChats(world, devices);
    // Set only now, so that these fault rates don't apply to sign-in and the making of chats, on
    // which all later steps depend.
    world.network.conditions = UNRELIABLE;
    const soak: Soak = {
      world,
      devices,
      chats,
      sent: new Map(),
      removed: new Map(),
      counts: { ...ZERO_COUNTS },
    };
    for (let step = 0; step < steps; step++) {
      // Every tenth step once a quarter has passed: with 250 steps the bound is 62.5, so the calls
      // come at 65, 75 and so on up to 245.
      if (step % 10 === 5 && step >= steps / 4) turnOnEncryption(soak);
      // Rounded down because an odd number of steps has no whole half: 251 gives 125, where 125.5
      // would never equal a step.
      if (hasAbsence && step === Math.floor(steps / 2)) await spendWeeks(soak);
      // Not awaited, so an action may still be under way when the next begins. The pause is 0 to
      // 1499 ms, drawn from the world's own random source to keep it tied to the seed.
      act(soak);
      await world.pass(Math.floor(world.random() * 1500));
    }
    const problems = await problemsAfterRecovery(soak, { outageMs: OUTAGE_MAX_MS, returns: 4 });
    // Hours to one decimal: 5,400,000 ms is 15 tenths, so 1.5.
    const hours = Math.round((Date.now() - startedAt) / 360_000) / 10;
    const counts = { ...soak.counts, devices: devices.length, hours, ...world.network.traffic };
    return { problems, counts };
  } finally {
    // Also runs when a step throws, and ends the devices before the world they run in.
    for (const device of devices) device.kill();
    world.close();
  }
}
