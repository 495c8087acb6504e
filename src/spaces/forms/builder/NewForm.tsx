/** The form builder: a title, a description and the questions. Nothing is stored until "Create". */
import { useMemo, useState } from 'react';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { blankDraft, buildFields } from '#/spaces/core/forms/fieldDrafts';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { FormContent } from '#/spaces/forms/formContent';
import { ItemPage } from '#/spaces/kit/ItemPage';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Heading } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Body } from '#/ui/frame/Body';
import { addQuestion, type Drafts } from './draftEdits';
import { QuestionCard } from './QuestionCard';

/**
 * Serves both as the first state and as the measure of whether anything was changed, so it must
 * never be altered in place.
 */
const FIRST_DRAFTS: Drafts = [blankDraft('q1')];

export interface NewFormProps {
  error?: string;
  onCancel(): void;
  onCreate(content: FormContent): void;
}

/**
 * Owns the drafts; the cards only send edits. A DraftEdit takes the old list and returns the new
 * one, which is just what a state setter accepts, so `setDrafts` is passed down as it is. It also
 * keeps its identity between renders, as the cards require.
 */
export function NewForm({ error, onCancel, onCreate }: NewFormProps) {
  const t = useT();
  const lang = useLocale();
  const [title, setTitle] = useState('');
  const [description, setDescription] = useState('');
  const [drafts, setDrafts] = useState(FIRST_DRAFTS);
  // Typing a title or a description doesn't build the questions again. `problems` is keyed by
  // draft id, and a single entry is enough to block "Create".
  const { fields, problems } = useMemo(() => buildFields(drafts, lang), [drafts, lang]);
  // Trimmed before it is tested, so a title of blanks counts as missing and doesn't make the page
  // dirty.
  const content = { title: title.trim(), description: description.trim(), fields };
  // Compared by content, because every edit makes new objects. Typing a letter and deleting it
  // again gives a new list that still equals the first one, and leaving then loses nothing.
  const hasQuestions = JSON.stringify(drafts) !== JSON.stringify(FIRST_DRAFTS);
  // Each card gets the built fields above its own position, so `fields` must line up with `drafts`
  // one to one. For the third card, index 2, these are the first two. Their number also gives the
  // card its own.
  return (
    <ItemPage
      title={t('mob.form.new')}
      cancel={t('mob.common.cancel')}
      dirty={!!content.title || !!content.description || hasQuestions}
      onBack={onCancel}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button
            label={t('mob.form.create')}
            disabled={!content.title || problems.size > 0}
            onPress={() => onCreate(content)}
          />
        </>
      }
    >
      <Body gap="md">
        <Field
          autoFocus
          label={t('mob.form.titlePlaceholder')}
          value={title}
          onChangeText={setTitle}
          maxLength={LIMITS.title}
        />
        <Field
          multiline
          label={t('mob.form.descPlaceholder')}
          value={description}
          onChangeText={setDescription}
          maxLength={LIMITS.formDescription}
        />
        <Heading>{t('mob.form.questions')}</Heading>
        {drafts.map((draft, index) => (
          <QuestionCard
            key={draft.id}
            draft={draft}
            count={drafts.length}
            earlier={fields.slice(0, index)}
            problem={problems.get(draft.id)}
            onEdit={setDrafts}
          />
        ))}
        {drafts.length < LIMITS.formFields && (
          <Button
            variant="secondary"
            icon="plus"
            label={t('mob.form.addQuestion')}
            onPress={() => setDrafts(addQuestion)}
          />
        )}
      </Body>
    </ItemPage>
  );
}
