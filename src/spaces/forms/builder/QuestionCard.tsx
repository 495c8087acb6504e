/** The editor of one question. Changing its kind keeps the values that the new kind doesn't use. */
import { memo } from 'react';
import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import type { DraftProblem, FieldDraft } from '#/spaces/core/forms/fieldDrafts';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { FormField } from '#/spaces/core/types';
import { FIELD_KINDS, hasOptions } from '#/spaces/core/values/kinds';
import { Checkbox } from '#/ui/choices/Checkbox';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';
import { Condition } from './Condition';
import {
  changeQuestion,
  type DraftEdit,
  duplicateQuestion,
  moveQuestion,
  removeQuestion,
} from './draftEdits';
import { Limits } from './Limits';

export interface QuestionCardProps {
  /**
   * Edits of other questions must leave this object as it is, or the memoised inputs would render
   * again. `changeQuestion` does so by copying only the draft with the matching id.
   */
  draft: FieldDraft;
  /** How many questions the form has. */
  count: number;
  /** The questions above this one. */
  earlier: readonly FormField[];
  /**
   * Undefined when the question can be built as it stands.
   */
  problem?: DraftProblem;
  /** Must keep its identity. */
  onEdit(edit: DraftEdit): void;
}

/**
 * The card renders again on every edit, since `earlier` is a new array each time. The costly
 * inputs are kept apart in QuestionFields, while the condition, the error and the buttons follow
 * along.
 */
export function QuestionCard(props: QuestionCardProps) {
  const { draft, earlier, problem, onEdit } = props;
  const t = useT();
  const { c } = useTheme();
  // A question without a text only keeps "Create" disabled; every new card starts that way.
  const problemText = problem && problem !== 'label' ? t(`mob.form.problem.${problem}`) : undefined;
  // A new function on each render, so it goes only to the condition. Handing it to QuestionFields
  // would undo the memo.
  const onChange = (change: Partial<FieldDraft>) => onEdit(changeQuestion(draft.id, change));
  // The number counts from 1: with two questions above, this one is 3.
  return (
    <Card style={!!problemText && { borderColor: c.danger }}>
      <QuestionFields draft={draft} n={earlier.length + 1} onEdit={onEdit} />
      <Condition value={draft.cond} earlier={earlier} onChange={(cond) => onChange({ cond })} />
      <ErrorText>{problemText}</ErrorText>
      <QuestionButtons {...props} />
    </Card>
  );
}

/**
 * Holds only what stays equal while another question is edited. Adding `earlier` here would make
 * every card's inputs render on each keystroke. `n` changes only when questions are added, removed
 * or moved above this one.
 */
type QuestionFieldsProps = Pick<QuestionCardProps, 'draft' | 'onEdit'> & { n: number };

/** Memoised, so that a keystroke renders the inputs of one question instead of thirty. */
const QuestionFields = memo(({ draft, n, onEdit }: QuestionFieldsProps) => {
  const t = useT();
  // A section is a heading between questions, so it has no "required" box and gets a help text of
  // several lines.
  const isHeading = draft.kind === 'section';
  // Made here from the id and the stable `onEdit`, instead of being received as a prop.
  const onChange = (change: Partial<FieldDraft>) => onEdit(changeQuestion(draft.id, change));
  // Which inputs appear depends on the kind alone. Hidden ones unmount, but their values stay in
  // the draft, so options typed for one kind are back when a kind with options is chosen again.
  return (
    <>
      <Field
        label={t(isHeading ? 'mob.form.kind.section' : 'mob.form.questionN', { n })}
        placeholder={t(isHeading ? 'mob.form.kind.section' : 'mob.form.questionPlaceholder')}
        value={draft.label}
        onChangeText={(label) => onChange({ label })}
        maxLength={LIMITS.fieldLabel}
      />
      <ChipChoice
        scroll
        label={t('mob.form.kindLabel')}
        options={FIELD_KINDS.map((value) => ({ value, label: t(`mob.form.kind.${value}`) }))}
        value={draft.kind}
        onChange={(kind) => onChange({ kind })}
      />
      <Field
        label={t(isHeading ? 'mob.form.sectionHelp' : 'mob.form.help')}
        multiline={isHeading}
        value={draft.help}
        onChangeText={(help) => onChange({ help })}
        maxLength={LIMITS.fieldHelp}
      />
      {hasOptions(draft.kind) && (
        <>
          <Field
            multiline
            tall
            label={t('mob.form.optionsPlaceholder')}
            value={draft.options}
            onChangeText={(options) => onChange({ options })}
          />
          <Checkbox
            label={t('mob.form.allowOther')}
            checked={draft.other}
            onChange={(other) => onChange({ other })}
          />
        </>
      )}
      <Limits draft={draft} onChange={onChange} />
      {!isHeading && (
        <Checkbox
          label={t('mob.form.required')}
          checked={draft.required}
          onChange={(required) => onChange({ required })}
        />
      )}
    </>
  );
});

/**
 * Each button sends an edit that finds its question by id, not by position, so it still hits the
 * right one if the list has changed since this render.
 */
function QuestionButtons({ draft, count, earlier, onEdit }: QuestionCardProps) {
  const t = useT();
  const { id } = draft;
  const n = earlier.length + 1;
  // Both the label of the button and the title of the dialog.
  const removeLabel = t('mob.form.removeQuestion', { n });
  async function remove() {
    // Only the three texts count. A question with just a changed kind or limit is still blank and
    // goes without asking.
    const isBlank = (draft.label + draft.help + draft.options).trim() === '';
    const [body, confirm] = [t('mob.form.removeQuestionBody'), t('shared.delete.confirm')];
    // The `||` keeps the dialog from opening for a blank question. The edit is applied to the list
    // as it is after the answer, not as it was when the dialog opened.
    if (isBlank || (await confirmAsk(removeLabel, body, confirm, { destructive: true })))
      onEdit(removeQuestion(id));
  }
  // The buttons keep the form between one question and the limit, and stop a move beyond either
  // end. With three questions, the third has n = 3 = count and can't go down.
  return (
    <Row gap="xs" style={styles.buttons}>
      <IconButton
        icon="copy"
        label={t('mob.form.duplicate', { n })}
        disabled={count >= LIMITS.formFields}
        onPress={() => onEdit(duplicateQuestion(id))}
      />
      <IconButton
        icon="arrowUp"
        label={t('mob.form.moveUp', { n })}
        disabled={n === 1}
        onPress={() => onEdit(moveQuestion(id, -1))}
      />
      <IconButton
        icon="arrowDown"
        label={t('mob.form.moveDown', { n })}
        disabled={n === count}
        onPress={() => onEdit(moveQuestion(id, 1))}
      />
      <IconButton danger icon="trash" label={removeLabel} disabled={count === 1} onPress={remove} />
    </Row>
  );
}

const styles = StyleSheet.create({
  buttons: { justifyContent: 'flex-end' },
});
