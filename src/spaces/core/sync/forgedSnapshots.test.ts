/** The owner of a space posts a snapshot that doesn't match its log. */
import { expect, test } from 'vitest';
import { lockDraw, revealDraw } from '#/spaces/core/draws/commitment';
import { drawResult } from '#/spaces/core/draws/winners';
import {
  addEntrants,
  addMix,
  createAccount,
  createDraw,
  createTransaction,
  snapshotOp,
  updateNote,
} from '#/spaces/core/ops/builders';
import { snapshotOf } from '#/spaces/core/replay/snapshots';
import { scriptedSpace } from '#test/scriptedSpace';
import { stateOf } from '#test/spaceSeed';
import { createSpaceLog } from './spaceLog';

// Puts snapshots that disagree with the entries before them into a log, and checks that the state
// still follows the entries. The first two tests build the false content by replaying a different
// set of operations, so it is well formed and differs only in what it claims. The last test covers
// the opposite need: with the early entries gone, the snapshot has to supply their records.
test('nobody chooses the winner once everybody has mixed', async () => {
  const names = ['Ani', 'Budi', 'Cici', 'Dewi'];
  const hex = (digit: number) => digit.toString(16).repeat(64);
  const drawWith = (seed: string) => [
    createDraw({ title: 'Door prize', winners: 1 }, 'draw-one'),
    addEntrants('draw-one', names, 'typed', 'names-one'),
    lockDraw('draw-one', names, seed).built,
    { ...addMix('draw-one', hex(2), 'mix-0001'), by: 'cici' },
  ];
  const winnerWith = (seed: string) =>
    drawResult(stateOf('draw', [...drawWith(seed), revealDraw('draw-one', seed)]), 'draw-one')
      ?.winners[0]?.name;
  const honest = winnerWith(hex(1));
  // Tries the digits 2 to f, repeated 64 times, until one draws another winner than hex(1) does.
  // Otherwise the final check could not tell the two seeds apart.
  const chosen = Array.from({ length: 14 }, (_, digit) => hex(digit + 2)).find(
    (seed) => winnerWith(seed) !== honest,
  )!;
  // The names and the mix equal those of the real log, and the lock is made with the other seed.
  // It claims to cover the four entries of drawWith.
  const forged = snapshotOp(snapshotOf(stateOf('draw', drawWith(chosen))), 4);

  const { open, write } = scriptedSpace(
    'draw',
    drawWith(hex(1)).map((one) => ({ by: 'ani', ...one })),
  );
  write({ op: forged, by: 'ani' });
  // The chosen seed is revealed first, so it would settle the draw if the state had taken its lock
  // from the snapshot.
  write(
    { ...revealDraw('draw-one', chosen), by: 'ani' },
    { ...revealDraw('draw-one', hex(1)), by: 'ani' },
  );
  const space = open();
  await space.refresh();
  expect(drawResult(space.getSnapshot().state, 'draw-one')).toMatchObject({
    verified: true,
    winners: [{ name: honest }],
  });
});

test('no amount changes without a trace, also not in a log that the device has kept', async () => {
  const book = (amount: number, id = 'rent-0001') => [
    createAccount({ name: 'Cash', kind: 'cash', currency: 'IDR' }, 'account-1'),
    createTransaction(
      {
        date: '2025-01-01',
        description: 'Rent',
        amount,
        currency: 'IDR',
        direction: 'out',
        accountId: 'account-1',
      },
      id,
    ),
  ];
  const { open, write } = scriptedSpace('ledger', book(5_000_000));
  const forged = (...entries: ReturnType<typeof book>) =>
    snapshotOp(snapshotOf(stateOf('ledger', entries)), 2);
  // The same transaction id with 5000 instead of 5,000,000, presented as the state after both
  // entries.
  write({ op: forged(...book(5000)) });
  // A state before the first entry.
  write({ op: { ...forged(...book(5000, 'rent-0000')), upto: 0.5 } });
  for (let start = 0; start < 2; start++) {
    const space = open();
    await space.refresh();
    // Comparing the whole list catches a changed amount as well as an added transaction, which
    // 'rent-0000' would be.
    const amounts = [...space.getSnapshot().state.txns.values()].map(({ amount }) => amount);
    expect(amounts).toEqual([5_000_000]);
  }
});

test('a log whose beginning is gone starts from its snapshot', async () => {
  const notes = ['first-id', 'second-id', 'third-id'].map((id) => updateNote(id, {}));
  const { log, write } = scriptedSpace('notes', notes);
  write({ op: snapshotOp(snapshotOf(stateOf('notes', notes.slice(0, 2))), 2) });
  const spaceLog = createSpaceLog('notes');
  // Drops the first two entries, leaving the third note and the snapshot. So 'first-id' can come
  // from the snapshot alone, and 'third-id' from its own entry.
  spaceLog.takeRead(log.slice(2));
  expect(spaceLog.confirmed).toMatchObject({ seq: 4, ignored: 0 });
  expect(snapshotOf(spaceLog.confirmed).notes).toMatchObject({ 'first-id': {}, 'third-id': {} });
});
