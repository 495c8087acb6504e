/**
 * What the replay rules of all space types share. A rule either changes the working state and
 * answers true, or changes nothing and returns false.
 */
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import type { SpaceLogEntry, SpaceState } from '#/spaces/core/types';
import type { EntityKind } from '#/spaces/core/values/kinds';

/** The replay's own copy of a state, whose collections it may change. */
export type Working<S extends SpaceState> = {
  [Name in keyof S]: S[Name] extends ReadonlyMap<string, infer R> ? Map<string, R> : S[Name];
};

/** The entry being applied, with `id` naming the entity instead of the message. */
export type Change = Omit<SpaceLogEntry, 'op'>;

export interface EntityRules<S extends SpaceState, Fields> {
  put(state: Working<S>, fields: Fields, change: Change): boolean;
  /** Absent for kinds that can't be deleted. The replay itself writes the id's tombstone. */
  remove?(state: Working<S>, change: Change): boolean;
}

export type RulesOf<S extends SpaceState, K extends EntityKind> = {
  [Kind in K]: EntityRules<S, EntityFields[Kind]>;
};

export const createdBy = ({ id, at, by }: Change) => ({ id, createdAt: at, createdBy: by });

/**
 * A new record with the fields laid over the old one; a null field is removed. For a new entity
 * the caller has checked that the required fields are there.
 */
export function updated<R>(old: Partial<R>, fields: object, { at }: Change): R {
  const record: Record<string, unknown> = {};
  for (const [name, value] of Object.entries({ ...old, ...fields, updatedAt: at })) {
    if (value !== null && value !== undefined) record[name] = value;
  }
  return record as R;
}

/** Removes the records that belong to a deleted parent, and tombstones them. */
export function removeChildren<R>(
  records: Map<string, R>,
  isChild: (record: R) => boolean,
  tombstones: Map<string, number>,
  { seq }: Change,
): void {
  for (const [id, record] of records) {
    if (!isChild(record)) continue;
    records.delete(id);
    tombstones.set(id, seq);
  }
}
