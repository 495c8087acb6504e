/** Fills spaces for tests, journeys and benchmarks: as a replayed state, or on a local server. */
import { newMessageId } from '#/base/ids';
import type { SpaceRole, SpaceType } from '#/model/records';
import { type BuiltOp, createAccount, createTransaction } from '#/spaces/core/ops/builders';
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { replaySpace } from '#/spaces/core/replay/applySpace';
import type { SpaceLogEntry } from '#/spaces/core/types';
import { addDays } from '#/spaces/core/values/dates';
import type { TestClient } from '#server/testClient';

/** What a builder returns, or any object as `op`, with an optional author. */
export interface Written {
  op: object;
  by?: string;
}

/** Entries numbered from `afterSeq + 1`, a second apart, written by "ani" unless they say so. */
export const logOf = (ops: readonly Written[], afterSeq = 0): SpaceLogEntry[] =>
  ops.map(({ op, by = 'ani' }, index) => {
    const seq = afterSeq + index + 1;
    return { id: `m${seq}`, seq, by, at: seq * 1000, op: decodeOp(JSON.stringify(op)) };
  });

export const stateOf = <T extends SpaceType>(type: T, ops: readonly Written[]) =>
  replaySpace(type, logOf(ops));

/** An IDR account and `count` transactions on it, spread over the 365 days up to `lastDate`. */
export function cashBookOps(count: number, lastDate = '2025-12-31'): BuiltOp[] {
  const account = createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' });
  const transactions = Array.from({ length: count }, (_, index) =>
    createTransaction({
      date: addDays(lastDate, -(index % 365)),
      description: `Entry ${index + 1}`,
      amount: 1000 * (1 + (index % 90)),
      currency: 'IDR',
      direction: index % 3 === 0 ? 'in' : 'out',
      accountId: account.id,
    }),
  );
  return [account, ...transactions];
}

type Client = Pick<TestClient, 'get'>;

/** Posts the operations in order, as the client's user. */
export async function postOps(
  client: Client,
  spaceId: string,
  ops: readonly Pick<Written, 'op'>[],
) {
  for (const { op } of ops) {
    const message = { id: newMessageId(), kind: 'op', body: JSON.stringify(op) };
    await client.get(`POST /v1/conversations/${spaceId}/messages`, message);
  }
}

export interface SpaceSeed {
  type: SpaceType;
  title?: string;
  /** Roles by user id. */
  members?: Record<string, Exclude<SpaceRole, 'owner'>>;
  ops?: readonly Pick<Written, 'op'>[];
}

/** Makes a space on the server and gives its id. */
export async function seedSpace(
  owner: Client,
  { type, title = 'Space', members = {}, ops = [] }: SpaceSeed,
) {
  const { id }: { id: string } = await owner.get('POST /v1/spaces', { title, type });
  for (const [userId, role] of Object.entries(members)) {
    await owner.get(`POST /v1/spaces/${id}/members`, { userIds: [userId], role });
  }
  await postOps(owner, id, ops);
  return id;
}
