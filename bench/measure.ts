/**
 * A benchmark is the ratio of two figures measured in one run, so that the machine's speed cancels
 * out. Both are taken back to back in every round and usually the median round counts, so a busy
 * moment spoils one round and not the result.
 */
export interface Bench {
  name: string;
  /** The highest acceptable `measured / baseline`. */
  limit: number;
  ratio(): Promise<Ratio>;
}

/** Both sides of a ratio. The runner prints them, so that a meaningless ratio is easy to spot. */
export interface Ratio {
  measured: number;
  baseline: number;
  unit: string;
}

type Work = (round: number) => Promise<unknown>;
/** Work that measures itself. */
type Figure = (round: number) => Promise<number>;

const WARM_UPS = 2;

/** CPU time of all threads, in milliseconds. Other processes hardly change it. */
function cpuMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

const timed =
  (work: Work): Figure =>
  async (round) => {
    const start = cpuMs();
    await work(round);
    return cpuMs() - start;
  };

export function medianOf(rounds: readonly Ratio[]): Ratio {
  const sorted = rounds.toSorted((a, b) => a.measured / a.baseline - b.measured / b.baseline);
  return sorted[Math.floor(sorted.length / 2)]!;
}

/**
 * The fastest round of each side, for work that takes milliseconds and allocates much. V8's compiler
 * and garbage collector use as much time as such work, and hit either side at random.
 */
export function fastestOf(rounds: readonly Ratio[]): Ratio {
  return {
    ...rounds[0]!,
    measured: Math.min(...rounds.map(({ measured }) => measured)),
    baseline: Math.min(...rounds.map(({ baseline }) => baseline)),
  };
}

/** The two sides take turns in going first. `resultOf` turns the rounds into one result. */
export async function ratioOfFigures(
  measured: Figure,
  baseline: Figure,
  rounds: number,
  unit = 'ms',
  resultOf = medianOf,
): Promise<Ratio> {
  const results: Ratio[] = [];
  for (let round = 0; round < rounds + WARM_UPS; round++) {
    const result = { measured: 0, baseline: 0, unit };
    if (round % 2 === 0) result.measured = await measured(round);
    result.baseline = await baseline(round);
    if (round % 2 === 1) result.measured = await measured(round);
    if (round >= WARM_UPS) results.push(result);
  }
  return resultOf(results);
}

/** Compares the CPU time of two pieces of work. */
export const ratioOf = (measured: Work, baseline: Work, rounds = 21, resultOf = medianOf) =>
  ratioOfFigures(timed(measured), timed(baseline), rounds, 'ms', resultOf);
