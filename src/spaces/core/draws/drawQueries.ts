/** Lists of draws, their entrants and their mixes. */
import type { Draw, DrawState } from '#/spaces/core/types';
import { bySeq, newestFirst, recordsWhere } from '#/spaces/core/values/order';

export type DrawStatus = 'open' | 'locked' | 'done';

/**
 * A reveal counts only once it is confirmed, because a member's mix that comes before it changes
 * the winners.
 */
export function drawStatus({ id, commit }: Draw, confirmed: DrawState): DrawStatus {
  if (confirmed.draws.get(id)?.seed) return 'done';
  return commit ? 'locked' : 'open';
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
