/**
 * The soak of a space: members write in it while requests get lost or arrive late, storages are
 * full and apps are killed. Once that stops, all devices must show the same, and of each text the
 * version that was typed last. The same seed gives the same run.
 */
import { updateNote } from '#/spaces/core/ops/builders';
import { RELIABLE } from '#test/simulation/network';
import { pick } from '#test/simulation/random';
import { createSpaceMembers } from '#test/simulation/spaceMembers';
import { finalProblems, shownProblems } from './problems';
import * as act from './writers';

const UNRELIABLE = { lostRequests: 0.08, lostAnswers: 0.08, refusals: 0.04, maxDelayMs: 2500 };
const LATE_SHARE = 0.08;
const LATE_MAX_MS = 40_000;
const STEP_MAX_MS = 1500;
const RECOVERY_MS = 200_000;

const SHARES: [number, act.Action][] = [
  [35, act.type],
  [10, act.typeInSeveral],
  [10, act.addRecord],
  [10, act.tickSeveral],
  [8, act.runJob],
  [4, act.reopen],
  [3, act.fillStore],
  [3, act.slowStore],
  [5, act.kill],
  [12, act.start],
];
const ACTIONS = SHARES.flatMap(([share, action]) => Array<act.Action>(share).fill(action));

async function createSoak(seed: number): Promise<act.SpaceSoak> {
  const members = await createSpaceMembers(seed, 3);
  const { world, devices } = members;
  const writers = devices.map((device, n): act.Writer => {
    const note = { kind: 'note', id: `note-of-${n}`, last: 0 } as const;
    return {
      device,
      texts: [
        { ...note, field: 'body' },
        { ...note, field: 'title' },
      ],
    };
  });
  for (const { device, texts } of writers)
    await world.during(device.space!.send(updateNote(texts[0]!.id, {}).op));
  return { ...members, writers, versions: 0, forgotten: new Set() };
}

async function recover({ world, devices }: act.SpaceSoak) {
  world.network.conditions = RELIABLE;
  for (const device of devices) {
    device.latePostMs = () => 0;
    device.fillStore(0);
    device.start();
  }
  await world.pass(RECOVERY_MS);
  // What a job left unsent while the space was open goes out when it is opened again.
  for (const device of devices) device.reopen();
  await world.pass(RECOVERY_MS);
}

export async function runSpaceSoak(seed: number, steps: number): Promise<string[]> {
  const soak = await createSoak(seed);
  const { world, devices, writers } = soak;
  const { random } = world;
  const problems = new Set<string>();
  const look = () => {
    for (const problem of shownProblems(soak)) problems.add(problem);
  };
  try {
    world.network.conditions = UNRELIABLE;
    for (const device of devices)
      device.latePostMs = () => (random() < LATE_SHARE ? random() * LATE_MAX_MS : 0);
    for (let step = 0; step < steps; step++) {
      pick(random, ACTIONS)(soak, pick(random, writers));
      look();
      await world.pass(random() * STEP_MAX_MS);
      look();
    }
    await recover(soak);
    return [...problems, ...finalProblems(soak)];
  } finally {
    soak.close();
  }
}
