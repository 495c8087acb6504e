/** The tasks tab with its sheet. It turns what the user does into operations. */
import { useCallback, useState } from 'react';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { tasksShareText } from '#/spaces/core/notes/shareTexts';
import { listTasks } from '#/spaces/core/notes/taskQueries';
import { createTask, deleteEntity, setTaskDone, updateTask } from '#/spaces/core/ops/builders';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { NotesState, Task } from '#/spaces/core/types';
import { todayYmd } from '#/spaces/core/values/dates';
import { type Put, usePut } from '#/spaces/kit/usePut';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';
import { ErrorText } from '#/ui/controls/texts';
import { aboveList } from '#/ui/frame/listLayout';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { TaskSheet } from './TaskSheet';
import { TasksView } from './TasksView';
import { changedFields, type TaskFields } from './taskDraft';

export interface TasksTabProps {
  meId: UserId;
  space: SpaceHandle<NotesState>;
  spaceName: string;
  onOpenNote(noteId: string): void;
  onShare(text: string): void;
}

export function TasksTab({ meId, space, spaceName, onOpenNote, onShare }: TasksTabProps) {
  const t = useT();
  /** Holds the task as it was when the sheet opened, or no task for a new one. */
  const [sheet, setSheet] = useState<{ task?: Task }>();
  // There is one error for ticks, deletions and the sheet. It appears in the sheet while that is
  // open and above the list otherwise.
  const { put, error, setError } = usePut(space);
  const send = useCallback<Put>(
    (build) => {
      // Removes the message of an earlier attempt, so what is shown belongs to the latest one.
      setError(undefined);
      return put(build);
    },
    [put, setError],
  );
  const today = todayYmd();
  // Keeps the same identity across renders, which the memoized rows depend on. The task is stored
  // as it is now, and later edits are compared with it.
  const open = useCallback((task: Task) => setSheet({ task }), []);
  const close = () => setSheet(undefined);
  // Sends the opposite of the state that the row was showing, so the same function ticks, unticks
  // and undoes.
  const toggle = useCallback(
    ({ id, done }: Task) => void send(() => setTaskDone(id, !done)),
    [send],
  );

  /** The sheet stays open with its input when the task can't be saved. */
  function save(fields: TaskFields) {
    const task = sheet?.task;
    // Undefined for a new task, and also for an edited one in which nothing differs. The code
    // below tells the two apart by task.
    const changes = task && changedFields(task, fields);
    // The server accepts a change of a task that another member has deleted, but it has no effect.
    if (changes && space.state.tombstones.has(task.id)) {
      return setError(t('shared.space.err.invalid'));
    }
    // An edit without changes counts as saved and sends nothing. Otherwise the result of send
    // decides whether the sheet may close.
    const isSaved = task
      ? !changes || send(() => updateTask(task.id, changes))
      : send(() => createTask(fields));
    if (!isSaved) return;
    // Comes after the check, so a task that wasn't saved doesn't bring up the question. It depends
    // on the task having a date, not on the date being new.
    if (fields.due) taskReminders.askForPermission();
    close();
  }

  async function remove({ id }: Task) {
    const [title, body] = [t('mob.space.task.deleteTitle'), t('mob.space.task.deleteBody')];
    if (!(await confirmAsk(title, body, t('shared.space.deleteTaskAction'), { destructive: true })))
      return;
    // Runs only after the user has confirmed. The sheet closes whatever the result is, so an error
    // has its place above the list.
    send(() => deleteEntity('task', id));
    close();
  }

  return (
    <>
      <ErrorText style={aboveList}>{!sheet && error}</ErrorText>
      <TasksView
        {...{ meId, space, today, onOpenNote }}
        onNew={() => setSheet({})}
        onOpen={open}
        onToggle={toggle}
        onShare={() => onShare(tasksShareText(spaceName, listTasks(space.state), today))}
      />
      {sheet && (
        <TaskSheet
          {...{ meId, space }}
          task={sheet.task}
          saveError={error}
          onSave={save}
          onDelete={remove}
          onClose={() => {
            // Comes along with closing, because an error that stayed would move from the sheet to
            // the space above the list.
            setError(undefined);
            close();
          }}
        />
      )}
    </>
  );
}
