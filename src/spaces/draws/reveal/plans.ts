/**
 * Which names each reveal animation shows, and when. The winners are known before any of this runs,
 * so the filler names need no secure randomness.
 */
import { clamp } from '#/base/clamp';

export const SPIN_MS = 3000;
export const REEL_WINNER_AT = 32;
const REEL_LENGTH = 34;
const KNOCKOUT = { losers: 11, totalMs: 2800, minStepMs: 230, maxStepMs: 650 };

const pickFrom = (names: readonly string[]) =>
  names[Math.floor(Math.random() * names.length)] ?? '';

const shuffled = (names: readonly string[]) =>
  names
    .map((name) => ({ name, rank: Math.random() }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ name }) => name);

function fillerFor(names: readonly string[], winner: string): string[] {
  const others = names.filter((name) => name !== winner);
  return others.length > 0 ? others : [winner];
}

/** No name follows itself, as long as there are two different ones. */
export function planReel(names: readonly string[], winner: string): string[] {
  const filler = fillerFor(names, winner);
  const reel: string[] = [];
  while (reel.length < REEL_LENGTH) {
    const fresh = filler.filter((name) => name !== reel.at(-1));
    reel.push(pickFrom(fresh.length > 0 ? fresh : filler));
  }
  reel[REEL_WINNER_AT] = winner;
  if (reel[REEL_WINNER_AT - 1] === winner) reel[REEL_WINNER_AT - 1] = '';
  return reel;
}

/** The names before the winner, each shown longer than the last. */
export function planShuffle(names: readonly string[], winner: string) {
  const filler = fillerFor(names, winner);
  const shown: string[] = [];
  const waitsMs: number[] = [];
  for (let elapsedMs = 0; elapsedMs < SPIN_MS; elapsedMs += waitsMs.at(-1)!) {
    waitsMs.push(45 + 1.6 * shown.length ** 2);
    shown.push(pickFrom(filler));
  }
  return { shown, waitsMs };
}

/** One wait before each loser goes, and one more before the landing. */
export function planKnockout(names: readonly string[], winner: string) {
  const others = [...new Set(names)].filter((name) => name !== winner);
  const losers = shuffled(others).slice(0, KNOCKOUT.losers);
  const evenStepMs = KNOCKOUT.totalMs / Math.max(1, losers.length);
  const stepMs = clamp(evenStepMs, KNOCKOUT.minStepMs, KNOCKOUT.maxStepMs);
  const chips = shuffled([...losers, winner]);
  return { chips, losers, waitsMs: chips.map(() => stepMs) };
}
