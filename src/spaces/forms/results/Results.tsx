/** What the maker sees of a form: its questions with their counts, the responses, and its controls. */
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { responsesOf } from '#/spaces/core/forms/formQueries';
import { updateForm } from '#/spaces/core/ops/builders';
import { AnswerCards } from '#/spaces/forms/AnswerCards';
import { PublicBox } from '#/spaces/forms/publicLink/PublicBox';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { useAction } from '#/ui/state/useAction';
import { copyForm, deleteForm, exportCsv, type MakerProps } from './formActions';
import { QuestionSummary } from './QuestionSummary';

/**
 * Counts and cards come from the members' responses in `state`; those sent through the public link
 * come separately in `pub`. So with no member responses and 2 from the link, the heading says 0
 * but the export button is there, because exportCsv writes both.
 */
export function Results(props: MakerProps) {
  const { form, state, nameOf, pub } = props;
  const t = useT();
  // Separate from `pub.busy`, so an export marks only its own button as busy. The signal that
  // `run` hands over goes on to exportCsv, which stops before sharing once it is aborted.
  const exporting = useAction();
  // Cards show a name rather than a user id, so createdBy is resolved here, on each render.
  const responses = responsesOf(state, form.id).map(({ id, answers, createdBy }) => ({
    id,
    answers,
    name: nameOf(createdBy),
  }));
  // One count serves the heading, the notes and each question's bars, so the shares and the
  // heading can't disagree.
  const count = responses.length;
  return (
    <>
      <Stack gap="sm">
        <Heading>{t('mob.form.questions')}</Heading>
        {form.fields.map((field, index) => (
          <QuestionSummary
            key={field.id}
            {...{ state, form, field }}
            position={index + 1}
            responseCount={count}
          />
        ))}
        {count > 0 && <Muted>{t('mob.form.fixed')}</Muted>}
      </Stack>
      <Stack gap="sm">
        <Heading>{`${t('mob.form.responses')} (${formatNumber(count)})`}</Heading>
        {count === 0 && <Muted>{t('mob.form.noResponses')}</Muted>}
        <AnswerCards fields={form.fields} responses={responses} />
        {(count > 0 || !!pub.loaded?.responses.length) && (
          <Button
            variant="secondary"
            icon="download"
            label={t('mob.form.exportCsv')}
            busy={exporting.busy}
            onPress={() => exporting.run((signal) => exportCsv(props, signal))}
          />
        )}
      </Stack>
      <PublicBox {...props} />
      <FormControls {...props} />
    </>
  );
}

/**
 * Copying and closing go through `send` alone. Deleting also has to revoke the public link, so its
 * button is disabled while another change to the link is running. The second button names the
 * opposite of the present state and sends just that: a closed form offers to reopen and sends
 * `closed: false`.
 */
function FormControls(props: MakerProps) {
  const { form, pub, send, error } = props;
  const t = useT();
  return (
    <Stack gap="sm">
      <ErrorText>{error}</ErrorText>
      <Button
        variant="secondary"
        icon="copy"
        label={t('mob.form.duplicateForm')}
        onPress={() => copyForm(props)}
      />
      <Button
        variant="secondary"
        icon={form.closed ? 'unlock' : 'lock'}
        label={t(form.closed ? 'mob.form.reopen' : 'mob.form.close')}
        onPress={() => send(() => updateForm(form.id, { closed: !form.closed }))}
      />
      <Button
        variant="danger-ghost"
        icon="trash"
        label={t('mob.form.delete')}
        disabled={pub.busy}
        onPress={() => deleteForm(props)}
      />
    </Stack>
  );
}
