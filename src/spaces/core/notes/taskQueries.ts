/** Lists and sections of tasks, their reminders, and tasks made from chat messages. */
import type { UserId } from '#/base/ids';
import type { ChatRow } from '#/model/records';
import { canWriteSpace, isLiveSpace } from '#/spaces/core/members/roles';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { NotesState, Task } from '#/spaces/core/types';
import { isHhmm, isYmd, localDateOf } from '#/spaces/core/values/dates';
import { byId, compareText, recordsWhere } from '#/spaces/core/values/order';
import { firstCodePoints } from '#/spaces/core/values/texts';

/**
 * Also the order of the groups, because `groupTasks` maps over this list.
 */
export const TASK_SECTIONS = ['overdue', 'today', 'upcoming', 'nodate', 'done'] as const;
export const DEFAULT_REMINDER_TIME = '09:00';
export const MAX_REMINDERS_PER_SPACE = 30;

export type TaskSection = (typeof TASK_SECTIONS)[number];

export interface TaskGroup {
  section: TaskSection;
  tasks: Task[];
}

export interface TaskFilter {
  noteId?: string;
  assignee?: string;
  showDone?: boolean;
}

/**
 * `at` is in epoch milliseconds, like the `now` it is compared with.
 */
export interface ReminderPlanEntry {
  taskId: string;
  at: number;
}

/** Sorts after every date. */
const NO_DUE = '9999';

/**
 * A done task without `doneAt` counts as finished at 0 and so comes after those with a time. The
 * final comparison by id keeps the order stable when all else is equal.
 */
function compareTasks(a: Task, b: Task): number {
  if (a.done !== b.done) return a.done ? 1 : -1;
  if (a.done) return (b.doneAt ?? 0) - (a.doneAt ?? 0) || byId(a, b);
  return compareText(a.due ?? NO_DUE, b.due ?? NO_DUE) || a.createdAt - b.createdAt || byId(a, b);
}

/** Open tasks by due date, then done ones, the most recently finished first. */
export function listTasks(
  state: NotesState,
  { noteId, assignee, showDone = true }: TaskFilter = {},
) {
  // An empty `noteId` or `assignee` filters nothing, just like a missing one.
  return recordsWhere(
    state.tasks,
    (task) =>
      (!noteId || task.noteId === noteId) &&
      (!assignee || task.assignee === assignee) &&
      (showDone || !task.done),
  ).sort(compareTasks);
}

/**
 * The order of the checks matters: a finished task is never overdue, whatever its date. Dates are
 * compared as text, which works because year, month and day have fixed widths: "2025-03-09" <
 * "2025-03-10".
 */
function sectionOf({ done, due }: Task, today: string): TaskSection {
  if (done) return 'done';
  if (!due) return 'nodate';
  if (due === today) return 'today';
  return due < today ? 'overdue' : 'upcoming';
}

export function groupTasks(tasks: readonly Task[], today: string): TaskGroup[] {
  return TASK_SECTIONS.map((section) => ({
    section,
    tasks: tasks.filter((task) => sectionOf(task, today) === section),
  })).filter((group) => group.tasks.length > 0);
}

/** The next reminders of open tasks that are the user's or nobody's, soonest first. */
export function planReminders(state: NotesState, meId: UserId, now: number): ReminderPlanEntry[] {
  const plan: ReminderPlanEntry[] = [];
  for (const { id, done, due, dueTime, assignee } of state.tasks.values()) {
    // A task without a valid date has no moment to remind at.
    if (done || !isYmd(due) || (assignee && assignee !== meId)) continue;
    const at = localDateOf(due, isHhmm(dueTime) ? dueTime : DEFAULT_REMINDER_TIME).getTime();
    // Strictly later, so a reminder whose moment is exactly `now` is not planned again.
    if (at > now) plan.push({ taskId: id, at });
  }
  plan.sort((a, b) => a.at - b.at || compareText(a.taskId, b.taskId));
  // Cut only after sorting, so that a full plan loses its latest reminders and not the soonest.
  return plan.slice(0, MAX_REMINDERS_PER_SPACE);
}

/**
 * Line breaks and runs of spaces become one space before the cut, so they don't use up the length
 * allowed for a title.
 */
export const taskTitleFrom = (text: string) =>
  firstCodePoints(text.replace(/\s+/g, ' ').trim(), LIMITS.title);

/** The spaces in which the user can add a task. */
export const taskSpaces = (chats: readonly ChatRow[]) =>
  chats.filter(
    (chat) => isLiveSpace(chat) && chat.spaceType === 'notes' && canWriteSpace(chat.role),
  );
