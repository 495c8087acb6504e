/** Which questions of a form show and which answers they accept, for the screen and the replay. */
import type { Answer, Answers, FieldCondition, Form, FormField } from '#/spaces/core/types';
import { type AnswerProblem, answerProblem, isBlank } from './answerProblem';

type Questions = Pick<Form, 'fields'>;
type Given = Readonly<Record<string, unknown>>;

/** Ignores inherited members, because a question may be named `constructor`. */
export const answerOf = <V>(
  answers: Readonly<Record<string, V>>,
  fieldId: string,
): V | undefined => (Object.hasOwn(answers, fieldId) ? answers[fieldId] : undefined);

/** An answer from a public link can be any JSON, and `String` throws on `{"toString": 0}`. */
const valueText = (value: unknown) =>
  value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? '');

export const answerText = (value: unknown): string =>
  Array.isArray(value) ? value.map(valueText).join('; ') : valueText(value);

function holds({ op, value }: FieldCondition, answer: Answer | undefined): boolean {
  const matches = Array.isArray(answer)
    ? answer.includes(value)
    : answer !== undefined && String(answer) === value;
  return matches === (op === 'eq');
}

/**
 * Goes through the questions in order. A condition sees only earlier answers that are valid, and a
 * hidden question's answer is neither checked nor kept.
 */
export function checkAnswers({ fields }: Questions, answers: Given) {
  const visible: FormField[] = [];
  const problems = new Map<string, AnswerProblem>();
  const kept: Answers = Object.create(null);
  const isMet = (condition: FieldCondition) =>
    visible.some(({ id }) => id === condition.field) && holds(condition, kept[condition.field]);
  for (const field of fields) {
    if (field.showIf && !isMet(field.showIf)) continue;
    visible.push(field);
    const value = answerOf(answers, field.id);
    const problem = answerProblem(field, value);
    if (problem) problems.set(field.id, problem);
    else if (!isBlank(value)) kept[field.id] = value as Answer;
  }
  return {
    visible,
    /** By question id, in the form's order. */
    problems,
    /** The answers to store, without blank and hidden ones; null while there is a problem. */
    answers: problems.size === 0 ? kept : null,
  };
}

export const validateAnswers = (form: Questions, answers: Given): Answers | null =>
  checkAnswers(form, answers).answers;
