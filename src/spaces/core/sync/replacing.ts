/**
 * In a notes space, a change takes the place of the last one that waits if it makes that pointless.
 * So the other members don't wait until every version of a text that is being typed was posted.
 */
import { type MessageId, newMessageId } from '#/base/ids';
import { decodeOp, type SpaceOp } from '#/spaces/core/ops/opFormat';
import type { JsonObject } from '#/spaces/core/types';
import type { Replica } from './replica';

/** Whether the newer operation sets all that the older one sets. */
function isCovered(older: JsonObject | null, newer: SpaceOp): boolean {
  if (older?.t !== 'put' || newer.t !== 'put') return false;
  const isSameEntity = older.e === newer.e && older.id === newer.id;
  return isSameEntity && Object.keys(older.f as object).every((name) => name in newer.f);
}

/**
 * The id for a new operation: that of the one it replaces, or a new one. What any controller has
 * sent or restored is marked in the outbox and stays, because it could arrive after its successor.
 *
 * The successor keeps the id because a full device may not save it, and then sends the old version
 * after a restart. The server takes that for a repeat, and the newer text stays.
 */
export function idFor({ options, pending }: Replica, op: SpaceOp): MessageId {
  const last = pending.at(-1);
  if (options.type !== 'notes' || !last || !isCovered(decodeOp(last.body), op)) {
    return newMessageId();
  }
  const saved = options.outbox?.entries().find(({ id }) => id === last.id);
  return saved && !saved.state ? last.id : newMessageId();
}
