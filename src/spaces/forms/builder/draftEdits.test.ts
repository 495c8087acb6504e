/*
 * Runs the edits on three sample questions, the second of which depends on the first, and lets
 * `buildFields` judge whether the conditions still hold.
 */
import { expect, test } from 'vitest';
import { blankDraft, buildFields } from '#/spaces/core/forms/fieldDrafts';
import { type Drafts, duplicateQuestion, moveQuestion, removeQuestion } from './draftEdits';

const drafts: Drafts = [
  { ...blankDraft('q1', 'yesno'), label: 'Coming?' },
  { ...blankDraft('q2'), label: 'With whom?', cond: { field: 'q1', op: 'eq', value: 'yes' } },
  { ...blankDraft('q3'), label: 'Remarks' },
];
const problems = (edited: Drafts) => [...buildFields(edited, 'en').problems];

test('a copy follows its original under a new id', () => {
  // Index 2 is right behind q2, and q4 is the next free id.
  expect(duplicateQuestion('q2')(drafts)).toEqual(
    drafts.toSpliced(2, 0, { ...drafts[1]!, id: 'q4' }),
  );
});

test('a condition breaks when its question moves below it, and goes when it is removed', () => {
  const moved = moveQuestion('q2', -1)(drafts);
  expect(problems(moved)).toEqual([['q2', 'condition']]);
  // At the top there is no neighbour to swap with, so the very same list comes back.
  expect(moveQuestion('q2', -1)(moved)).toBe(moved);
  expect(moveQuestion('q2', 1)(moved)).toEqual(drafts);
  expect(problems(removeQuestion('q1')(drafts))).toEqual([]);
});
