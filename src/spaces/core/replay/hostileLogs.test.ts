/** Seeded random logs in which members send valid, conflicting and malformed operations. */
import { expect, test } from 'vitest';
import type { ServerMessage, SpaceType } from '#/model/records';
import { commitOf, listHashOf } from '#/spaces/core/draws/commitment';
import { namesOf } from '#/spaces/core/draws/drawQueries';
import { drawResult } from '#/spaces/core/draws/winners';
import { snapshotOp } from '#/spaces/core/ops/builders';
import { canonicalText } from '#/spaces/core/sync/compacting';
import { createSpaceLog } from '#/spaces/core/sync/spaceLog';
import { emptyState, type SpaceLogEntry, type SpaceState } from '#/spaces/core/types';
import { type EntityKind, entitiesOf } from '#/spaces/core/values/kinds';
import { seeded } from '#test/simulation/random';
import { logOf } from '#test/spaceSeed';
import { applySpace, replaySpace } from './applySpace';
import { snapshotOf, tablesOf } from './snapshots';

/**
 * Generates logs of 400 entries from a number seed and checks that a log gives the same state
 * however it is loaded, and that drawn winners stay as they were. createWriter returns a function
 * that makes the next operation from the current state, so many ids point at records that exist.
 * randomLog applies that operation and hands the new state back to the writer. This order matters,
 * because the writer takes its choices from one random sequence. The tests then compare states as
 * sorted text, or look at the winners after every entry.
 */
const LENGTH = 400;
const SEED = 'a'.repeat(64);
/**
 * Plain objects inherit the first three names, so a lookup in an object instead of a Map could
 * find something by accident. JavaScript objects list a key like '12345678' before their text
 * keys, so the order can change when a Map becomes an object.
 */
const IDS = [
  '__proto__',
  'constructor',
  'toString',
  '12345678',
  ...Array.from({ length: 120 }, (_, n) => `entity-${n}`),
];
const JUNK = [
  null,
  true,
  -1,
  1.5,
  1e300,
  '',
  ' \u202e\n',
  'x'.repeat(300),
  [],
  [null],
  {},
  { length: 1 },
];
const QUESTIONS = [
  { id: '__proto__', kind: 'multi', label: 'Pick', options: ['a', 'b'], other: true },
  {
    id: 'constructor',
    kind: 'longtext',
    label: 'Why',
    showIf: { field: '__proto__', op: 'ne', value: 'a' },
  },
];

function createWriter(seed: number) {
  const random = seeded(seed);
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;

  function fieldsOf(
    kind: EntityKind,
    id: string,
    state: SpaceState,
    idIn: (name: string) => string,
  ): object {
    const title = pick(['One', ' Two\t', '😀']);
    const currency = pick(['IDR', 'IDR', 'USD']);
    const flag = random() < 0.3;
    // Hashes the names that the draw has at this moment, so that a commit can match its list. In
    // other space types the value is still built, from an empty list.
    const listHash = listHashOf(state.type === 'draw' ? namesOf(state, id) : []);
    // The literal builds the fields of every kind and then takes one, so a call uses up random
    // numbers for the other kinds too. A new choice in any of them changes the rest of the log for
    // the same seed.
    return {
      note: {
        title,
        body: 'a\r\nb',
        labels: [title, 'x'],
        color: pick(['red', null]),
        pinned: flag,
      },
      item: { noteId: idIn('notes'), text: title, done: flag, pos: random() },
      task: { title, done: flag, due: pick(['2025-02-01', null]), assignee: pick(['ani', null]) },
      account: { name: title, kind: 'cash', currency, archived: flag },
      category: { name: title, kind: 'income' },
      txn: {
        date: '2025-01-01',
        description: title,
        amount: pick([1, 50]),
        currency,
        direction: 'out',
        accountId: idIn('accounts'),
        note: pick([title, null]),
        splitWith: [{ userId: '__proto__', share: 1 }],
      },
      draw: pick([
        { title, winners: 1, excludes: flag ? [idIn('draws'), pick(IDS)] : [] },
        { commit: commitOf(SEED), listHash, solo: !flag },
        { seed: SEED },
      ]),
      entrant: { drawId: idIn('draws'), names: ['Ani', 'Budi', title] },
      mix: { drawId: idIn('draws'), value: commitOf(title) },
      form: { title, fields: QUESTIONS, closed: flag, description: pick([title, null]) },
      response: {
        formId: idIn('forms'),
        answers: Object.fromEntries([
          ['__proto__', [pick(['a', 'b', title])]],
          ['constructor', title],
        ]),
      },
    }[kind];
  }

  // Object.fromEntries makes '__proto__' an ordinary key of the copy, where an assignment would
  // set the prototype.
  const spoiled = (value: object, rate: number) =>
    Object.fromEntries(
      Object.entries(value).map(([key, kept]) => [key, random() < rate ? pick(JUNK) : kept]),
    );

  return (state: SpaceState) => {
    const tables = new Map(tablesOf(state));
    // Adds one random id to those in the table. With three records, a quarter of the picks take
    // that extra id; with an empty table, or one that this space type lacks, it is the sole
    // choice.
    const idIn = (name: string) => pick([...(tables.get(name)?.keys() ?? []), pick(IDS)]);
    const e = pick(entitiesOf(state.type));
    const id = random() < 0.75 ? idIn(`${e}s`) : pick(IDS);
    const t = random() < 0.93 ? 'put' : pick(['del', 'void']);
    const op = {
      v: 1,
      t,
      e,
      id,
      reason: pick(JUNK),
      f: spoiled(fieldsOf(e, id, state, idIn), 0.05),
    };
    // About 89 of 100 operations keep their six outer parts whole, as 0.98 to the sixth power is
    // 0.886. The fields inside were already spoiled separately, at 0.05.
    return { op: spoiled(op, 0.02), by: pick(['ani', 'ani', 'ani', 'budi', '__proto__']) };
  };
}

/** The log, and the state after each of its entries. */
function randomLog(type: SpaceType, seed: number) {
  const write = createWriter(seed);
  const entries: SpaceLogEntry[] = [];
  const states: SpaceState[] = [emptyState(type)];
  // states[seq] is the state after seq entries, with the empty state at 0, so the list ends with
  // 401 states.
  for (let seq = 0; seq < LENGTH; seq++) {
    const next = logOf([write(states[seq]!)], seq);
    entries.push(...next);
    states.push(applySpace(states[seq]!, next));
  }
  return { entries, states, final: states[LENGTH]! };
}

const asMessage = ({ id, seq, by, at, op }: SpaceLogEntry): ServerMessage => ({
  id,
  seq,
  conversationId: 's1',
  kind: 'op',
  senderId: by,
  createdAt: new Date(at).toISOString(),
  body: JSON.stringify(op),
});

const SEEDS = [1, 2, 3, 4, 5, 6];

test.each<SpaceType>(['notes', 'ledger', 'draw', 'form'])(
  '%s: every way of loading a log gives one state',
  (type) => {
    for (const seed of SEEDS) {
      const { entries, states, final } = randomLog(type, seed);
      // Covers the records and tombstones; canonicalText leaves out seq and ignored.
      const expected = canonicalText(final);
      // The two bounds keep the comparison meaningful: 21 to 359 of the 400 entries must be
      // ignored, so a log holds refusals as well as changes.
      expect(final.ignored).toBeGreaterThan(20);
      expect(final.ignored).toBeLessThan(LENGTH - 40);
      expect(canonicalText(replaySpace(type, entries))).toBe(expected);

      for (let upto = 25; upto <= LENGTH; upto += 75) {
        // The snapshot stands at the end of the log but describes the state at upto, and the
        // entries before that are cut away. At 100 the replay gets the last 300 entries and then
        // the snapshot; at 400, the last round, it gets the snapshot alone.
        const snapshot = logOf([{ op: snapshotOp(snapshotOf(states[upto]!), upto) }], LENGTH);
        const fromTail = replaySpace(type, [...entries.slice(upto), ...snapshot]);
        expect(canonicalText(fromTail), `seed ${seed}, snapshot at ${upto}`).toBe(expected);
      }

      // This member gets its own entries first, then overlapping pages, and restarts from its cache.
      const log = createSpaceLog(type);
      const messages = entries.map(asMessage);
      for (const message of messages) if (message.senderId === 'budi') log.takeSent(message);
      // Pages start at 0, 70, 140 and so on up to 350, so neighbours share 30 messages.
      for (let start = 0; start < LENGTH; start += 70)
        log.takeRead(messages.slice(start, start + 100));
      const restarted = createSpaceLog(type);
      restarted.readCache(log.cacheText());
      expect([log, restarted].map(({ confirmed }) => canonicalText(confirmed))).toEqual([
        expected,
        expected,
      ]);
    }
  },
);

test('the winners of a finished draw never change, whatever follows in the log', () => {
  let finished = 0;
  for (const seed of SEEDS) {
    const first = new Map<string, string>();
    for (const state of randomLog('draw', seed).states.filter((one) => one.type === 'draw')) {
      for (const id of state.draws.keys()) {
        const result = drawResult(state, id);
        if (!result) continue;
        // The first result seen for a draw is the measure for the later states of the same log.
        if (!first.has(id)) first.set(id, JSON.stringify(result.winners));
        expect([result.verified, JSON.stringify(result.winners)]).toEqual([true, first.get(id)]);
      }
    }
    finished += first.size;
  }
  // Without this the test would also pass if no draw ever reached a result.
  expect(finished).toBeGreaterThan(5);
});
