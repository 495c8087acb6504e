/**
 * The page behind a public link of the local server, for people without an account. It uses the
 * members' answer sheet, and nothing of the app's session or store.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import { Invalid } from '#/spaces/core/ops/fieldRules';
import { questions } from '#/spaces/core/ops/questionRules';
import type { Answers } from '#/spaces/core/types';
import { Fill } from '#/spaces/forms/answering/Fill';
import { FormBody } from '#/spaces/forms/FormBody';
import type { FormContent } from '#/spaces/forms/formContent';
import { ItemTitle } from '#/spaces/kit/ItemPage';
import { Muted } from '#/ui/controls/texts';
import { Loaded } from '#/ui/feedback/Loaded';
import { Notice } from '#/ui/feedback/Notice';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { useTheme } from '#/ui/theme/theme';

/**
 * 'open' shows the answer sheet. The three others are endings: they replace the sheet with a
 * notice, and nothing in Answering leads back from them.
 */
type Stage = 'open' | 'closed' | 'gone' | 'sent';

/**
 * Has a key for each stage but 'open', so a stage can index it only after 'open' is ruled out, as
 * Answering does.
 */
const ENDING_KEYS = {
  closed: 'mob.form.closedNote',
  gone: 'mob.form.page.gone',
  sent: 'mob.form.page.sent',
} as const;

/** Null when the link was taken back. */
async function readForm(address: string, signal: AbortSignal) {
  const response = await fetch(address, { signal });
  // A missing form is a result, not a failure: null makes the page show the 'gone' text, while a
  // thrown error ends up as a failed load.
  if (response.status === 404) return null;
  if (!response.ok) throw new Error(`the form was refused with ${response.status}`);
  const form: FormContent & { closed: boolean } = await response.json();
  // The response is only typed by assertion, so the questions are checked before Fill gets them. A
  // malformed set comes back as an Invalid value and is turned into a throw here.
  const fields = questions(form.fields);
  if (fields instanceof Invalid) throw new Error('the questions are malformed');
  document.title = form.title;
  return { ...form, fields };
}

/**
 * Turns the server's reply into the next stage. 404 and 409 are answers the visitor can be told
 * about, so they resolve; any other refusal throws and leaves the stage as it was.
 */
async function postAnswers(address: string, answers: Answers): Promise<Stage> {
  const { ok, status } = await fetch(`${address}/responses`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ answers }),
  });
  if (ok) return 'sent';
  if (status === 404) return 'gone';
  if (status === 409) return 'closed';
  throw new Error(`the answers were refused with ${status}`);
}

export function PublicFormPage({ token }: { token: string }) {
  const { c } = useTheme();
  // Encoding keeps the token within one path segment: "a/b" becomes "a%2Fb". postAnswers appends
  // "/responses" to this same address.
  const address = `/v1/public-forms/${encodeURIComponent(token)}`;
  const load = useLoad((signal) => readForm(address, signal), [address]);
  return (
    <View role="main" style={[styles.page, { backgroundColor: c.surface }]}>
      <FormBody>
        <Loaded load={load}>
          {(form) =>
            form ? (
              <Answering address={address} form={form} />
            ) : (
              <ItemTitle
                level={1}
                title={t('mob.space.new.type.form')}
                description={t(ENDING_KEYS.gone)}
              />
            )
          }
        </Loaded>
      </FormBody>
    </View>
  );
}

function Answering({
  address,
  form,
}: {
  address: string;
  form: FormContent & { closed: boolean };
}) {
  const t = useT();
  // form.closed only sets the first stage. After that the replies to postAnswers decide, so a form
  // closed while someone is filling it in changes to 'closed' on sending.
  const [stage, setStage] = useState<Stage>(form.closed ? 'closed' : 'open');
  const { run, busy, error } = useAction();
  // The stage that postAnswers resolves to goes straight to setStage. On a throw the stage stays
  // 'open', so Fill stays in place with the error text and the visitor can send again.
  const submit = (answers: Answers) =>
    run(() => postAnswers(address, answers), {
      onDone: setStage,
      errorText: () => t('mob.form.failed'),
    });
  return (
    <>
      <ItemTitle level={1} title={form.title} description={form.description} />
      {stage === 'open' ? (
        <Fill
          fields={form.fields}
          submitLabel={t('mob.form.submit')}
          busy={busy}
          error={error}
          onSubmit={submit}
        />
      ) : (
        <Notice
          role="alert"
          tone={stage === 'sent' ? 'success' : 'neutral'}
          icon={stage === 'sent' ? 'checkCircle' : 'lock'}
        >
          {t(ENDING_KEYS[stage])}
        </Notice>
      )}
      <Muted>{t('mob.form.page.note')}</Muted>
    </>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
});
