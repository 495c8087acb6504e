/**
 * How draws change. Only its creator changes a draw; the lock freezes its names and exclusions,
 * and the reveal must match the lock, so that nobody can steer or later change the winners.
 */
import { commitOf, listHashOf, mixOf } from '#/spaces/core/draws/commitment';
import { entrantsOf, mixesOf, namesOf } from '#/spaces/core/draws/drawQueries';
import { excludedNames, poolOf } from '#/spaces/core/draws/winners';
import { type EntityFields, hasRequiredFields } from '#/spaces/core/ops/entityFields';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { Draw, DrawState, Entrant } from '#/spaces/core/types';
import { recordsWhere } from '#/spaces/core/values/order';
import {
  type Change,
  createdBy,
  type RulesOf,
  removeChildren,
  updated,
  type Working,
} from './replayRules';

/** Gives the draw after one part of a put, or undefined when that part refuses the whole put. */
type Step = (
  state: DrawState,
  draw: Draw,
  fields: EntityFields['draw'],
  change: Change,
) => Draw | undefined;

const orRemoved = (ids: string[] | undefined) => (ids?.length ? ids : null);

/**
 * Once the draw is locked, a title, number of winners or exclusions in the put are dropped without
 * refusing it, so the put can still carry a reveal.
 */
const configure: Step = (_state, draw, fields, change) => {
  if (draw.commit) return updated(draw, {}, change);
  // A missing field keeps the draw's value. For `excludes`, missing means unchanged, while an
  // empty list removes the exclusions.
  const { title = draw.title, winners = draw.winners, excludes } = fields;
  return updated(
    draw,
    { title, winners, ...(excludes && { excludes: orRemoved(excludes) }) },
    change,
  );
};

/**
 * Needs both `commit` and `listHash`, and works once per draw. The hash must match the names as
 * they stand at this point of the log, so a batch of names that came in just before refuses the
 * lock.
 */
const lock: Step = (state, draw, { commit, listHash, solo }, change) => {
  if (!commit && !listHash) return draw;
  const names = namesOf(state, draw.id);
  if (draw.commit || !commit || names.length === 0 || listHash !== listHashOf(names))
    return undefined;
  // Only existing draws stay excluded. Otherwise the creator could make a draw under a listed id
  // after the reveal, and its winners would change this draw's result.
  const excludes = draw.excludes?.filter((id) => state.draws.has(id));
  // An excluded draw must already be revealed, since its winners have to be fixed before they can
  // be kept out. A draw can't exclude itself.
  if (excludes?.some((id) => id === draw.id || !state.draws.get(id)?.seed)) return undefined;
  const marks = { commit, listHash, lockedAt: change.at, solo: solo || null };
  const locked = updated<Draw>(draw, { ...marks, excludes: orRemoved(excludes) }, change);
  // The pool is taken from the locked draw, whose exclusions were just filtered. With 3 winners
  // and a pool of 2 the whole put is refused; a pool of 3 passes.
  return locked.winners <= poolOf(state, locked, names).length ? locked : undefined;
};

/**
 * The seed must hash to the stored `commit`, so the creator can't pick another seed after seeing
 * the mixes. Without a mix from another member, only a draw locked as `solo` can be revealed.
 */
const reveal: Step = (state, draw, { seed }, { at }) => {
  if (!seed) return draw;
  if (draw.seed || commitOf(seed) !== draw.commit) return undefined;
  const mixes = mixesOf(state, draw.id);
  if (mixes.length === 0 && !draw.solo) return undefined;
  return { ...draw, seed, ...(mixes.length > 0 && { mix: mixOf(mixes) }), drawnAt: at };
};

/** Keeps the pools of locked draws as they are when a draw that they exclude goes away. */
function freezeExclusions(state: Working<DrawState>, goneId: string): void {
  // Only locked draws need this: an unlocked one loses the missing id when it is locked. The draw
  // that is going is left out.
  const dependants = recordsWhere(
    state.draws,
    ({ id, commit, excludes }) => id !== goneId && commit && excludes?.includes(goneId),
  );
  // All the new records are worked out before the first is stored, so each one is read from the
  // same unchanged state.
  const frozen = dependants.map((draw) => {
    const excluded = excludedNames(state, draw);
    const keptOut = [...new Set(namesOf(state, draw.id))].filter((name) => excluded.has(name));
    return { ...draw, keptOut };
  });
  for (const draw of frozen) state.draws.set(draw.id, draw);
}

/**
 * Names change only by the draw's creator and only before the lock. A missing draw fails as well.
 */
const mayEditNames = (draw: Draw | undefined, { by }: Change): draw is Draw =>
  draw?.createdBy === by && !draw.commit;

export const drawRules: RulesOf<DrawState, 'draw' | 'entrant' | 'mix'> = {
  draw: {
    put(state, fields, change) {
      if (state.entrants.has(change.id)) return false;
      let draw = state.draws.get(change.id);
      if (draw) {
        if (draw.createdBy !== change.by) return false;
        // The order lets one put set the winners and lock the draw, as each step sees what the one
        // before returned. `&&=` stops at the first refusal, and because the draw is stored only
        // after the loop, nothing of a refused put remains.
        for (const step of [configure, lock, reveal]) draw &&= step(state, draw, fields, change);
      } else if (hasRequiredFields('draw', fields)) {
        // A first put takes only these three fields, so locking needs a later put.
        const { title, winners, excludes } = fields;
        draw = updated<Draw>(createdBy(change), { title, winners, excludes }, change);
      }
      if (draw) state.draws.set(change.id, draw);
      return draw !== undefined;
    },
    remove(state, change) {
      const { id, by } = change;
      if (state.draws.get(id)?.createdBy !== by) return false;
      // Must come before the deletion, because the excluded names are worked out from the draw
      // that is about to go.
      freezeExclusions(state, id);
      state.draws.delete(id);
      for (const mix of mixesOf(state, id)) state.mixes.delete(mix.id);
      removeChildren(state.entrants, ({ drawId }) => drawId === id, state.tombstones, change);
      return true;
    },
  },

  entrant: {
    put(state, fields, change) {
      const { id, seq } = change;
      const old = state.entrants.get(id);
      // The stored `drawId` wins, so an edit can't move a batch to another draw.
      const drawId = old?.drawId ?? fields.drawId;
      const names = fields.names ?? old?.names;
      if (!drawId || !names || state.draws.has(id)) return false;
      if (!mayEditNames(state.draws.get(drawId), change)) return false;
      // The batch itself is left out, so its old names don't count beside the new ones. With 900
      // names in other batches, replacing 100 names by 90 gives 990 and passes; 101 names give
      // 1001 and fail.
      const others = entrantsOf(state, drawId).filter((batch) => batch.id !== id);
      const total = others.reduce((sum, batch) => sum + batch.names.length, names.length);
      if (total > LIMITS.entrantsPerDraw) return false;
      const before = old ?? { ...createdBy(change), seq };
      state.entrants.set(id, updated<Entrant>(before, { ...fields, drawId }, change));
      return true;
    },
    remove(state, change) {
      const batch = state.entrants.get(change.id);
      const draw = batch && state.draws.get(batch.drawId);
      return mayEditNames(draw, change) && state.entrants.delete(change.id);
    },
  },

  mix: {
    // A mix is accepted only between lock and reveal, from members other than the creator, one
    // from each. An id in use is refused and there is no `remove`, so a mix can't be changed or
    // withdrawn to steer the result.
    put(state, { drawId, value }, change) {
      const { id, by, seq } = change;
      if (state.mixes.has(id) || state.draws.has(id) || state.entrants.has(id)) return false;
      const draw = drawId ? state.draws.get(drawId) : undefined;
      if (!value || !draw?.commit || draw.seed || draw.createdBy === by) return false;
      if (mixesOf(state, draw.id).some((mix) => mix.createdBy === by)) return false;
      state.mixes.set(id, { ...createdBy(change), drawId: draw.id, value, seq });
      return true;
    },
  },
};
