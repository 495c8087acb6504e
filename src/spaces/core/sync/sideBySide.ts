/**
 * Decides which operations are posted together. The server may take these in any order, so each
 * must change only one record that the others leave alone, and need nothing that they create.
 */
import { decodeOp } from '#/spaces/core/ops/opFormat';
import type { JsonObject, SpaceState } from '#/spaces/core/types';
import { type Replica, unsentOf } from './replica';
import type { PendingOp } from './types';

const MOST_TOGETHER = 3;

/**
 * New tasks go out alone, because the lists show open tasks in the order in which the server got
 * them. The order of ticks shows only among the done ones.
 */
function changesOneRecord(state: SpaceState, op: JsonObject | null): boolean {
  if (state.type !== 'notes' || op?.t !== 'put') return false;
  const id = String(op.id);
  if (op.e === 'task') return state.tasks.has(id);
  const { noteId } = op.f as JsonObject;
  return op.e === 'item' && (state.items.has(id) || state.notes.has(String(noteId)));
}

/** The oldest unsent operation, and those right behind it that may go out with it. */
export function nextToPost(replica: Pick<Replica, 'pending' | 'log'>): readonly PendingOp[] {
  const unsent = unsentOf(replica).slice(0, MOST_TOGETHER);
  const ops = unsent.map(({ body }) => decodeOp(body));
  const ids = ops.map((op) => op?.id);
  const end = ops.findIndex(
    (op, at) => !changesOneRecord(replica.log.confirmed, op) || ids.indexOf(op?.id) < at,
  );
  return end < 0 ? unsent : unsent.slice(0, Math.max(1, end));
}
