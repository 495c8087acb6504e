/*
 * Checks adding, paging, locking and revealing against a small world in memory. `createWorld`
 * collects the sent operations in an array and rebuilds the state from them on each read, so a
 * test sees the effect of a send at once. A map plays the part of the device's storage for seeds.
 * Tests provoke failures by overriding `store` or `send` in `context`.
 */
import { expect, test } from 'vitest';
import { entrantsOf, namesOf } from '#/spaces/core/draws/drawQueries';
import { drawResult } from '#/spaces/core/draws/winners';
import { type BuiltOp, createDraw } from '#/spaces/core/ops/builders';
import { stateOf } from '#test/spaceSeed';
import { addNames, entrantPage, shownAfterChange } from './entrants';
import { lockWithSeed, revealSeed, type SeedContext } from './seeds';

const people = (count: number) => Array.from({ length: count }, (_, index) => `Guest ${index}`);

function createWorld() {
  // The array starts with the creation of the draw, so the operation counts in the tests include
  // it.
  const ops = [createDraw({ title: 'Door prize', winners: 1 }, 'draw-0001')];
  const stored = new Map<string, string | null>();
  const state = () => stateOf('draw', ops);
  const names = () => namesOf(state(), 'draw-0001');
  // `push` returns the new length, so this send always succeeds; a refusal needs an override.
  const send = (build: () => BuiltOp) => ops.push(build()) > 0;
  // Reads the current count at each call, so the limit also covers names from earlier calls.
  const add = (given: string[], isMasked = false) =>
    addNames(send, {
      drawId: 'draw-0001',
      count: names().length,
      names: given,
      source: 'typed',
      isMasked,
    });
  const store = {
    getMeta: async (key: string) => stored.get(key) ?? null,
    setMeta: async (key: string, value: string | null) => void stored.set(key, value),
  };
  // Takes the draw from the state at the moment of the call, so a context made before a lock keeps
  // the unlocked draw. `changes` is spread last to win over the defaults.
  const context = (changes?: Partial<SeedContext>): SeedContext => ({
    store,
    chatId: 'space',
    draw: state().draws.get('draw-0001')!,
    send,
    ...changes,
  });
  return { ops, stored, store, state, names, add, context };
}

test('names go out in order and in chunks, up to the limit of a draw', () => {
  const { add, names, state } = createWorld();
  expect(add(people(450))).toBe('added');
  expect(names()).toEqual(people(450));
  const lists = entrantsOf(state(), 'draw-0001');
  // 450 names in operations of at most 200 make lists of 200, 200 and 50. With only the first list
  // shown, 200 + 50 = 250 remain unseen.
  expect(lists.map((list) => list.names.length)).toEqual([200, 200, 50]);
  expect(entrantPage(lists, 1).unseen).toBe(250);
  // The calls run from left to right: 450 + 551 = 1001 is over the limit and sends nothing, the
  // empty name is dropped, and 450 + 550 = 1000 just fits.
  expect([add(people(551)), add(['']), add(people(550))]).toEqual(['tooMany', 'none', 'added']);
  expect(names()).toHaveLength(1000);
});

test('hidden names never leave the device in full', () => {
  const { add, ops } = createWorld();
  add(['Budi Santoso', '081234567890'], true);
  expect(JSON.stringify(ops)).toContain('["Budi S.","0812******90"]');
});

test('a new list is shown only if none was hidden before', () => {
  // With all 25 lists shown the 26th appears too; with 5 still hidden the number stays at 20; a
  // shrinking list leaves it alone.
  const shown = [
    shownAfterChange(25, 25, 26),
    shownAfterChange(20, 25, 26),
    shownAfterChange(26, 26, 3),
  ];
  expect(shown).toEqual([26, 20, 26]);
});

test('no lock is sent without a stored seed, and no seed stays without a lock', async () => {
  const { add, names, context, ops, store, stored } = createWorld();
  add(people(3));
  const full = { ...store, setMeta: () => Promise.reject(new Error('disk full')) };
  await expect(lockWithSeed(context({ store: full }), names(), true)).rejects.toThrow('disk full');
  await expect(lockWithSeed(context({ store: undefined }), names(), true)).rejects.toThrow();
  await lockWithSeed(context({ send: () => false }), names(), true);
  // The two operations are the creation and the one list of names, so no lock went out. The key
  // remains with null because the refused send cleared its new seed.
  expect([ops.length, ...stored]).toEqual([2, ['draw-seed:space:draw-0001', null]]);
});

test('a lock that is confirmed twice can still be drawn', async () => {
  const { add, names, context, state } = createWorld();
  add(people(3));
  // Kept on purpose across the locks: its draw still looks open, as it does to a second
  // confirmation. The later calls find the stored seed and reuse it, and the refused third one
  // must not clear it.
  const whileOpen = context();
  await lockWithSeed(whileOpen, names(), true);
  await lockWithSeed(whileOpen, names(), true);
  await lockWithSeed({ ...whileOpen, send: () => false }, names(), true);
  // Needs a fresh context, because `revealSeed` compares the seed with the commit of the locked
  // draw.
  expect(await revealSeed(context())).toBe(true);
  expect(drawResult(state(), 'draw-0001')?.verified).toBe(true);
});

test('only the seed of the lock is revealed', async () => {
  const { add, names, context, ops, store, state } = createWorld();
  add(people(3));
  await lockWithSeed(context(), names(), true);
  // Null stands for a device that holds no seed, the other value for a seed whose commit doesn't
  // match.
  for (const seed of [null, 'ab'.repeat(32)]) {
    expect(await revealSeed(context({ store: { ...store, getMeta: async () => seed } }))).toBe(
      false,
    );
  }
  // Creation, names and lock: neither failed reveal sent anything.
  expect(ops).toHaveLength(3);
  expect(await revealSeed(context())).toBe(true);
  expect(drawResult(state(), 'draw-0001')?.verified).toBe(true);
});
