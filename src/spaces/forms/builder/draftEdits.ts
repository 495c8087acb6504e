/** The changes that the builder makes to its list of questions. Each gives a new list. */
import { blankDraft, type FieldDraft, nextFieldId } from '#/spaces/core/forms/fieldDrafts';

export type Drafts = readonly FieldDraft[];
export type DraftEdit = (drafts: Drafts) => Drafts;

export const addQuestion: DraftEdit = (drafts) => [...drafts, blankDraft(nextFieldId(drafts))];

export const changeQuestion =
  (id: string, change: Partial<FieldDraft>): DraftEdit =>
  (drafts) =>
    drafts.map((draft) => (draft.id === id ? { ...draft, ...change } : draft));

export const duplicateQuestion =
  (id: string): DraftEdit =>
  (drafts) =>
    drafts.flatMap((draft) =>
      draft.id === id ? [draft, { ...draft, id: nextFieldId(drafts) }] : draft,
    );

export const moveQuestion =
  (id: string, step: 1 | -1): DraftEdit =>
  (drafts) => {
    const from = drafts.findIndex((draft) => draft.id === id);
    const [moved, neighbour] = [drafts[from], drafts[from + step]];
    return moved && neighbour ? drafts.with(from, neighbour).with(from + step, moved) : drafts;
  };

/** Conditions that depend on the question go with it. */
export const removeQuestion =
  (id: string): DraftEdit =>
  (drafts) =>
    drafts
      .filter((draft) => draft.id !== id)
      .map((draft) => (draft.cond?.field === id ? { ...draft, cond: null } : draft));
