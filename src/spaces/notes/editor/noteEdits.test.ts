/*
 * Runs the edits of a note against a plain array of operations in place of a space. The `open`
 * helper seeds the log, and `put` appends to it. The edits see the outcome only when a test calls
 * `render`, or `refuse` to play a server that turns everything down. Most checks compare the
 * operations sent after the seed, in their order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { itemsOf } from '#/spaces/core/notes/noteQueries';
import {
  addChecklistItem,
  type BuiltOp,
  deleteEntity,
  updateNote,
} from '#/spaces/core/ops/builders';
import type { PendingOp } from '#/spaces/core/sync/types';
import { stateOf } from '#test/spaceSeed';
import { createNoteEdits } from './noteEdits';

const NOTE = 'the-note';

// The clock stands still unless a test moves it, and that covers Date.now as well. Two lines added
// in a row therefore get their order from the "+ 1" in `addLine`.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** As on screen, the editor sees what it sent only after a render. */
function open(...log: BuiltOp[]) {
  // Separates the seed from what the test sends, for `sent` and `refuse`.
  const start = log.length;
  const confirmed = stateOf('notes', log);
  // Stays the same object until a render, since the edits recognise what they have just created by
  // the identity of the state.
  let state = confirmed;
  // push returns the new length, so this put always reports success.
  const put = (build: () => BuiltOp) => log.push(build()) > 0;
  const edits = createNoteEdits({ noteId: NOTE, state: () => state, put, onChange() {} });
  function render() {
    state = stateOf('notes', log);
    edits.lines();
    return itemsOf(state, NOTE);
  }
  /** The server refuses all that was sent, so the space has the very same state as before. */
  function refuse() {
    log.length = start;
    state = confirmed;
    edits.lines();
  }
  return { edits, log, render, refuse, sent: () => log.slice(start).map(({ op }) => op) };
}

test('a note that is left with only blank lines never comes to exist', () => {
  const { edits, sent } = open();
  const id = edits.addLine();
  edits.typeLine(id, '  ');
  vi.advanceTimersByTime(700);
  // Sends nothing for the blank text and then forgets the line, which empties the list.
  edits.leaveLine(id);
  edits.flush();
  expect(sent()).toEqual([]);
  expect(edits.lines()).toEqual([]);
});

test('ticking a typed line of a new note creates the note and the line first, each once', () => {
  const { edits, sent, render } = open();
  const [first, second] = [edits.addLine(), edits.addLine()];
  edits.typeLine(first, 'Tent');
  edits.typeLine(second, 'Stove');
  // The flush inside sends the note, then the line, and only then follows the tick. The second
  // line goes out later and finds the note marked as created, although the state still lacks it.
  edits.tickLine(edits.lines()[0]!);
  edits.leaveLine(first);
  edits.flush();
  expect(sent()).toMatchObject([
    { e: 'note' },
    { id: first },
    { f: { done: true } },
    { id: second },
  ]);
  expect(render()).toMatchObject([{ text: 'Tent', done: true }, { text: 'Stove' }]);
});

test('what the server refused to create is created again by the next words', () => {
  const { edits, log, render, refuse } = open();
  const id = edits.addLine();
  edits.typeLine(id, 'Tent');
  edits.flush();
  // Seeing a new state, `lines` forgets both creations. If they stayed noted, they would match
  // again when `refuse` brings the old state back, and an update would go out for a line that
  // doesn't exist.
  render();
  refuse();
  edits.typeLine(id, 'Big tent');
  edits.flush();
  expect(log).toMatchObject([{ id: NOTE }, { id }]);
  expect(render()).toMatchObject([{ text: 'Big tent' }]);
});

test('typed text goes ahead of a change, but not to a deleted line or after a deletion', () => {
  const line = addChecklistItem(NOTE, 'Tent');
  const { edits, log, sent, render } = open(updateNote(NOTE, {}), line);
  edits.type('title', 'Packing');
  edits.change({ pinned: true });
  edits.typeLine(line.id, 'Tents');
  // Goes straight into the log, as a deletion by another member would.
  log.push(deleteEntity('item', line.id));
  render();
  edits.flush();
  edits.type('body', 'Lost');
  edits.remove();
  // No timer may still send "Lost", because `remove` discards the buffer first.
  vi.runAllTimers();
  expect(sent()).toMatchObject([
    { f: { title: 'Packing' } },
    { f: { pinned: true } },
    { t: 'del', e: 'item' },
    { t: 'del', e: 'note' },
  ]);
});

test.each([1, 2])('a line moves above one at position 1 from position %i', (pos) => {
  const lines = [
    addChecklistItem(NOTE, 'A', 1, 'line-aaaa'),
    addChecklistItem(NOTE, 'B', pos, 'line-bbbb'),
  ];
  const { edits, render } = open(updateNote(NOTE, {}), ...lines);
  // From position 2 the two swap, B to 1 and A to 2. From 1 a swap would change nothing, so B goes
  // to 1 - 0.5 = 0.5 and A keeps 1.
  edits.moveLine('line-bbbb', -1);
  expect(render().map(({ text }) => text)).toEqual(['B', 'A']);
});

test('the save state counts only what belongs to this note, the worst first', () => {
  const line = addChecklistItem(NOTE, 'Tent');
  const { edits } = open(updateNote(NOTE, {}), line);
  // Makes the save state remember the line. The deletion below names only the item, not its note.
  edits.lines();
  const pending = ({ op, id }: BuiltOp, status: PendingOp['status']) => ({
    id,
    status,
    body: JSON.stringify(op),
  });
  const others = [
    pending(updateNote('other-note', {}), 'rejected'),
    pending(addChecklistItem('other-note', 'x'), 'failed'),
  ];
  const deletion = pending(deleteEntity('item', line.id), 'failed');
  expect(edits.saveState(others)).toBe('saved');
  edits.type('title', 'Packing');
  expect(edits.saveState(others)).toBe('saving');
  // The title is still waiting here, so a failed operation outranks typed text; a rejected one
  // outranks both.
  expect(edits.saveState([deletion])).toBe('offline');
  expect(edits.saveState([deletion, pending(addChecklistItem(NOTE, 'y'), 'rejected')])).toBe(
    'rejected',
  );
});

test('a typed line is not added to a note that another member has deleted', () => {
  const { edits, log, sent, render } = open(updateNote(NOTE, {}));
  edits.typeLine(edits.addLine(), 'Tent');
  log.push(deleteEntity('note', NOTE));
  render();
  // The tombstone of the note stops the line. Otherwise the missing note would be created anew for
  // it.
  edits.flush();
  expect(sent()).toMatchObject([{ t: 'del' }]);
});
