/** Turns the text of a chat message into a task of a notes space. Mount it only while it is open. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { taskSpaces, taskTitleFrom } from '#/spaces/core/notes/taskQueries';
import { LIMITS } from '#/spaces/core/ops/limits';
import { failureText } from '#/spaces/kit/failureText';
import { taskReminders } from '#/spaces/notes/reminders/taskReminders';
import { OptionList } from '#/ui/choices/OptionList';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Label } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { DueFields } from './DueFields';
import { type DueValue, dueValueOf, type MakeTask, NEW_SPACE, readBasics } from './taskDraft';

export interface MakeTaskSheetProps {
  /**
   * Read for the first title and for telling whether the user has changed it.
   */
  text: string;
  /**
   * Shows a warning that the text leaves an encrypted chat; it doesn't stop the task from being
   * created.
   */
  fromEncrypted: boolean;
  chats: readonly ChatRow[];
  /** Goes on when the sheet is closed meanwhile. */
  onCreate: MakeTask;
  onClose(): void;
}

export function MakeTaskSheet({
  text,
  fromEncrypted,
  chats,
  onCreate,
  onClose,
}: MakeTaskSheetProps) {
  const t = useT();
  // The initializer runs once, on mount. A later change of text therefore doesn't overwrite what
  // the user has typed.
  const [title, setTitle] = useState(() => taskTitleFrom(text));
  // React calls dueValueOf without a task here, which gives no date and an empty time.
  const [due, setDue] = useState<DueValue>(dueValueOf);
  const { options, target, setPicked } = useTargets(chats);
  const { run, busy, error, setError } = useAction();

  function create() {
    const basics = readBasics(title, due);
    // A string is the message of a failed check and an object is the checked fields. Nothing has
    // been sent or asked yet at this point.
    if (typeof basics === 'string') return setError(basics);
    // Without a date there is nothing to remind of, so the question is left out. Its outcome isn't
    // used: the task is created either way.
    if (basics.due) taskReminders.askForPermission();
    void run(() => onCreate(target, basics), { onDone: onClose, errorText: failureText });
  }

  const titleLabel = t('mob.space.task.titlePlaceholder');
  const where = t('mob.space.makeTask.where');
  return (
    <Sheet
      title={t('mob.space.makeTask.title')}
      closeLabel={t('mob.space.close')}
      dirty={!busy && (title !== taskTitleFrom(text) || !!due.date)}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button label={t('mob.space.makeTask.do')} busy={busy} onPress={create} />
        </>
      }
    >
      <Field
        multiline
        hideLabel
        label={titleLabel}
        placeholder={titleLabel}
        maxLength={LIMITS.title}
        value={title}
        onChangeText={(typed) => {
          setTitle(typed);
          // The message may be about the title that was just replaced, so it goes with the first
          // new keystroke.
          setError();
        }}
      />
      {fromEncrypted && (
        <Notice tone="warn" icon="unlock">
          {t('mob.space.makeTask.e2eeWarn')}
        </Notice>
      )}
      <DueFields
        value={due}
        onChange={(next) => {
          setDue(next);
          setError();
        }}
      />
      <Stack gap="xs">
        <Label>{where}</Label>
        <OptionList label={where} options={options} value={target} onChange={setPicked} />
      </Stack>
    </Sheet>
  );
}

/** The spaces to choose from. Without any, the only choice is to create one. */
function useTargets(chats: readonly ChatRow[]) {
  const t = useT();
  const spaces = taskSpaces(chats).map(({ id, name }) => ({ value: id, label: name }));
  // Holds the first space on mount, or undefined if there is none. It is only a wish: the target
  // below is checked against the options of the current render.
  const [picked, setPicked] = useState(spaces[0]?.value);
  const newSpace = {
    value: NEW_SPACE,
    label: t('mob.space.makeTask.create', { name: t('mob.space.myTasks') }),
    sub: t('mob.space.makeTask.createHint'),
  };
  // Creating a space is offered only when no space exists, so the list has at least one entry.
  const options = spaces.length > 0 ? spaces : [newSpace];
  // Falls back to the first option when the picked one is missing. With no spaces, picked is
  // undefined and the target is NEW_SPACE; if a space then appears in chats, the target becomes
  // that space without a press. The assertion holds because options is not empty.
  const target = (options.find(({ value }) => value === picked) ?? options[0]!).value;
  return { options, target, setPicked };
}
