/**
 * The engine with thousands of chats: unchanged chats must add almost nothing to a sync pass, and a
 * pass must not do more than its change asks for.
 */
import { conversation, memoryStore, server, start } from './engineInMemory';
import { type Bench, medianOf, type Ratio } from './measure';

const MANY = 5000;
const FEW = 50;
const ROUNDS = 21;
/** What a phone waits for, on an ordinary network. */
const REQUEST_MS = 80;
const WRITE_MS = 15;

const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function openedEngine(count: number) {
  const { api, requests, change } = server(count);
  // Counts `setMeta` and any store method that `memoryStore` does not define, reads included.
  let writes = 0;
  const { engine, rows } = start(
    api,
    memoryStore(undefined, () => {
      writes++;
    }),
  );
  while (!engine.snapshot().live) await sleep(20);
  // Leaves time for work that goes on after the engine is live, so that it does not fall into the
  // first pass.
  await sleep(1500);

  /** Milliseconds from the event for one changed chat to its updated row. */
  async function changedPass(at: number): Promise<number> {
    const before = rows();
    const startedAt = performance.now();
    change(at);
    // A new array from `rows()` marks the end of the pass. `setImmediate` lets pending work run
    // without a timer's delay, which would be added to the result.
    while (rows() === before) await new Promise((resolve) => setImmediate(resolve));
    const elapsed = performance.now() - startedAt;
    const old = new Set(before);
    const made = rows().filter((row) => !old.has(row)).length;
    // Rows are compared as objects: one rebuilt with equal content counts as made, so unchanged
    // chats must keep their row objects.
    if (made !== 1) throw new Error(`${made} rows were made for one changed chat`);
    return elapsed;
  }
  const waitedMs = () => requests() * REQUEST_MS + writes * WRITE_MS;
  return { changedPass, waitedMs, stop: () => engine.stop() };
}

/** Every round changes one of many chats, then one of few, and reads the text of the many. */
async function measurePasses() {
  const [many, few] = [await openedEngine(MANY), await openedEngine(FEW)];
  const text = JSON.stringify(Array.from({ length: MANY }, (_, at) => conversation(at)));
  const rounds: Record<'many' | 'few' | 'text', number>[] = [];
  // Opening the engine made requests and writes too, which are left out.
  const waitedBefore = few.waitedMs();
  for (let round = 0; round < ROUNDS; round++) {
    await sleep(350);
    // The round is also the index of the changed chat, so `ROUNDS` must not exceed `FEW`. The two
    // passes run one after the other.
    const passes = { many: await many.changedPass(round), few: await few.changedPass(round) };
    const startedAt = performance.now();
    JSON.parse(text);
    rounds.push({ ...passes, text: performance.now() - startedAt });
  }
  // The last pass gets the same time for its late requests and writes before they are counted.
  await sleep(350);
  const waited = { measured: few.waitedMs() - waitedBefore, baseline: 0, unit: 'ms' };
  // One request and one write for each round: 21 × 95 ms = 1,995 ms.
  waited.baseline = ROUNDS * (REQUEST_MS + WRITE_MS);
  many.stop();
  few.stop();
  return { rounds, waited };
}

let measuring: ReturnType<typeof measurePasses> | undefined;
/**
 * Four of the benches read the same run, which starts when the first of them asks.
 */
const passes = () => (measuring ??= measurePasses());

const againstText = async (size: 'many' | 'few'): Promise<Ratio> =>
  medianOf(
    (await passes()).rounds.map((round) => ({
      measured: round[size],
      baseline: round.text,
      unit: 'ms',
    })),
  );

export const benches: Bench[] = [
  {
    name: 'a pass over 5,000 chats where one changed, against reading their JSON',
    limit: 1.3,
    ratio: () => againstText('many'),
  },
  {
    name: 'a pass over 50 chats where one changed, against the same',
    limit: 0.12,
    ratio: () => againstText('few'),
  },
  {
    name: 'the fastest pass over 5,000 chats, against the fastest over 50',
    limit: 20,
    async ratio() {
      const { rounds } = await passes();
      // The two minima may come from different rounds. A hundred times the chats may take at most
      // twenty times as long.
      const fastest = (size: 'many' | 'few') => Math.min(...rounds.map((round) => round[size]));
      return { measured: fastest('many'), baseline: fastest('few'), unit: 'ms' };
    },
  },
  {
    name: 'requests and store writes of these passes, against one of each a pass',
    limit: 1,
    ratio: async () => (await passes()).waited,
  },
  {
    name: 'listing 1,000 stored chats before the server has answered, against one second',
    limit: 0.5,
    async ratio() {
      const chats = Array.from({ length: 1000 }, (_, at) => conversation(at));
      const store = memoryStore(new Map([['conversations', JSON.stringify(chats)]]));
      const startedAt = performance.now();
      // This server never answers `list`, so the rows can come only from the store.
      const { engine, rows } = start(server(0, false).api, store);
      while (rows().length < 1000) await new Promise((resolve) => setImmediate(resolve));
      const measured = performance.now() - startedAt;
      engine.stop();
      return { measured, baseline: 1000, unit: 'ms' };
    },
  },
];
