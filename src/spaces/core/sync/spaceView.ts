/** What screens see of a space: the log's state with the user's unconfirmed operations on top. */
import type { SpaceType } from '#/model/records';
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { applySpace } from '#/spaces/core/replay/applySpace';
import { emptyState, type SpaceLogEntry, type StateOf } from '#/spaces/core/types';
import { type Replica, unsentOf } from './replica';
import type { SpaceView } from './types';

export function emptyView<T extends SpaceType>(type: T): SpaceView<StateOf<T>> {
  const state = emptyState(type);
  return { type, state, confirmed: state, pending: [], ready: false, offline: false };
}

/** The operations that follow the confirmed state, as entries of the log. */
function unconfirmedOf(replica: Replica): SpaceLogEntry[] {
  const { log, options } = replica;
  const accepted = log.beyondGap();
  const lastSeq = accepted.at(-1)?.seq ?? log.confirmed.seq;
  const at = Date.now();
  const unsent = unsentOf(replica).map(({ id, body }, index) => ({
    id,
    seq: lastSeq + 1 + index,
    by: options.meId,
    at,
    op: decodeOp(body),
  }));
  return [...accepted, ...unsent];
}

export function viewOf(replica: Replica): SpaceView {
  const { log, ready, offline } = replica;
  const { type } = replica.options;
  const { confirmed } = log;
  const unconfirmed = unconfirmedOf(replica);
  const state = unconfirmed.length > 0 ? applySpace(confirmed, unconfirmed) : confirmed;
  const pending = replica.pending.filter(({ id, status }) => status === 'rejected' || !log.has(id));
  const percentRead = ready ? undefined : replica.percentRead;
  return { type, state, confirmed, pending, ready, percentRead, offline };
}
