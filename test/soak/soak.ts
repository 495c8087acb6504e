/**
 * People with two devices each write to one another while the network loses answers, streams break,
 * stores fail and apps end at any moment. Once it is calm again, every message must stand exactly
 * once, in the same order, on every device that should have it.
 */
import type { MessageRow } from '#/model/records';
import { act, type Figures, type Soak, type SoakChat } from './deeds';
import { createDevice, type Device } from './device';
import { judge } from './verdict';
import { CALM, createWorld, type Weather, type World } from './world';

export interface SoakOptions {
  seed: number;
  people: number;
  /** How many things happen. */
  steps: number;
}

const STORM: Weather = { lostRequests: 0.05, lostAnswers: 0.05, refusals: 0.04, maxDelayMs: 400 };
const NAMES = ['Ani', 'Budi', 'Citra', 'Dewi', 'Eko', 'Fitri'];

/** Awaits what needs the clock to move. */
async function during<T>(world: World, work: Promise<T>): Promise<T> {
  let isDone = false;
  const settled = work.finally(() => {
    isDone = true;
  });
  settled.catch(() => {});
  for (let turns = 0; !isDone && turns < 6000; turns++) await world.pass(50);
  if (!isDone) throw new Error('the soak waits in vain');
  return settled;
}

/** How long the real machine took must not move anything that follows. */
const toFullMinutes = (world: World, minutes: number) =>
  world.pass(minutes * 60_000 - (Date.now() % (minutes * 60_000)));

async function signInAll(world: World, people: number): Promise<Device[]> {
  const devices: Device[] = [];
  for (const [at, name] of NAMES.slice(0, people).entries()) {
    for (const kind of ['phone', 'tablet']) {
      const device = createDevice(`+6281100000${at}1`, name, `${name}-${kind}`);
      devices.push(await during(world, device));
    }
  }
  await toFullMinutes(world, 5);
  for (const device of devices) device.start();
  await toFullMinutes(world, 1);
  return devices;
}

/** Plain and encrypted, for two and for all, on the server and on devices. */
async function makeChats(world: World, devices: Device[]): Promise<SoakChat[]> {
  const users = [...new Set(devices.map(({ userId }) => userId))];
  const [, second, third] = users as [string, string, string];
  const { chats } = devices[0]!;
  const make = async (
    title: string,
    creating: Promise<string>,
    prepare?: (id: string) => Promise<unknown>,
  ): Promise<SoakChat> => {
    const id = await during(world, creating);
    await world.pass(3000);
    if (prepare) await during(world, prepare(id));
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
    { ...(await make('group, moved', group('6'))), isMoved: true },
    { ...(await make('visited', group('4'))), isVisited: true },
    { ...(await make('visited, encrypted', group('5'), encrypt)), isVisited: true },
  ];
}

/** Everything that the device shows of a chat, oldest first. */
async function readThrough(world: World, device: Device, chatId: string): Promise<MessageRow[]> {
  device.open(chatId);
  await world.pass(4000);
  while (await during(world, device.chats.loadOlder(chatId, 100))) await world.pass(1000);
  await world.pass(1000);
  return (device.row(chatId)?.messages ?? []).filter(({ kind }) => kind !== 'system');
}

/** As people do when a file has not gone out. */
function retryFiles({ devices, chats }: Soak) {
  for (const device of devices) {
    for (const { id } of chats) {
      for (const row of device.row(id)?.messages ?? []) {
        if (row.fileName && row.status === 'failed') device.chats.retry(id, row);
      }
    }
  }
}

async function comeToRest(soak: Soak) {
  const { world, devices } = soak;
  world.weather = CALM;
  for (const device of devices) device.start();
  // What was left unsent is tried again after each return to the app.
  for (let returns = 0; returns < 4; returns++) {
    await world.pass(60_000);
    for (const device of devices) device.chats.resume();
    retryFiles(soak);
  }
  await world.pass(60_000);
}

const noFigures: Figures = {
  messages: 0,
  files: 0,
  scheduled: 0,
  edits: 0,
  deletions: 0,
  reactions: 0,
  comings: 0,
  switches: 0,
  clears: 0,
  signOuts: 0,
  kills: 0,
  storeFailures: 0,
};

export async function runSoak({ seed, people, steps }: SoakOptions) {
  const world = createWorld(seed);
  const startedAt = Date.now();
  let devices: Device[] = [];
  try {
    devices = await signInAll(world, people);
    const chats = await makeChats(world, devices);
    // All passes begin anew together: their rhythm must not hang on how long the setting-up took.
    for (const device of devices) device.kill();
    await toFullMinutes(world, 5);
    for (const device of devices) device.start();
    await toFullMinutes(world, 1);
    world.weather = STORM;
    Object.assign(world.counts, { requests: 0, lost: 0, refused: 0 });
    const soak: Soak = { world, devices, chats, sent: new Map(), figures: { ...noFigures } };
    for (let step = 0; step < steps; step++) {
      act(soak);
      await world.pass(Math.floor(world.chance() * 1500));
    }
    await comeToRest(soak);
    const problems = await judge(soak, (device, id) => readThrough(world, device, id));
    const hours = Math.round((Date.now() - startedAt) / 360_000) / 10;
    const figures = { ...soak.figures, devices: devices.length, hours, ...world.counts };
    return { problems, figures };
  } finally {
    for (const device of devices) device.kill();
    world.close();
  }
}
