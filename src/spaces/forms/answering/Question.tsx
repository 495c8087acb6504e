/** One question on the answer sheet: its text, its hints, the input of its kind and its problem. */
import type { ComponentType } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { AnswerProblem } from '#/spaces/core/forms/answerProblem';
import type { FieldKind } from '#/spaces/core/values/kinds';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Muted } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { Row } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { DropdownInput, MultiInput, SingleInput } from './choiceInputs';
import { limitHints, problemText } from './questionTexts';
import { DateInput, TypedInput } from './typedInputs';
import type { InputProps } from './types';

/**
 * The type demands an input for every kind but `section`, so a new kind doesn't compile until it
 * is added here.
 */
const INPUTS: Record<Exclude<FieldKind, 'section'>, ComponentType<InputProps>> = {
  text: TypedInput,
  longtext: TypedInput,
  number: TypedInput,
  email: TypedInput,
  phone: TypedInput,
  url: TypedInput,
  time: TypedInput,
  date: DateInput,
  yesno: SingleInput,
  rating: SingleInput,
  choice: SingleInput,
  multi: MultiInput,
  dropdown: DropdownInput,
};

/**
 * `invalid` is left out because `Question` derives it from `problem`; the remaining props go to
 * the input untouched.
 */
export interface QuestionProps extends Omit<InputProps, 'invalid'> {
  problem?: AnswerProblem;
}

/**
 * Draws a section as a heading with its help, and any other kind as a label, help, limits, input
 * and problem, in that order. The problem also turns the label and the badge red, so the three
 * marks agree.
 */
export function Question({ problem, ...input }: QuestionProps) {
  const { kind, label, required } = input.field;
  const t = useT();
  const { c } = useTheme();
  const help = !!input.field.help && <Muted>{input.field.help}</Muted>;
  // Must come before the lookup in `INPUTS`: it narrows `kind` to those that have an input.
  if (kind === 'section') {
    return (
      <>
        <AppText heading={2} size="title" weight="700" tone="accent">
          {label}
        </AppText>
        {help}
      </>
    );
  }
  // The capital letter matters, because JSX takes a lowercase tag for a built-in element and not
  // for this variable.
  const Input = INPUTS[kind];
  // A whole number with a minimum has two hints, which become one line. Without hints the text is
  // empty and the line is left out.
  const hints = limitHints(input.field).join(' ');
  const requiredTag = t('mob.form.requiredTag');
  // For a required question the spoken label already contains the tag, so the badge is hidden from
  // screen readers and the tag isn't read twice.
  return (
    <>
      <Row wrap>
        <AppText
          aria-label={required ? `${label}, ${requiredTag}` : undefined}
          size="input"
          weight="600"
          tone={problem ? 'danger' : 'fg'}
          style={styles.text}
        >
          {label}
        </AppText>
        {required && (
          <View aria-hidden>
            <Badge label={requiredTag} tone={problem ? 'danger' : 'neutral'} />
          </View>
        )}
      </Row>
      {help}
      {!!hints && <Muted>{hints}</Muted>}
      <Input {...input} invalid={!!problem} />
      {problem && (
        <Row gap="xs">
          <Icon name="alertCircle" size={16} color={c.danger} />
          <Muted tone="danger" style={styles.problem}>
            {problemText(problem)}
          </Muted>
        </Row>
      )}
    </>
  );
}

/**
 * Long labels and messages shrink and wrap beside the badge or the icon instead of running out of
 * the row.
 */
const styles = StyleSheet.create({
  text: { flexShrink: 1 },
  problem: { flex: 1 },
});
