/** Creates a task, or shows and edits one. Mount it only while it is open. */
import { useMemo, useState } from 'react';
import type { UserId } from '#/base/ids';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { listNotes } from '#/spaces/core/notes/noteQueries';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { NotesState, Task } from '#/spaces/core/types';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { ItemLabels, LabelBadges } from '#/spaces/notes/ItemLabels';
import { noteTitle } from '#/spaces/notes/noteLook';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { DueFields } from './DueFields';
import { type DueValue, dueValueOf, fieldsOf, readBasics, type TaskFields } from './taskDraft';

export interface TaskSheetProps {
  /** Missing for a new task. */
  task?: Task;
  meId: UserId;
  space: SpaceHandle<NotesState>;
  /**
   * Why the last attempt to save failed. The sheet shows it only while its own check has no
   * message.
   */
  saveError?: string;
  /**
   * Gets all fields and not just the changed ones; finding the difference is left to the caller.
   */
  onSave(fields: TaskFields): void;
  onDelete(task: Task): void;
  onClose(): void;
}

/**
 * Date and time sit together in one DueValue, because the time is kept as typed and may be
 * unreadable until it is checked on saving.
 */
type Draft = Omit<TaskFields, 'due' | 'dueTime'> & { due: DueValue };

function draftOf(task?: Task): Draft {
  // The time moves into due, so the separate field is taken out. The plain due string is still in
  // fields and is replaced by the next line.
  const { dueTime: _, ...fields } = fieldsOf(task);
  // A task due 2026-03-07 at 09:30 gets due as { date: '2026-03-07', time: '09:30' }.
  return { ...fields, due: dueValueOf(task) };
}

export function TaskSheet(props: TaskSheetProps) {
  const {
    task,
    space: { canWrite },
    onSave,
    onDelete,
    onClose,
  } = props;
  const t = useT();
  // The draft as it was on mount, never set again. It tells whether there is unsaved input, and
  // its date sets how far back the day may go. A task that changes while the sheet is open doesn't
  // replace the user's input.
  const [loaded] = useState(() => draftOf(task));
  const [draft, setDraft] = useState(loaded);
  const [error, setError] = useState<string>();
  function change(part: Partial<Draft>) {
    // Spreading over the old draft keeps the order of the keys. The check for unsaved input
    // compares JSON texts, so another order would count as a change.
    setDraft({ ...draft, ...part });
    setError(undefined);
  }
  function save() {
    const basics = readBasics(draft.title, draft.due);
    // The checked fields are spread last on purpose: they replace the typed title with the trimmed
    // one and the DueValue with a plain date, and they add dueTime.
    if (typeof basics === 'string') setError(basics);
    else onSave({ ...draft, ...basics });
  }
  // Shown only to those who can write. Deleting is offered only for a task that exists already.
  const footer = (
    <>
      <ErrorText>{error ?? props.saveError}</ErrorText>
      <ButtonRow>
        {task && (
          <Button
            variant="danger-ghost"
            label={t('shared.space.deleteTaskAction')}
            onPress={() => onDelete(task)}
          />
        )}
        <Button label={t('mob.space.save')} onPress={save} />
      </ButtonRow>
    </>
  );
  return (
    <Sheet
      title={t(task ? 'mob.space.task.edit' : 'mob.space.task.new')}
      closeLabel={t('mob.space.close')}
      dirty={canWrite && JSON.stringify(draft) !== JSON.stringify(loaded)}
      onClose={onClose}
      footer={canWrite && footer}
    >
      {!canWrite && <Muted>{t('mob.space.readOnlyShort')}</Muted>}
      <Field
        multiline
        label={t('mob.space.task.titleLabel')}
        placeholder={t('mob.space.task.titlePlaceholder')}
        maxLength={LIMITS.title}
        editable={canWrite}
        autoFocus={canWrite && !task}
        value={draft.title}
        onChangeText={(title) => change({ title })}
      />
      <DueFields
        value={draft.due}
        original={loaded.due.date}
        disabled={!canWrite}
        onChange={(due) => change({ due })}
      />
      <Links {...props} draft={draft} onChange={change} />
      {canWrite ? (
        <ItemLabels
          heading={t('shared.space.taskLabels')}
          labels={draft.labels}
          onChange={(labels) => change({ labels })}
        />
      ) : (
        <LabelBadges labels={draft.labels} />
      )}
    </Sheet>
  );
}

type LinksProps = TaskSheetProps & { draft: Draft; onChange(part: Partial<Draft>): void };

/** The member and the note that the task points at. */
function Links({
  meId,
  space: { state, canWrite },
  draft: { assignee, noteId },
  onChange,
}: LinksProps) {
  const t = useT();
  const host = useSpaceHost();
  // The name of the open list, or undefined. A single value for both rows means that opening one
  // closes the other.
  const [openList, setOpenList] = useState<string>();
  const list = (name: string) => ({
    open: openList === name,
    // Pressing the open row closes it: with 'note' open, 'note' gives undefined and 'assignee'
    // switches over.
    onToggle: () => setOpenList(openList === name ? undefined : name),
    disabled: !canWrite,
  });
  // Without a host the members aren't known, so the user is the only person to choose.
  const members = host?.members ?? [{ userId: meId, name: t('mob.space.task.toMe') }];
  // The null entry matches a draft without an assignee, so the label for nobody is found like any
  // other. An assignee who isn't in the list gets the general label for someone.
  const people = [
    { value: null, label: t('mob.space.task.nobody') },
    ...members.map(({ userId, name }) => {
      // An empty name falls back as well, so no option is left blank.
      const shown = name || t('mob.space.someone');
      return {
        value: userId,
        label: userId === meId ? `${isolate(shown)} (${t('mob.space.members.you')})` : shown,
      };
    }),
  ];
  // Typing in the sheet renders this again with the same state, so the notes are listed anew only
  // when the space changes.
  const notes = useMemo(
    () => listNotes(state).map((note) => ({ value: note.id, label: noteTitle(note) })),
    [state],
  );
  return (
    <>
      <PickRow
        {...list('assignee')}
        label={t('mob.space.task.assignee')}
        options={people}
        value={assignee}
        valueLabel={people.find(({ value }) => value === assignee)?.label ?? t('mob.space.someone')}
        onPick={(picked) => onChange({ assignee: picked })}
      />
      <PickRow
        {...list('note')}
        label={t('mob.space.task.note')}
        options={[{ value: null, label: t('mob.space.task.noNote') }, ...notes]}
        value={noteId}
        valueLabel={noteId ? noteTitle(state.notes.get(noteId)) : undefined}
        onPick={(picked) => onChange({ noteId: picked })}
      />
    </>
  );
}
