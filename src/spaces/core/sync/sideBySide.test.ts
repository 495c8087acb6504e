/*
 * Holds the grouping rule to its promise from three sides. A table pins how many operations
 * nextToPost lets out, random operations check that such a group gives one result in whatever
 * order it is replayed, and a scripted space checks what the back-off makes of a group that fails.
 * The first two share groupOf, which takes some operations as already read and offers the rest as
 * pending; the last runs a whole controller on faked time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import type { SpaceType } from '#/model/records';
import {
  addChecklistItem,
  type BuiltOp,
  createTask,
  deleteEntity,
  editTransaction,
  setTaskDone,
  updateChecklistItem,
  updateNote,
} from '#/spaces/core/ops/builders';
import { applySpace } from '#/spaces/core/replay/applySpace';
import { scriptedSpace } from '#test/scriptedSpace';
import { pick, seeded } from '#test/simulation/random';
import { logOf } from '#test/spaceSeed';
import { canonicalText } from './compacting';
import { nextToPost } from './sideBySide';
import { createSpaceLog } from './spaceLog';
import type { PendingOp } from './types';

const NOTES = ['note-0001', 'note-0002'];
const LINES = ['item-0001', 'item-0002', 'item-0003', 'item-0004'];
const TASKS = ['task-0001', 'task-0002', 'task-0003', 'task-0004'];
const tick = (id: string) => setTaskDone(id, true);
const line = (id: string, noteId = NOTES[0]!) => addChecklistItem(noteId, 'Milk', 1, id);
const known = [updateNote(NOTES[0]!, {}), ...TASKS.map((id) => createTask({ title: id }, id))];

function groupOf(type: SpaceType, read: BuiltOp[], unsent: BuiltOp[]) {
  const log = createSpaceLog(type);
  log.takeRead(
    read.map(({ op }, at) => ({
      id: `m${at}`,
      conversationId: 's1',
      seq: at + 1,
      senderId: 'ani',
      kind: 'op',
      body: JSON.stringify(op),
      createdAt: new Date(at).toISOString(),
    })),
  );
  const pending = unsent.map(({ op }, at): PendingOp => {
    return { id: `p${at}`, body: JSON.stringify(op), status: 'sending' };
  });
  return { log, size: nextToPost({ log, pending }).length };
}

// The size is the index of the first operation that doesn't qualify, but at least 1. The deletion
// stands at index 2, so the two ticks before it go out. Lines of the unknown note-0009 fail at
// index 0, and the oldest still goes alone. A second change of one record fails at index 1,
// because its id was seen at index 0.
test.each<[string, number, BuiltOp[], SpaceType?]>([
  ['changes of known records, three at most', 3, TASKS.map(tick)],
  ['new lines of a known note', 3, [line(LINES[0]!), line(LINES[1]!), tick(TASKS[0]!)]],
  ['new lines of a new note', 1, LINES.map((id) => line(id, 'note-0009'))],
  ['two changes of one record', 1, [tick(TASKS[0]!), setTaskDone(TASKS[0]!, false)]],
  ['new tasks', 1, [createTask({ title: 'A' }), createTask({ title: 'B' })]],
  ['a deletion', 2, [tick(TASKS[0]!), tick(TASKS[1]!), deleteEntity('task', TASKS[2]!)]],
  ['a cash book', 1, TASKS.map((id) => editTransaction(id, { amount: 1 })), 'ledger'],
])('%s: %i go out together', (_, size, unsent, type = 'notes') => {
  expect(groupOf(type, known, unsent).size).toBe(size);
});

/**
 * Few ids for many operations, so that the three unsent ones often touch the same record, or one
 * that the read operations created or deleted. Without such clashes the random test would prove
 * little.
 */
function anyOp(random: () => number): BuiltOp {
  const [noteId, lineId, taskId] = [NOTES, LINES, TASKS].map((ids) => pick(random, ids));
  const done = random() < 0.5;
  const text = String(Math.floor(random() * 9));
  return pick(random, [
    () => updateNote(noteId!, { body: text }),
    () => line(lineId!, noteId),
    () => updateChecklistItem(lineId!, { done }),
    () => updateChecklistItem(lineId!, { text, noteId }),
    () => createTask({ title: text, noteId }, taskId),
    () => setTaskDone(taskId!, done),
    () => deleteEntity('item', lineId!),
    // An id can also be taken by a record of another kind.
    () => createTask({ title: text }, lineId),
  ])();
}

/**
 * Three entries give six orders. The rest is found by identity, so the same object must not be in
 * the list twice.
 */
const ordersOf = <T>(list: T[]): T[][] =>
  list.length < 2
    ? [list]
    : list.flatMap((one) =>
        ordersOf(list.filter((other) => other !== one)).map((r) => [one, ...r]),
      );

test('what goes out together has the same result in every order', () => {
  const random = seeded(1);
  const sizes = [0, 0, 0, 0];
  for (let round = 0; round < 1000; round++) {
    const [read, unsent] = [15, 3].map((count) =>
      Array.from({ length: count }, () => anyOp(random)),
    );
    const { log, size } = groupOf('notes', read!, unsent!);
    sizes[size]! += 1;
    const { confirmed } = log;
    const entries = logOf(unsent!.slice(0, size), confirmed.seq);
    const results = ordersOf(entries).map((order) =>
      canonicalText(
        applySpace(
          confirmed,
          order.map((entry, at) => ({ ...entry, seq: confirmed.seq + at + 1 })),
        ),
      ),
    );
    expect(new Set(results).size).toBe(1);
  }
  // A group of one has a single order and passes whatever it holds, so enough groups of two and of
  // three must have come up.
  expect(Math.min(sizes[2]!, sizes[3]!)).toBeGreaterThan(20);
});

test('failures of one group count once, and the longest wait that the server asks for holds', async () => {
  vi.useFakeTimers();
  const random = vi.spyOn(Math, 'random').mockReturnValue(0.5);
  onTestFinished(() => {
    vi.useRealTimers();
    random.mockRestore();
  });
  const { open, upcoming, log } = scriptedSpace('notes', known);
  const space = open({ autoRetry: true });
  await space.refresh();
  const before = log.length;
  const send = () => Promise.all(TASKS.slice(0, 3).map((id) => space.send(tick(id).op)));
  // All three posts of one group fail. Counted once, that makes the first wait of 1000 ms; counted
  // three times, the wait would have grown past it.
  upcoming.push(new NetworkError(), new NetworkError(), new NetworkError());
  await send();
  expect(log).toHaveLength(before);
  await vi.advanceTimersByTimeAsync(1000);
  expect(log).toHaveLength(before + 3);

  // One tick is stored at once, which makes 4. The other two wait out the 30 seconds of the 429,
  // not the shorter back-off after the network error, and make 6.
  upcoming.push(new NetworkError(), new ApiError(429, 'rate_limited', '', 30), undefined);
  await send();
  await vi.advanceTimersByTimeAsync(29_999);
  expect(log).toHaveLength(before + 4);
  await vi.advanceTimersByTimeAsync(1);
  expect(log).toHaveLength(before + 6);
});
