/**
 * What must stay fast is stated as a ratio of two pieces of work done in one run, so that the speed
 * of the machine cancels out. Both run right after one another in every round, and the median of the
 * rounds counts: another program that wakes up in between spoils a round, not the result.
 */
export interface Bench {
  name: string;
  /** The highest ratio that is still in order. */
  limit: number;
  ratio(): Promise<number>;
}

type Work = (round: number) => Promise<unknown>;
/** Work that measures itself, in whatever unit. */
type Figure = (round: number) => Promise<number>;

const timed =
  (work: Work): Figure =>
  async (round) => {
    const start = performance.now();
    await work(round);
    return performance.now() - start;
  };

function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)]!;
}

const WARM_UPS = 2;

/** How much more `measured` gives than `yardstick`; the first rounds only warm up. */
export async function ratioOfFigures(measured: Figure, yardstick: Figure, rounds: number) {
  const ratios: number[] = [];
  for (let round = 0; round < rounds + WARM_UPS; round++) {
    const figures = [0, 0];
    const first = round % 2;
    for (const which of [first, 1 - first]) {
      figures[which] = await (which === 0 ? measured : yardstick)(round);
    }
    if (round >= WARM_UPS) ratios.push(figures[0]! / figures[1]!);
  }
  return median(ratios);
}

/** How much longer `measured` takes than `yardstick`. */
export const ratioOf = (measured: Work, yardstick: Work, rounds = 21): Promise<number> =>
  ratioOfFigures(timed(measured), timed(yardstick), rounds);
