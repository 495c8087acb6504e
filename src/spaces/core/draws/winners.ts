/** The winners of a draw, which every member computes and verifies from the same public values. */
import { readU32, utf8 } from '#/crypto/bytes';
import { sha256 } from '#/crypto/primitives';
import type { Draw, DrawState } from '#/spaces/core/types';
import { commitOf, listHashOf, mixOf } from './commitment';
import { mixesOf, namesOf } from './drawQueries';

export interface Winner {
  /** From 1. */
  place: number;
  name: string;
  /** The position in the draw's full list of names. */
  index: number;
}

export interface DrawOutcome {
  winners: Winner[];
  /** The seed, the names and the mixes match what was locked. */
  verified: boolean;
}

/** Winner names by draw id, so that each excluded draw is computed once. */
type Memo = Map<string, string[]>;
type RevealedDraw = Draw & Required<Pick<Draw, 'seed' | 'commit' | 'listHash'>>;

const WORD_RANGE = 2 ** 32;

const isRevealed = (draw: Draw | undefined): draw is RevealedDraw =>
  Boolean(draw?.seed && draw.commit && draw.listHash);

/** Uniform indexes from the SHA-256 blocks of the prefix and a counter. */
function createIndexStream(prefix: string): (below: number) => number {
  let counter = 0;
  let block: Uint8Array = new Uint8Array(0);
  let offset = 0;
  function nextWord(): number {
    if (offset === block.length) {
      block = sha256(utf8(`${prefix}:${counter++}`));
      offset = 0;
    }
    offset += 4;
    return readU32(block, offset - 4);
  }
  return (below) => {
    // Words from the incomplete last run would favour the low indexes.
    const limit = WORD_RANGE - (WORD_RANGE % below);
    let word = nextWord();
    while (word >= limit) word = nextWord();
    return word % below;
  };
}

/** Positions in the pool, first place first: a partial Fisher-Yates shuffle. */
export function pickWinners(
  poolSize: number,
  entropy: string,
  listHash: string,
  winners: number,
): number[] {
  const indexBelow = createIndexStream(`${entropy}:${listHash}`);
  const positions = Array.from({ length: poolSize }, (_, position) => position);
  const count = Math.min(winners, poolSize);
  for (let place = 0; place < count; place++) {
    const other = place + indexBelow(poolSize - place);
    [positions[place], positions[other]] = [positions[other]!, positions[place]!];
  }
  return positions.slice(0, count);
}

function winnersOf(state: DrawState, draw: RevealedDraw, memo: Memo): Winner[] {
  const names = namesOf(state, draw.id);
  const pool = poolOf(state, draw, names, memo);
  const entropy = draw.mix ? `${draw.seed}:${draw.mix}` : draw.seed;
  return pickWinners(pool.length, entropy, draw.listHash, draw.winners).map((pick, rank) => {
    const index = pool[pick]!;
    return { place: rank + 1, name: names[index]!, index };
  });
}

function winnerNames(state: DrawState, drawId: string, memo: Memo): string[] {
  const known = memo.get(drawId);
  if (known) return known;
  // Recorded first, so that a cycle of exclusions ends.
  memo.set(drawId, []);
  const draw = state.draws.get(drawId);
  const names = isRevealed(draw) ? winnersOf(state, draw, memo).map(({ name }) => name) : [];
  memo.set(drawId, names);
  return names;
}

export function excludedNames(state: DrawState, draw: Draw, memo: Memo = new Map()): Set<string> {
  if (draw.keptOut) return new Set(draw.keptOut);
  const others = (draw.excludes ?? []).filter((id) => id !== draw.id);
  return new Set(others.flatMap((id) => winnerNames(state, id, memo)));
}

/** The positions of the names that can win. */
export function poolOf(
  state: DrawState,
  draw: Draw,
  names: readonly string[],
  memo?: Memo,
): number[] {
  const excluded = excludedNames(state, draw, memo);
  return names.flatMap((name, index) => (excluded.has(name) ? [] : index));
}

/** Null until the draw is revealed. */
export function drawResult(state: DrawState, drawId: string): DrawOutcome | null {
  const draw = state.draws.get(drawId);
  if (!isRevealed(draw)) return null;
  const verified =
    commitOf(draw.seed) === draw.commit &&
    listHashOf(namesOf(state, drawId)) === draw.listHash &&
    (!draw.mix || mixOf(mixesOf(state, drawId)) === draw.mix);
  return { winners: winnersOf(state, draw, new Map()), verified };
}
