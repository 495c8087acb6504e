/** The form for a new entry. What is typed stays until the server has accepted it. */
import { useState } from 'react';
import { patch, useStorePart } from '#/base/store';
import { isolate } from '#/i18n/isolate';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { ModuleField } from '#/net/types';
import { DateField } from '#/spaces/kit/DateField';
import { NumberField } from '#/spaces/kit/NumberField';
import {
  getModuleAnswer,
  isModuleDate,
  maxModuleAnswerLength,
  normalizeModuleAnswers,
  withText,
} from '#/spaces/modules/fields/moduleAnswers';
import { fieldsOf } from '#/spaces/modules/moduleParts';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { Label, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Row, Stack } from '#/ui/layout/stacks';
import { type EntryDraft, type SectionProps, submitDraft } from './detailsState';

/**
 * Builds the form for a new entry: one input per module field, or a single text box when the
 * module has no fields. The draft lives in the shared details state, and each keystroke patches it
 * there. On every render the answers are normalized, which decides whether the send button is
 * enabled and what is sent. ModuleAnswer picks the input for a field's kind and reports plain text
 * back, whatever the kind. Sending runs submitDraft inside change(), which keeps or replaces the
 * draft depending on the outcome.
 */
const MAX_NUMBER_LENGTH = 32;

export function SubmitCard({ module, api, busy, change, state }: SectionProps) {
  const t = useT();
  const lang = useLocale();
  const draft = useStorePart(state, (now) => now.draft);
  // The draft is replaced as a whole, so the old one is spread first; without that, editing the
  // body would lose the id and the answers.
  const edit = (part: Partial<EntryDraft>) => patch(state, { draft: { ...draft, ...part } });
  const { body, answers } = draft;
  const fields = fieldsOf(module);
  const hasFields = fields.length > 0;

  // Without a normalized result, a module with fields cannot be sent.
  const stored = normalizeModuleAnswers(fields, answers, lang);
  // With fields, only the answers count. Without them, a body of nothing but spaces keeps the
  // button disabled.
  const isComplete = hasFields ? !!stored : body.trim() !== '';

  // The id and body come from the draft that submitDraft hands over, the answers from this render.
  // An attempt that got no answer keeps the draft's id, so a retry carries the same one.
  const submit = () =>
    submitDraft(state, ({ id, body }) =>
      api.submit(module.id, id, stored ? { answers: stored } : { body }),
    );

  return (
    <Card nested>
      {hasFields ? (
        <Muted>{t('shared.modules.answerLimit')}</Muted>
      ) : (
        <Field
          multiline
          label={t('shared.modules.entry')}
          value={body}
          maxLength={maxModuleAnswerLength}
          onChangeText={(body) => edit({ body })}
        />
      )}
      {fields.map((field) => (
        <ModuleAnswer
          key={field.id}
          field={field}
          value={getModuleAnswer(answers, field.id) ?? ''}
          onChange={(text) => edit({ answers: withText(answers, field.id, text) })}
        />
      ))}
      <Button
        label={t('shared.modules.send')}
        disabled={busy || !isComplete}
        onPress={() => void change(submit)}
      />
    </Card>
  );
}

interface ModuleAnswerProps {
  field: ModuleField;
  value: string;
  onChange(text: string): void;
}

function ModuleAnswer(props: ModuleAnswerProps) {
  const { field, value, onChange } = props;
  const t = useT();
  // Only the date input uses this, but the hook must stand before the switch so that it runs for
  // each kind of field.
  const [isPicking, setPicking] = useState(false);
  const label = field.required
    ? `${isolate(field.label)} · ${t('shared.modules.fieldRequired')}`
    : field.label;
  const input = { label, value, onChangeText: onChange };
  switch (field.kind) {
    case 'choice':
      return <ChoiceAnswer {...props} label={label} />;
    case 'date':
      // Text that is not a valid date is passed as undefined, so the picker shows no date although
      // the draft still holds the text. Only an optional field can be cleared.
      return (
        <DateField
          label={label}
          value={isModuleDate(value) ? value : undefined}
          onChange={onChange}
          open={isPicking}
          onToggle={() => setPicking(!isPicking)}
          onClear={field.required ? undefined : () => onChange('')}
        />
      );
    case 'number':
      return (
        <NumberField
          {...input}
          maxLength={MAX_NUMBER_LENGTH}
          hint={t('shared.modules.numberHint')}
        />
      );
    // A kind without a case of its own is answered as free text.
    default:
      return <Field {...input} multiline maxLength={maxModuleAnswerLength} />;
  }
}

function ChoiceAnswer({ field, label, value, onChange }: ModuleAnswerProps & { label: string }) {
  const t = useT();
  // An option's text is its key, its label and the stored value, so options must be distinct;
  // equal ones would light up together. A stored value that is no longer offered selects no chip,
  // but an optional field still shows the button to clear it.
  return (
    <Stack gap="xxs">
      <Label>{label}</Label>
      <ChipRow role="radiogroup" label={label}>
        {field.options?.map((option) => (
          <Chip
            key={option}
            role="radio"
            label={option}
            numberOfLines={2}
            on={option === value}
            onPress={() => onChange(option)}
          />
        ))}
      </ChipRow>
      {!field.required && !!value && (
        <Row>
          <TextButton label={t('shared.modules.field.clear')} onPress={() => onChange('')} />
        </Row>
      )}
    </Stack>
  );
}
