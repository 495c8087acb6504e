/** Shows given answers: one card for each response, and long lists a page at a time. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { answerOf } from '#/spaces/core/forms/answers';
import type { FormField } from '#/spaces/core/types';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Detail } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { answerDisplayText } from './answerDisplayText';

/**
 * Both the number of cards at the start and the number that each press adds.
 */
const ANSWER_PAGE = 20;

export interface AnswerCardProps {
  fields: readonly FormField[];
  answers: Record<string, unknown>;
  /** Who answered. */
  name?: string;
  nested?: boolean;
}

/**
 * Goes through the questions in form order, so an answer whose question is no longer among the
 * fields isn't shown. With nothing answered, the card holds the blank text once instead of an
 * empty list.
 */
export function AnswerCard({ fields, answers, name, nested }: AnswerCardProps) {
  const blank = useT()('mob.form.blank');
  // Compares with undefined and not by truthiness, so an answer of 0 keeps its row. An answer
  // whose text comes out empty also keeps its row, with the blank text as its value.
  const answered = fields.filter(
    ({ id, kind }) => kind !== 'section' && answerOf(answers, id) !== undefined,
  );
  return (
    <Card nested={nested}>
      {!!name && (
        <AppText size="input" weight="600">
          {name}
        </AppText>
      )}
      {answered.map((field) => (
        <Detail
          key={field.id}
          selectable
          label={field.label}
          value={answerDisplayText(field, answerOf(answers, field.id)) || blank}
        />
      ))}
      {answered.length === 0 && <AppText tone="fg-3">{blank}</AppText>}
    </Card>
  );
}

export interface AnswerCardsProps extends Pick<AnswerCardProps, 'fields' | 'nested'> {
  /**
   * The id serves as the React key, so it must be unique within the list.
   */
  responses: readonly ({ id: string } & Pick<AnswerCardProps, 'answers' | 'name'>)[];
}

/**
 * The fields and the nesting are the same for the whole list and are passed on to every card; the
 * answers and the name come from the response.
 */
export function AnswerCards({ responses, ...card }: AnswerCardsProps) {
  const t = useT();
  // With 45 responses the list shows 20, then 40, and after the second press the count is 60, so
  // the rest appear and the button goes. Responses that arrive later don't reset the count.
  const [shown, setShown] = useState(ANSWER_PAGE);
  return (
    <>
      {responses.slice(0, shown).map(({ id, answers, name }) => (
        <AnswerCard key={id} {...card} answers={answers} name={name} />
      ))}
      {responses.length > shown && (
        <Button
          variant="secondary"
          label={t('mob.form.showMore')}
          onPress={() => setShown(shown + ANSWER_PAGE)}
        />
      )}
    </>
  );
}
