/** Lists of draws, their entrants and their mixes. */
import type { Draw, DrawState } from '#/spaces/core/types';
import { bySeq, newestFirst, recordsWhere } from '#/spaces/core/values/order';

export type DrawStatus = 'open' | 'locked' | 'done';

export function drawStatus({ seed, commit }: Draw): DrawStatus {
  if (seed) return 'done';
  return commit ? 'locked' : 'open';
}

/**
 * The status to show. A reveal counts only once the server has it and everything before it has been
 * read, because a member's mix that comes before it changes the winners. `complete` is the last
 * confirmed state without such gaps.
 */
export function shownStatus(draw: Draw, complete: DrawState): DrawStatus {
  const isRevealing = draw.seed && !complete.draws.get(draw.id)?.seed;
  return isRevealing ? 'locked' : drawStatus(draw);
}

export const listDraws = (state: DrawState) => [...state.draws.values()].sort(newestFirst);

/** The draws whose winners this one could keep out. */
export const excludable = (state: DrawState, draw: Draw) =>
  listDraws(state).filter(({ id, seed }) => seed && id !== draw.id);

export const entrantsOf = (state: DrawState, drawId: string) =>
  recordsWhere(state.entrants, (batch) => batch.drawId === drawId).sort(bySeq);

export const namesOf = (state: DrawState, drawId: string) =>
  entrantsOf(state, drawId).flatMap(({ names }) => names);

export const mixesOf = (state: DrawState, drawId: string) =>
  recordsWhere(state.mixes, (mix) => mix.drawId === drawId).sort(bySeq);
