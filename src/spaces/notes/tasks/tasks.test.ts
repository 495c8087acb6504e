/*
 * Checks the task list and the sheet's draft as plain functions, without rendering a component.
 * The list cases build a space from operations, run taskRows on it and flatten the rows into one
 * line of text. The draft cases follow a task through dueValueOf, readBasics and changedFields, as
 * saving in the sheet does. The last one moves a fake clock past midnight, so real timers are put
 * back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createTask, setTaskDone } from '#/spaces/core/ops/builders';
import { stateOf } from '#test/spaceSeed';
import { changedFields, dueValueOf, fieldsOf, readBasics, whenFieldsProps } from './taskDraft';
import { type TaskListView, taskRows } from './taskRows';

afterEach(() => void vi.useRealTimers());

const today = '2026-03-10';
/**
 * Lies before today and has a time and a label, so it serves the section, search and clearing
 * cases alike.
 */
const late = createTask({ title: 'Tax', due: '2026-03-07', dueTime: '09:30', labels: ['Home'] });
const ops = [late, createTask({ title: 'Rent', due: '2026-03-09' }), createTask({ title: 'Read' })];

test.each<[string, Partial<TaskListView>, string]>([
  ['done tasks are folded away', {}, 'overdue 1, Rent, nodate 1, Read, done 1'],
  [
    'a task that was just ticked keeps its place',
    { justTicked: new Set([late.id]) },
    'overdue 2, Tax done, Rent, nodate 1, Read',
  ],
  ['a search looks into labels and the folded section', { search: ' HOME ' }, 'done 1, Tax done'],
])('%s', (_, view, expected) => {
  // Tax is done in all cases. Only justTicked puts it back among the overdue tasks, which makes
  // their count 2 and leaves no done section.
  const state = stateOf('notes', [...ops, setTaskDone(late.id, true)]);
  const rows = taskRows(state, {
    search: '',
    today,
    isDoneOpen: false,
    justTicked: new Set(),
    ...view,
  });
  const texts = rows.map((row) =>
    'count' in row
      ? `${row.section} ${row.count}`
      : row.task.title + (row.task.done ? ' done' : ''),
  );
  expect(texts.join(', ')).toBe(expected);
});

test('saving a task sends only what changed, and null for what was cleared', () => {
  const task = stateOf('notes', ops).tasks.get(late.id)!;
  const due = dueValueOf(task);
  // Goes the way of a save: check the input, lay the result over the task's fields, then keep the
  // differences.
  function saved(title: string, change: Partial<typeof due>) {
    const basics = readBasics(title, { ...due, ...change });
    return typeof basics === 'string'
      ? 'refused'
      : changedFields(task, { ...fieldsOf(task), ...basics });
  }
  expect(saved(' Tax ', {})).toBeUndefined();
  expect(saved('Tax', { date: today })).toEqual({ due: today });
  // Clearing the date alone clears the time too, because readBasics ignores the typed 09:30 when
  // there is no date.
  expect(saved('Tax', { date: null })).toEqual({ due: null, dueTime: null });
  expect([saved(' ', {}), saved('Tax', { time: '25:00' })]).toEqual(['refused', 'refused']);
});

test('a due date stays the same day when midnight passes while the sheet is open', () => {
  // Months count from 0, so 2 is March. One hour later it is 00:30 on 11 March.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 23, 30) });
  const due = { date: '2026-03-11', time: '' };
  const onChange = vi.fn();
  const shown = () => whenFieldsProps(due, due.date, onChange);
  const before = shown();
  vi.advanceTimersByTime(3_600_000);
  // The stored date is the same, but its distance from today shrinks from 1 to 0.
  expect([before.days, shown().days]).toEqual([1, 0]);
  expect(readBasics('Tax', due)).toMatchObject({ due: '2026-03-11' });
  // These fields were rendered before midnight.
  before.onDays(before.days + 1);
  // The old fields add their 2 days to the day they were rendered on, 10 March. Counting from the
  // new day would give 13 March.
  expect(onChange).toHaveBeenCalledWith({ date: '2026-03-12', time: '' });
});
