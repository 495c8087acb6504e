/** The rows of the task list: a head for each section, followed by its tasks. */
import { groupTasks, listTasks, type TaskSection } from '#/spaces/core/notes/taskQueries';
import type { NotesState, Task } from '#/spaces/core/types';
import { searchFor } from '#/spaces/core/values/texts';

export type TaskListRow = { key: string; section: TaskSection } & (
  | { count: number }
  | { task: Task }
);

export interface TaskListView {
  search: string;
  today: string;
  isDoneOpen: boolean;
  /** These stay where they were, so that the tick can be undone. */
  justTicked: ReadonlySet<string>;
}

export function taskRows(
  state: NotesState,
  { search, today, isDoneOpen, justTicked }: TaskListView,
): TaskListRow[] {
  const matches = searchFor(search);
  const tasks = new Map(state.tasks);
  for (const [id, task] of tasks) if (justTicked.has(id)) tasks.set(id, { ...task, done: false });
  const found = listTasks({ ...state, tasks }).filter(
    ({ title, labels = [] }) => !matches || matches([title, ...labels]),
  );
  return groupTasks(found, today).flatMap(({ section, tasks: inSection }) => {
    const isFolded = section === 'done' && !isDoneOpen && !matches;
    return [
      { key: `head:${section}`, section, count: inSection.length },
      ...(isFolded ? [] : inSection).map(({ id }) => ({
        key: `task:${id}`,
        section,
        task: state.tasks.get(id)!,
      })),
    ];
  });
}
