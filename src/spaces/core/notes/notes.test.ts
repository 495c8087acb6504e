/*
 * Checks the note and task queries, the share texts and the edit buffer. One small notes state is
 * built from a list of operations and read by most of the tests, and the test of foreign edits
 * builds a second state by replaying the same list with two more updates. The buffer test uses no
 * state and runs on a fake clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { t } from '#/i18n/t';
import { addChecklistItem, createTask, updateNote } from '#/spaces/core/ops/builders';
import { stateOf } from '#test/spaceSeed';
import { readDueTime } from './dueDates';
import { createEditBuffer } from './editBuffer';
import { foreignEdits, labelCounts, listNotes, type NoteFilter, noteRowInfo } from './noteQueries';
import { noteShareText, tasksShareText } from './shareTexts';
import { groupTasks, listTasks, planReminders } from './taskQueries';

// Restored after each test, so the fake clock doesn't reach another test even when an assertion
// fails first.
afterEach(() => vi.useRealTimers());

const TODAY = '2025-03-10';
/**
 * Milk is added first but has position 2, and Eggs has position 1, so a row that shows "Eggs"
 * proves the order by position.
 */
const ops = [
  updateNote('pinned-1', { pinned: true, labels: ['home'], body: '\n  First \nSecond' }),
  updateNote('shopping', { title: 'Shop', labels: ['work', 'home'] }),
  updateNote('archived', { archived: true, labels: ['old'] }),
  addChecklistItem('shopping', 'Milk', 2, 'item-001', ['Dairy']),
  addChecklistItem('shopping', 'Eggs', 1, 'item-002'),
  createTask({ title: 'Done', done: true, due: '2025-03-12' }, 'finished'),
  createTask({ title: 'Some day' }, 'some-day'),
  createTask(
    { title: 'Theirs', due: '2025-03-11', dueTime: '07:30', assignee: 'budi' },
    'for-budi',
  ),
  createTask({ title: 'Now', due: TODAY }, 'due-today'),
];
const state = stateOf('notes', ops);

// " dairy" matches only a label of the Milk item, so a note is also found through its items,
// whatever the case or outer spaces of the query.
test.each<[NoteFilter, string[]]>([
  [{}, ['pinned-1', 'shopping']],
  [{ archived: true }, ['archived']],
  [{ label: 'work' }, ['shopping']],
  [{ q: ' dairy' }, ['shopping']],
])('the notes for %j', (filter, ids) => {
  expect(listNotes(state, filter).map(({ id }) => id)).toEqual(ids);
});

test('rows, labels and edits by others', () => {
  expect(listNotes(state).map((note) => noteRowInfo(state, note))).toMatchObject([
    { line: 'First' },
    { line: 'Eggs', progress: '0/2' },
  ]);
  expect(labelCounts(state)).toEqual([
    { label: 'home', count: 2 },
    { label: 'work', count: 1 },
  ]);
  // Budi's edit repeats the title and changes the body, so only `body` counts. The pin did change,
  // but not through somebody else.
  const edits = [
    { ...updateNote('shopping', { title: 'Shop', body: 'New' }), by: 'budi' },
    updateNote('shopping', { pinned: true }),
  ];
  const after = stateOf('notes', [...ops, ...edits]);
  expect(foreignEdits(state.notes.get('shopping'), after.notes.get('shopping'), 'ani')).toEqual([
    'body',
  ]);
});

test('tasks are grouped, remind only their assignee, and are shared as text', () => {
  const tasks = listTasks(state);
  expect(groupTasks(tasks, TODAY).map(({ section }) => section)).toEqual([
    'today',
    'upcoming',
    'nodate',
    'done',
  ]);
  // Local 09:00 on the due date, the default for a task without a time. One millisecond earlier
  // the reminder is still planned; at exactly nine it is gone.
  const nine = new Date(2025, 2, 10, 9).getTime();
  expect(planReminders(state, 'ani', nine - 1)).toEqual([{ taskId: 'due-today', at: nine }]);
  expect(planReminders(state, 'budi', nine)).toEqual([
    { taskId: 'for-budi', at: new Date(2025, 2, 11, 7, 30).getTime() },
  ]);
  expect(tasksShareText(' Home ', tasks, TODAY).split('\n')).toEqual([
    'Home',
    '',
    `☐ Now (${t('shared.space.ui.today')})`,
    `☐ Theirs (${t('shared.space.ui.tomorrow')}, 07:30)`,
    '☐ Some day',
    '',
    t('shared.space.ui.share.doneCount', { n: 1 }),
  ]);
  expect(noteShareText({ title: 'Shop', body: ' ' }, [{ done: true, text: 'Eggs' }])).toBe(
    'Shop\n\n☑ Eggs',
  );
  expect(['7.30', ' ', '24:00', '9:60'].map(readDueTime)).toEqual([
    '07:30',
    null,
    undefined,
    undefined,
  ]);
});

test('edits are sent after a pause, and during steady typing at the latest after the longest wait', () => {
  vi.useFakeTimers({ now: 0 });
  const sent: unknown[] = [];
  const buffer = createEditBuffer({
    delay: 700,
    send: (key, fields) => sent.push([Date.now(), key, fields]),
  });
  // Strokes come every 500 ms, so the 700 ms pause never passes. The longest wait is 6 * 700 =
  // 4200, so stroke 8, typed at 4000, is sent 200 ms later. Stroke 9 at 4500 starts a new burst.
  for (let stroke = 0; stroke < 10; stroke++) {
    buffer.set('note', 'body', stroke);
    vi.advanceTimersByTime(500);
  }
  buffer.set('dropped', 'text', 'x');
  buffer.set('item', 'text', 'y');
  // Neither call stops the timer, because `note` is still pending. The last `set` at 5000 armed it
  // again, hence 5700.
  buffer.discard('dropped');
  buffer.flush('item');
  expect(buffer.waiting('note')).toEqual({ body: 9 });
  vi.runAllTimers();
  expect(sent).toEqual([
    [4200, 'note', { body: 8 }],
    [5000, 'item', { text: 'y' }],
    [5700, 'note', { body: 9 }],
  ]);
  expect(buffer.dirty()).toBe(false);
});
