/** A task as its sheets hold it while it is edited, and the fields that saving it gives. */
import { t } from '#/i18n/t';
import { dueFromFields, dueToFields } from '#/spaces/core/notes/dueDates';
import type { Task } from '#/spaces/core/types';

export interface DueValue {
  /** The task has a due date. */
  on: boolean;
  /** Days from today; negative when the task is overdue. */
  days: number;
  /** As typed; empty for none. */
  time: string;
}

export interface TaskBasics {
  title: string;
  due: string | null;
  dueTime: string | null;
}

export interface TaskFields extends TaskBasics {
  assignee: string | null;
  noteId: string | null;
  labels: string[];
}

/** The target of a task whose space has to be created first. */
export const NEW_SPACE = 'new';

export type MakeTask = (target: string, fields: TaskBasics) => Promise<void>;

export const dueValueOf = (task: Task | undefined, today: string): DueValue => ({
  on: !!task?.due,
  ...dueToFields(task?.due, task?.dueTime, today),
});

export const fieldsOf = (task?: Task): TaskFields => ({
  title: task?.title ?? '',
  due: task?.due ?? null,
  dueTime: task?.dueTime ?? null,
  assignee: task?.assignee ?? null,
  noteId: task?.noteId ?? null,
  labels: task?.labels ?? [],
});

/** The checked title and due date, or the text that says what is wrong. */
export function readBasics(typed: string, due: DueValue, today: string): TaskBasics | string {
  const title = typed.trim();
  if (!title) return t('mob.space.task.needTitle');
  const when = due.on ? dueFromFields(today, due.days, due.time) : { due: null, dueTime: null };
  return when ? { title, ...when } : t('mob.space.task.badTime');
}

/** Only what the user changed is sent, so that another member's change of other fields stays. */
export function changedFields(task: Task, fields: TaskFields): Partial<TaskFields> | undefined {
  const before = fieldsOf(task);
  const changes = Object.entries(fields).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name as keyof TaskFields]),
  );
  return changes.length > 0 ? Object.fromEntries(changes) : undefined;
}
