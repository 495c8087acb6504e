/** How notes, checklist items and tasks change. Every writer may change every one of them. */
import { hasRequiredFields } from '#/spaces/core/ops/entityFields';
import type { ChecklistItem, Note, NotesState, Task } from '#/spaces/core/types';
import { NOTE_FIELDS } from '#/spaces/core/values/kinds';
import { createdBy, type RulesOf, removeChildren, updated } from './replayRules';

/**
 * Applies operations on notes, checklist items and tasks, and refuses to create a record under an
 * id that any of the three collections holds. A put lays the fields over the old record, or over
 * starting values if there is none, and stores the result as a new object. Deleting a note takes
 * its items along, while items and tasks are deleted alone.
 */
const isTaken = ({ notes, items, tasks }: NotesState, id: string) =>
  notes.has(id) || items.has(id) || tasks.has(id);

export const notesRules: RulesOf<NotesState, 'note' | 'item' | 'task'> = {
  note: {
    put(state, fields, change) {
      const old = state.notes.get(change.id);
      if (!old && isTaken(state, change.id)) return false;
      const blank = { title: '', body: '', labels: [], pinned: false, archived: false };
      const note = updated<Note>(old ?? { ...createdBy(change), ...blank }, fields, change);
      for (const name of NOTE_FIELDS) {
        // updated copies the record but not the objects inside it, so a new editedBy is made here;
        // changing it in place would also change the old note.
        if (name in fields) note.editedBy = { ...note.editedBy, [name]: change.by };
      }
      state.notes.set(change.id, note);
      return true;
    },
    remove(state, change) {
      if (!state.notes.delete(change.id)) return false;
      removeChildren(state.items, (item) => item.noteId === change.id, state.tombstones, change);
      return true;
    },
  },

  item: {
    put(state, fields, change) {
      const { id, at } = change;
      const old = state.items.get(id);
      if (!old && (isTaken(state, id) || !hasRequiredFields('item', fields))) return false;
      const blank = { id, createdAt: at, text: '', done: false, pos: 0 };
      state.items.set(id, updated<ChecklistItem>(old ?? blank, fields, change));
      return true;
    },
    remove: (state, { id }) => state.items.delete(id),
  },

  task: {
    put(state, fields, change) {
      const { id, at, by } = change;
      const old = state.tasks.get(id);
      if (!old && (isTaken(state, id) || !hasRequiredFields('task', fields))) return false;
      const before = old ?? { ...createdBy(change), done: false };
      // The marks move when done really changes. If ani finished a task and budi sends done: true
      // again, doneBy stays ani. Reopening passes nulls, which updated turns into missing fields.
      const isToggled = fields.done !== undefined && fields.done !== before.done;
      const doneMarks = fields.done ? { doneAt: at, doneBy: by } : { doneAt: null, doneBy: null };
      state.tasks.set(
        id,
        updated<Task>(before, { ...fields, ...(isToggled && doneMarks) }, change),
      );
      return true;
    },
    remove: (state, { id }) => state.tasks.delete(id),
  },
};
