/**
 * The operations of a space's log as they travel. The order of keys is part of the format: the
 * server recognises an operation by its beginning, `{"v":`.
 */

import { randomHex } from '#/base/ids';
import { isRecord, parseRecord } from '#/base/json';
import type { JsonObject } from '#/spaces/core/types';
import type { EntityKind } from '#/spaces/core/values/kinds';
import { LIMITS } from './limits';

export const OP_VERSION = 1;

export type SpaceOp =
  | { v: 1; t: 'put'; e: EntityKind; id: string; f: JsonObject }
  | { v: 1; t: 'del'; e: EntityKind; id: string }
  | { v: 1; t: 'void'; id: string; reason?: string }
  | { v: 1; t: 'snapshot'; upto: number; state: JsonObject };

/** An error code for each failing field; the empty key stands for the whole operation. */
export type FieldErrors = Record<string, string>;

/** An operation that was refused on this device, before anything was queued. */
export class SpaceOpError extends Error {
  override name = 'SpaceOpError';

  constructor(readonly errors: FieldErrors) {
    const items = Object.entries(errors).map(([key, code]) => `${key || 'op'} ${code}`);
    super(`invalid entry: ${items.join(', ')}`);
  }
}

export const newEntityId = () => `e${randomHex(12)}`;

export const isEntityId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{8,64}$/.test(value);

/** Whether a log entry holds an operation of the version that this app understands. */
export const isCurrentOp = (op: unknown): op is JsonObject => isRecord(op) && op.v === OP_VERSION;

export const isSnapshotOp = (op: unknown): op is JsonObject =>
  isCurrentOp(op) && op.t === 'snapshot';

export const isTooLarge = (op: SpaceOp) => JSON.stringify(op).length > LIMITS.opBytes;

export function encodeOp(op: SpaceOp): string {
  const text = JSON.stringify(op);
  if (text.length > LIMITS.opBytes) throw new SpaceOpError({ '': 'too_large' });
  return text;
}

/** Null for text that is no JSON object. Any member can write such text; the replay ignores it. */
export const decodeOp = (text: string): JsonObject | null => parseRecord(text) ?? null;
