/*
 * Replays lists of operations into a state and checks what comes out: the winners, the `verified`
 * flag or the number of ignored operations. The helpers build on each other: `opened` creates a
 * draw with names, and `finished` also locks and reveals it. Order matters in these lists, because
 * the replay judges an operation by what came before it. The last test needs no replay and covers
 * the reading and masking of names.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  addEntrants,
  addMix,
  createDraw,
  deleteEntity,
  updateDraw,
} from '#/spaces/core/ops/builders';
import { stateOf, type Written } from '#test/spaceSeed';
import { lockDraw, revealDraw } from './commitment';
import { maskName, parseNames } from './entrantNames';
import { drawResult } from './winners';

/**
 * 64 hex digits stand for 32 bytes, the form that `newMix` gives.
 */
const SEED = '1'.repeat(64);
const MIX = '2'.repeat(64);
const NAMES = Array.from({ length: 12 }, (_, n) => `Person ${n}`);

const opened = (id: string, winners: number, excludes?: string[], names = NAMES) => [
  createDraw({ title: 'Raffle', winners, excludes }, id),
  addEntrants(id, names),
];
/**
 * The lock is solo because no mix is added; without that flag the replay refuses the reveal, as a
 * row of the table below shows.
 */
const finished = (id: string, winners: number, excludes?: string[], names = NAMES) => [
  ...opened(id, winners, excludes, names),
  lockDraw(id, names, SEED, true).built,
  revealDraw(id, SEED),
];
const winnersOf = (ops: Written[], id: string) =>
  drawResult(stateOf('draw', ops), id)?.winners.map(({ name }) => name);

const lock = lockDraw('draw-one', NAMES, SEED).built;
/**
 * Overrides the author, since a mix counts only from a member other than the creator and only once
 * for each.
 */
const mixBy = (by: string) => ({ ...addMix('draw-one', MIX), by });

test('anybody can recompute the winners from the seed, the mixes and the names', () => {
  // Uses Node's own hash instead of the app's helpers, so an error in those cannot cancel itself
  // out.
  const hash = (text: string) => createHash('sha256').update(text).digest();
  const prefix = [
    SEED,
    hash(`budi:${MIX}|cici:${MIX}`).toString('hex'),
    hash(JSON.stringify(NAMES)).toString('hex'),
  ].join(':');
  // Two blocks of 32 bytes give 16 words, enough for the ten places drawn here.
  const words = Buffer.concat([hash(`${prefix}:0`), hash(`${prefix}:1`)]);
  const expected = [...NAMES];
  for (let place = 0; place < 10; place++) {
    // Place 0 takes the word at byte 0 modulo 12, and place 9 the one at byte 36, in the second
    // block, modulo 3. Skipping words is left out: for 12 names only the top 4 of the 2^32 values
    // would be skipped.
    const other = place + (words.readUInt32BE(4 * place) % (12 - place));
    [expected[place], expected[other]] = [expected[other]!, expected[place]!];
  }
  const ops = [
    ...opened('draw-one', 10),
    lock,
    mixBy('budi'),
    mixBy('cici'),
    revealDraw('draw-one', SEED),
  ];
  expect(winnersOf(ops, 'draw-one')).toEqual(expected.slice(0, 10));

  const state = stateOf('draw', ops);
  expect(drawResult(state, 'draw-one')?.verified).toBe(true);
  // Without the mixes their hash no longer equals the one stored in the draw.
  expect(drawResult({ ...state, mixes: new Map() }, 'draw-one')?.verified).toBe(false);
});

// Only the last operation of a row may be refused; those before it have to be valid.
test.each<[string, Written[]]>([
  ['a lock by another member', [{ ...lock, by: 'budi' }]],
  ['a lock of other names', [lockDraw('draw-one', ['Ani'], SEED).built]],
  ['a lock with too few names', [updateDraw('draw-one', { winners: 13 }), lock]],
  [
    'a lock that excludes an open draw',
    [...opened('draw-two', 1), updateDraw('draw-one', { excludes: ['draw-two'] }), lock],
  ],
  ['a mix before the lock', [mixBy('budi')]],
  ['a mix of the creator', [lock, mixBy('ani')]],
  ['a second mix of one member', [lock, mixBy('budi'), mixBy('budi')]],
  ['names after the lock', [lock, addEntrants('draw-one', ['Late'])]],
  ['a reveal without a mix', [lock, revealDraw('draw-one', SEED)]],
  ['a reveal of another seed', [lock, mixBy('budi'), revealDraw('draw-one', MIX)]],
  [
    'more than 1000 names',
    Array.from({ length: 5 }, () => addEntrants('draw-one', Array(200).fill('X'))),
  ],
])('the replay refuses %s', (_, ops) => {
  const all = [...opened('draw-one', 1), ...ops];
  // Replays the log without and with its last operation, which proves that this one is refused.
  // With 12 names at the start, four batches of 200 make 812, and the fifth would make 1012.
  expect([all.slice(0, -1), all].map((log) => stateOf('draw', log).ignored)).toEqual([0, 1]);
});

test('earlier winners stay excluded after their draw is deleted', () => {
  // Nine winners leave three of the twelve names, and the second draw takes exactly those, so
  // together they give the full list.
  const ops = [...finished('draw-one', 9), ...finished('draw-two', 3, ['draw-one'])];
  const winners = winnersOf(ops, 'draw-two')!;
  expect([...winnersOf(ops, 'draw-one')!, ...winners].sort()).toEqual([...NAMES].sort());
  expect(winnersOf([...ops, deleteEntity('draw', 'draw-one')], 'draw-two')).toEqual(winners);
});

test('the creator cannot unseat a winner by making an excluded draw afterwards', () => {
  // The excluded id does not exist yet when this draw is locked. The later draw has the winner as
  // its only entrant, so it is sure to pick that name.
  const ops = finished('draw-one', 1, ['draw-later']);
  const winners = winnersOf(ops, 'draw-one')!;
  expect(winnersOf([...ops, ...finished('draw-later', 1, [], winners)], 'draw-one')).toEqual(
    winners,
  );
});

test('names are read from the first column and can be masked', () => {
  // The first line is a header behind a byte-order mark, the quoted cell keeps its comma, and a
  // lone `\r` also ends a line. The later "name" is an entrant because only the first line can be
  // a header.
  expect(parseNames('\ufeffNama,Kota\r\n"Ani, S.",Bogor\n\n Budi;x\rname\n,empty')).toEqual([
    'Ani, S.',
    'Budi',
    'name',
  ]);
  expect(
    ['andi@mail.id', '+62 812-3456-789', '123456', ' Ani Sri Dewi ', '@ani'].map(maskName),
  ).toEqual(['an***@mail.id', '+62 81*-****-*89', '123456', 'Ani S. D.', '@ani']);
});
