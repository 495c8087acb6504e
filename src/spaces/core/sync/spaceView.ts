/** What screens see of a space: the log's state with the user's unconfirmed operations on top. */
import { isSameList } from '#/base/lists';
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

type Unconfirmed = SpaceLogEntry & { body?: string };

/** The operations that follow the confirmed state, as entries of the log. */
function unconfirmedOf({ log, options, pending }: Replica, last: readonly Unconfirmed[]) {
  const accepted = log.beyondGap();
  const lastSeq = accepted.at(-1)?.seq ?? log.confirmed.seq;
  const unsent = unsentOf({ log, pending }).map(({ id, body }, index): Unconfirmed => {
    const seq = lastSeq + 1 + index;
    const known = last.find((entry) => entry.id === id && entry.seq === seq && entry.body === body);
    return known ?? { id, seq, by: options.meId, at: Date.now(), body, op: decodeOp(body) };
  });
  return [...accepted, ...unsent];
}

/**
 * Returns the function that gives the next view after the last one. What is equal in both stays the
 * same object, the whole view included, because screens render again for every new one.
 */
export function createViewer(replica: Replica): (last: SpaceView) => SpaceView {
  let unconfirmed: readonly Unconfirmed[] = [];

  function stateAfter(last: SpaceView) {
    const { confirmed } = replica.log;
    // Entries are in the order of their times, so those that wait must not look older than what the
    // server has confirmed since.
    const before = confirmed === last.confirmed ? unconfirmed : [];
    unconfirmed = unconfirmedOf(replica, before);
    if (confirmed === last.confirmed && isSameList(unconfirmed, before)) return last.state;
    return unconfirmed.length > 0 ? applySpace(confirmed, unconfirmed) : confirmed;
  }

  return (last) => {
    const { log, ready, offline, options } = replica;
    const pending = replica.pending.filter(
      ({ id, status }) => status === 'rejected' || !log.has(id),
    );
    const next: SpaceView = {
      type: options.type,
      state: stateAfter(last),
      confirmed: log.confirmed,
      pending: isSameList(pending, last.pending) ? last.pending : pending,
      ready,
      percentRead: ready ? undefined : replica.percentRead,
      offline,
    };
    const names = Object.keys(next) as (keyof SpaceView)[];
    return names.every((name) => next[name] === last[name]) ? last : next;
  };
}
