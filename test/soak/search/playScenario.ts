/**
 * Plays one scenario, with a fault at one request or write of Ani's phone, or without. The same
 * arguments give the same run.
 */
import { sql } from '#/platform/sql';
import { tracked } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { createPeople, type People } from '#test/simulation/people';
import { type Soak, type SoakChat, ZERO_COUNTS } from '../actions';
import { problemsAfterRecovery } from '../recovery';
import { requestFaults, writeFaults } from './faults';
import type { Scenario } from './scenarios';

const SEED = 7;
const STEP_MS = 700;
const START_MS = 500;
/** The last steps may take this long. */
const SETTLE_MS = 3000;
const RECOVERY = { outageMs: 10_000, returns: 2 };

export interface Hit {
  /** A name in `requestFaults` or `writeFaults`. */
  fault: string;
  /** Counted from 1 when the first step begins. */
  position: number;
}

async function noteSaved({ sent }: Soak, { store }: Device) {
  const outbox = await tracked('store', store.getMeta('outbox'));
  const copies = await tracked('store', store.mediaOf('unsent'));
  const hasCopy = (id: string) => copies.some(({ mediaId }) => mediaId.endsWith(id));
  for (const [id, one] of sent) {
    if (!outbox?.includes(id) || (one.isFile && !hasCopy(id))) continue;
    one.isSaved = true;
    // The copy of a photo is stored later than the others are checked.
    if (one.isFile && !one.isDiscarded) one.mustArrive = true;
  }
}

/** Counts the device's requests and writes, and makes the fault happen at its position. */
function watch(soak: Soak, device: Device, hit?: Hit) {
  const { network } = soak.world;
  const counts = { requests: 0, writes: 0 };
  const exchange = network.exchange;
  network.exchange = (one) => {
    if (one.device !== device.id) return exchange(one);
    counts.requests += 1;
    const fault = counts.requests === hit?.position && requestFaults[hit.fault];
    return fault ? fault(one, device) : exchange(one);
  };
  const onWritten = () => {
    counts.writes += 1;
    void noteSaved(soak, device);
    device.afterWrites(1, onWritten);
    if (counts.writes === hit?.position) writeFaults[hit.fault]?.(device);
  };
  device.afterWrites(1, onWritten);
  const stop = () => {
    network.exchange = exchange;
    device.afterWrites(Number.POSITIVE_INFINITY, () => {});
  };
  return { counts, stop };
}

async function playSteps({ steps }: Scenario, soak: Soak, actors: Record<'Ani' | 'Budi', Device>) {
  const { world, chats } = soak;
  for (const [who, action, pauseMs = STEP_MS] of steps) {
    const killed = Object.values(actors).filter(({ isRunning }) => !isRunning);
    for (const device of killed) device.start();
    if (killed.length > 0) await world.pass(START_MS);
    action(soak, actors[who], chats[0]!);
    await world.pass(pauseMs);
  }
  await world.pass(SETTLE_MS);
}

async function makeChat({ world, during }: People, ani: Device, budi: Device, scenario: Scenario) {
  const { isGroup, isEncrypted } = scenario;
  const id = await during(
    isGroup ? budi.chats.createGroup('Trip', [ani.userId]) : budi.chats.createDirect(ani.userId),
  );
  await world.pass(1000);
  if (isEncrypted) await during(budi.chats.enableE2EE(id));
  for (const device of [ani, budi]) device.open(id);
  await world.pass(3000);
  return { id, title: 'the chat' } satisfies SoakChat;
}

export async function playScenario(scenario: Scenario, hit?: Hit) {
  const people = createPeople(SEED);
  const { world } = people;
  try {
    const ani = await people.phone('Ani', '+628110000001', 'Ani-phone');
    const budi = await people.phone('Budi', '+628110000002', 'Budi-phone');
    const chat = await makeChat(people, ani, budi, scenario);
    const soak: Soak = {
      world,
      devices: [ani, budi],
      chats: [chat],
      sent: new Map(),
      removed: new Map(),
      counts: { ...ZERO_COUNTS },
    };
    const { counts, stop } = watch(soak, ani, hit);
    await playSteps(scenario, soak, { Ani: ani, Budi: budi });
    stop();
    return { problems: await problemsAfterRecovery(soak, RECOVERY), ...counts };
  } finally {
    people.close();
    // The search plays thousands of scenarios, and each open database takes memory.
    await sql.closeAll();
  }
}
