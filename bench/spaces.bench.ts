/*
 * Times how replaying a cash book scales with its length, and what one further operation costs
 * next to a full replay. Both use slices of one log built at load, and check the number of
 * transactions so that ignored entries can't pass for speed.
 */
import { applySpace, replaySpace } from '#/spaces/core/replay/applySpace';
import { cashBookOps, logOf } from '#test/spaceSeed';
import { type Bench, ratioOf } from './measure';

const ROUNDS = 9;

const entries = logOf(cashBookOps(20_001));

/** The first entry is the account. */
async function replay(transactions: number) {
  // The extra entry is the account: 2,000 transactions take 2,001 entries.
  const state = replaySpace('ledger', entries.slice(0, transactions + 1));
  if (state.txns.size !== transactions) throw new Error(`${state.ignored} entries were ignored`);
  return state;
}

async function oneMoreRatio() {
  // Stops short of the log's last entry, so that `last` is new to this state.
  const state = await replay(20_000);
  const last = entries.slice(-1);
  if (applySpace(state, last).txns.size !== 20_001) throw new Error('the last entry was ignored');
  return ratioOf(
    async () => applySpace(state, last),
    () => replay(20_000),
    ROUNDS,
  );
}

export const benches: Bench[] = [
  {
    name: 'replaying 20,000 cash-book transactions, against 2,000',
    limit: 20,
    ratio: () =>
      ratioOf(
        () => replay(20_000),
        () => replay(2000),
        ROUNDS,
      ),
  },
  {
    name: 'one more operation on 20,000 transactions, against their replay',
    limit: 0.1,
    ratio: oneMoreRatio,
  },
];
