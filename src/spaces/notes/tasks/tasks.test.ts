import { expect, test } from 'vitest';
import { createTask, setTaskDone } from '#/spaces/core/ops/builders';
import { stateOf } from '#test/spaceSeed';
import { changedFields, dueValueOf, fieldsOf, readBasics } from './taskDraft';
import { type TaskListView, taskRows } from './taskRows';

const today = '2026-03-10';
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
  const due = dueValueOf(task, today);
  function saved(title: string, change: Partial<typeof due>) {
    const basics = readBasics(title, { ...due, ...change }, today);
    return typeof basics === 'string'
      ? 'refused'
      : changedFields(task, { ...fieldsOf(task), ...basics });
  }
  expect(saved(' Tax ', {})).toBeUndefined();
  expect(saved('Tax', { days: 0 })).toEqual({ due: today });
  expect(saved('Tax', { on: false })).toEqual({ due: null, dueTime: null });
  expect([saved(' ', {}), saved('Tax', { time: '25:00' })]).toEqual(['refused', 'refused']);
});
