/** One form. Its maker sees the results; every other member answers it. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { formStatus } from '#/spaces/core/forms/formQueries';
import { ItemPage, ItemTitle } from '#/spaces/kit/ItemPage';
import { Muted } from '#/ui/controls/texts';
import { AnswerSection } from './answering/AnswerSection';
import { FormBody } from './FormBody';
import { PublicBox } from './publicLink/PublicBox';
import { usePublicForm } from './publicLink/usePublicForm';
import { Results } from './results/Results';
import type { FormDetailProps } from './types';

/**
 * Holds the editing and dirty flags for the answer sheet below, because the page around it needs
 * both: one for its back action, the other for its `dirty` prop.
 */
export function FormDetail(props: FormDetailProps) {
  const { chatId, form, meId, canWrite, isOwner, nameOf, onBack } = props;
  const t = useT();
  // A maker who can't write is treated like any other member here and gets the answer section
  // instead of the results.
  const isMaker = form.createdBy === meId && canWrite;
  // Called on every render, as a hook must be. The last argument is also true for an owner who
  // didn't make the form; outside the maker's view, the public box appears once a link has loaded.
  const pub = usePublicForm(chatId, form, isMaker || isOwner);
  // While this is set, going back ends the edit and returns to the given answers. The next step
  // back leaves the form.
  const [isEditing, setEditing] = useState(false);
  // Set from the sheet through `onDirty`. The sheet reports false when it unmounts, so the flag
  // doesn't outlive it.
  const [isDirty, setDirty] = useState(false);
  const facts = [
    t(`mob.form.status.${formStatus(form)}`),
    t('mob.form.by', {
      name: form.createdBy === meId ? t('shared.who.youObject') : nameOf(form.createdBy),
    }),
  ];
  return (
    <ItemPage
      title={t('mob.space.new.type.form')}
      backLabel={t('mob.form.back')}
      dirty={isDirty}
      onBack={isEditing ? () => setEditing(false) : onBack}
    >
      <FormBody>
        <ItemTitle title={form.title} facts={facts} description={form.description} />
        {isMaker ? (
          <Results {...props} pub={pub} />
        ) : (
          <AnswerSection
            {...props}
            isEditing={isEditing}
            onEditing={setEditing}
            onDirty={setDirty}
          />
        )}
        {!isMaker && pub.loaded?.link && <PublicBox {...props} pub={pub} />}
        <Muted>{t('mob.form.honest')}</Muted>
      </FormBody>
    </ItemPage>
  );
}
