/** Lists, previews and comparisons of the notes in a notes space. */
import type { UserId } from '#/base/ids';
import type { ChecklistItem, Note, NotesState } from '#/spaces/core/types';
import { NOTE_FIELDS, type NoteField } from '#/spaces/core/values/kinds';
import { byId, recordsWhere } from '#/spaces/core/values/order';
import { searchFor } from '#/spaces/core/values/texts';

export interface NoteFilter {
  q?: string;
  label?: string;
  /** True lists only archived notes; otherwise they are left out. */
  archived?: boolean;
}

/** Every row of a note list asks for its items, so they are grouped once for each state. */
const itemIndexes = new WeakMap<NotesState['items'], Map<string, ChecklistItem[]>>();

function indexItems(items: NotesState['items']) {
  const byNote = new Map<string, ChecklistItem[]>();
  for (const item of [...items.values()].sort((a, b) => a.pos - b.pos || byId(a, b))) {
    const siblings = byNote.get(item.noteId);
    if (siblings) siblings.push(item);
    else byNote.set(item.noteId, [item]);
  }
  itemIndexes.set(items, byNote);
  return byNote;
}

export function itemsOf({ items }: NotesState, noteId: string): readonly ChecklistItem[] {
  return (itemIndexes.get(items) ?? indexItems(items)).get(noteId) ?? [];
}

/** Pinned notes first, then the most recently changed. */
export function listNotes(
  state: NotesState,
  { q, label, archived = false }: NoteFilter = {},
): Note[] {
  const search = searchFor(q);
  const isFound = (note: Note) =>
    !search ||
    search([note.title, note.body, ...note.labels]) ||
    itemsOf(state, note.id).some((item) => search([item.text, ...(item.labels ?? [])]));
  return recordsWhere(
    state.notes,
    (note) =>
      note.archived === archived && (!label || note.labels.includes(label)) && isFound(note),
  ).sort((a, b) => Number(b.pinned) - Number(a.pinned) || b.updatedAt - a.updatedAt || byId(a, b));
}

export function checklistProgress(state: NotesState, noteId: string) {
  const items = itemsOf(state, noteId);
  return { done: items.filter(({ done }) => done).length, total: items.length };
}

let collator: Intl.Collator | undefined;

/** The labels of the unarchived notes, most used first. */
export function labelCounts(state: NotesState): { label: string; count: number }[] {
  const counts = new Map<string, number>();
  for (const { labels } of recordsWhere(state.notes, (note) => !note.archived)) {
    for (const label of labels) counts.set(label, (counts.get(label) ?? 0) + 1);
  }
  collator ??= new Intl.Collator();
  const { compare } = collator;
  return Array.from(counts, ([label, count]) => ({ label, count })).sort(
    (a, b) => b.count - a.count || compare(a.label, b.label),
  );
}

/** The preview line and the checklist's progress ("2/5") of a note's row. */
export function noteRowInfo(state: NotesState, note: Note) {
  const { done, total } = checklistProgress(state, note.id);
  const bodyLine = note.body.trimStart().split('\n', 1)[0]!.trimEnd();
  const line = bodyLine || (itemsOf(state, note.id).find((item) => !item.done)?.text ?? '');
  return { line, progress: total > 0 ? `${done}/${total}` : undefined, done, total };
}

/** The fields that somebody else changed between two confirmed versions of a note. */
export function foreignEdits(
  before: Note | undefined,
  after: Note | undefined,
  meId: UserId,
): NoteField[] {
  if (!before || !after) return [];
  return NOTE_FIELDS.filter((name) => {
    const editor = after.editedBy?.[name];
    return (
      editor && editor !== meId && JSON.stringify(before[name]) !== JSON.stringify(after[name])
    );
  });
}
