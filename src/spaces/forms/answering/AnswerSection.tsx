/** What a member sees of a form: the answer sheet, or the answers that they have given. */
import { useT } from '#/i18n/t';
import { myResponse } from '#/spaces/core/forms/formQueries';
import { deleteEntity, submitResponse, updateResponse } from '#/spaces/core/ops/builders';
import type { Answers, FormResponse } from '#/spaces/core/types';
import { AnswerCard } from '#/spaces/forms/AnswerCards';
import type { FormDetailProps } from '#/spaces/forms/types';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { Fill } from './Fill';

export interface AnswerSectionProps extends FormDetailProps {
  /** The member is changing their earlier answers. */
  isEditing: boolean;
  /**
   * The flag lives in the parent; this asks for it to change.
   */
  onEditing(isEditing: boolean): void;
  onDirty(isDirty: boolean): void;
}

/**
 * Shows the sheet when the form is open and the member either has no response yet or is changing
 * it. In the other cases it shows the closed notice, the given answers or both.
 */
export function AnswerSection(props: AnswerSectionProps) {
  const { form, state, meId, send, error, isEditing, onEditing, onDirty } = props;
  const t = useT();
  const own = myResponse(state, form.id, meId);
  // If the form closes during an edit, the sheet gives way to the notice alone, and the given
  // answers return once editing ends.
  if (form.closed || (own && !isEditing)) {
    return (
      <Stack>
        {form.closed && (
          <Notice tone="neutral" icon="lock">
            {t('mob.form.closedNote')}
          </Notice>
        )}
        {own && !isEditing && <OwnAnswers {...props} own={own} />}
      </Stack>
    );
  }
  // Changes the member's existing response by its id, or adds a first one. Editing ends when
  // `send` reports success with a truthy result; otherwise the sheet stays mounted with what was
  // typed, and `error` can be shown under it.
  function submit(answers: Answers) {
    const build = () => (own ? updateResponse(own.id, answers) : submitResponse(form.id, answers));
    if (send(build)) onEditing(false);
  }
  // Since `Fill` reads `initial` just once, a new key is what makes it start over from changed
  // answers.
  return (
    <Fill
      // By content, not by time: the server's confirmation changes the time and would lose an edit.
      key={JSON.stringify(own?.answers)}
      fields={form.fields}
      initial={own?.answers}
      submitLabel={t(own ? 'mob.form.update' : 'mob.form.submit')}
      error={error}
      onSubmit={submit}
      onDirty={onDirty}
    />
  );
}

/**
 * The read view of the member's response. Changing and withdrawing are offered while the form is
 * open. The error is shown here too, because a withdrawal is sent from this view and not from the
 * sheet.
 */
function OwnAnswers(props: AnswerSectionProps & { own: FormResponse }) {
  const { form, own, send, error, onEditing } = props;
  const t = useT();
  const withdrawLabel = t('mob.form.withdraw');
  // Nothing is sent unless the member confirms. Once the response is gone from the state,
  // `AnswerSection` finds no own response and shows a blank sheet again.
  async function withdraw() {
    const body = t('shared.delete.formResponse');
    if (await confirmAsk(withdrawLabel, body, withdrawLabel, { destructive: true }))
      send(() => deleteEntity('response', own.id));
  }
  return (
    <>
      <Notice tone="success" icon="checkCircle">
        {t('mob.form.answered')}
      </Notice>
      <AnswerCard fields={form.fields} answers={own.answers} />
      <ErrorText>{error}</ErrorText>
      {!form.closed && (
        <>
          <Button
            variant="secondary"
            icon="edit"
            label={t('mob.form.update')}
            onPress={() => onEditing(true)}
          />
          <Button variant="danger-ghost" label={withdrawLabel} onPress={withdraw} />
        </>
      )}
    </>
  );
}
