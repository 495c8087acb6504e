/** A task as its sheets hold it while it is edited, and the fields that saving it gives. */
import { t } from '#/i18n/t';
import { readDueTime } from '#/spaces/core/notes/dueDates';
import type { Task } from '#/spaces/core/types';
import { addDays, daysBetween, todayYmd } from '#/spaces/core/values/dates';
import type { WhenFieldsProps } from '#/ui/fields/WhenFields';

export interface DueValue {
  /** The date itself and not an offset from today, so that it stays the same when midnight passes. */
  date: string | null;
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

export const dueValueOf = (task?: Task): DueValue => ({
  date: task?.due ?? null,
  time: task?.dueTime ?? '',
});

/** `original` is the task's date so far: an overdue task may stay on its day, but not move back. */
export function whenFieldsProps(
  due: DueValue,
  original: string | null,
  onChange: (due: DueValue) => void,
): WhenFieldsProps {
  const today = todayYmd();
  return {
    days: daysBetween(today, due.date ?? today),
    time: due.time,
    minDays: Math.min(0, daysBetween(today, original ?? today)),
    onDays: (days) => onChange({ ...due, date: addDays(today, days) }),
    onTime: (time) => onChange({ ...due, time }),
  };
}

export const fieldsOf = (task?: Task): TaskFields => ({
  title: task?.title ?? '',
  due: task?.due ?? null,
  dueTime: task?.dueTime ?? null,
  assignee: task?.assignee ?? null,
  noteId: task?.noteId ?? null,
  labels: task?.labels ?? [],
});

/** The checked title and due date, or the text that says what is wrong. */
export function readBasics(typed: string, { date, time }: DueValue): TaskBasics | string {
  const title = typed.trim();
  if (!title) return t('mob.space.task.needTitle');
  const dueTime = date ? readDueTime(time) : null;
  return dueTime === undefined ? t('mob.space.task.badTime') : { title, due: date, dueTime };
}

/** Only what the user changed is sent, so that another member's change of other fields stays. */
export function changedFields(task: Task, fields: TaskFields): Partial<TaskFields> | undefined {
  const before = fieldsOf(task);
  const changes = Object.entries(fields).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name as keyof TaskFields]),
  );
  return changes.length > 0 ? Object.fromEntries(changes) : undefined;
}
