/** The rows of the task list: a head for each section, followed by its tasks. */
import { groupTasks, listTasks, type TaskSection } from '#/spaces/core/notes/taskQueries';
import type { Note, NotesState, Task } from '#/spaces/core/types';
import { searchFor } from '#/spaces/core/values/texts';

/** Holds all that its row shows of the space, so that only a changed row renders again. */
export type TaskListRow = { id: string; section: TaskSection } & (
  | { count: number; isOpen: boolean }
  | {
      task: Task;
      /** The linked note, if it still exists. */
      note?: Note;
      canUndo: boolean;
    }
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
      { id: `head:${section}`, section, count: inSection.length, isOpen: isDoneOpen },
      ...(isFolded ? [] : inSection).map(({ id }) => {
        const task = state.tasks.get(id)!;
        const note = task.noteId ? state.notes.get(task.noteId) : undefined;
        return { id: `task:${id}`, section, task, note, canUndo: task.done && justTicked.has(id) };
      }),
    ];
  });
}
