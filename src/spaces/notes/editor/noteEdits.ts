/**
 * The edits of one open note. Typed text collects in a buffer and leaves after a pause; every other
 * change is sent at once, after whatever the buffer holds for the same note or line.
 */
import { createEditBuffer } from '#/spaces/core/notes/editBuffer';
import { itemsOf } from '#/spaces/core/notes/noteQueries';
import {
  addChecklistItem,
  deleteEntity,
  updateChecklistItem,
  updateNote,
} from '#/spaces/core/ops/builders';
import type { EntityFields } from '#/spaces/core/ops/entityFields';
import { newEntityId } from '#/spaces/core/ops/opFormat';
import type { PendingOp } from '#/spaces/core/sync/types';
import type { NotesState } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';
import { createNoteSaveState } from './noteSaveState';

const PAUSE_MS = 700;
const NOTE = 'note';
const LINE = 'item:';

interface Typed {
  title: string;
  body: string;
  text: string;
  labels: string[];
}

export interface Line {
  id: string;
  text: string;
  done: boolean;
  labels: readonly string[];
  /** Started in this editor, and not yet an item of the state. */
  isFresh: boolean;
}

export interface NoteEditsOptions {
  noteId: string;
  /** The newest state, pending operations included. */
  state(): NotesState;
  put: Put;
  onChange(): void;
}

export type NoteEdits = ReturnType<typeof createNoteEdits>;

export function createNoteEdits({ noteId, state, put, onChange }: NoteEditsOptions) {
  /** Positions of the lines that were started here, by id. */
  const freshLines = new Map<string, number>();
  /**
   * What was created since the last render, with the state of that render. The next state has it,
   * unless the server refused it; then it must be created again.
   */
  const created = new Map<string, NotesState>();
  const saveState = createNoteSaveState(noteId);
  const buffer = createEditBuffer<Typed>({
    delay: PAUSE_MS,
    onChange,
    send: (key, fields) =>
      key === NOTE ? sendNote(fields) : sendLine(key.slice(LINE.length), fields),
  });

  const isJustCreated = (id: string) => created.get(id) === state();
  const noteExists = () => state().notes.has(noteId) || isJustCreated(noteId);
  const lineExists = (id: string) => state().items.has(id) || isJustCreated(id);
  const flushLine = (id: string) => buffer.flush(LINE + id);

  function sendNote(fields: EntityFields['note']) {
    if (put(() => updateNote(noteId, fields))) created.set(noteId, state());
  }

  function sendLine(id: string, fields: Partial<Typed>) {
    // A line that was added to a deleted note would stay in the space, out of everybody's reach.
    if (state().tombstones.has(id) || state().tombstones.has(noteId)) return;
    if (lineExists(id)) return void put(() => updateChecklistItem(id, fields));
    const { text = '', labels } = fields;
    if (!freshLines.has(id) || (!text.trim() && !labels?.length)) return;
    if (!noteExists()) sendNote({});
    const pos = freshLines.get(id);
    if (put(() => addChecklistItem(noteId, text, pos, id, labels))) created.set(id, state());
  }

  /** Called by every render. */
  function lines(): Line[] {
    // A refusal brings back the very state in which something was created.
    for (const [id, before] of created) if (before !== state()) created.delete(id);
    const { items, tombstones } = state();
    const typed = (id: string) => buffer.waiting(LINE + id)?.text;
    const stored = itemsOf(state(), noteId).map(({ id, text, done, labels = [] }) => ({
      id,
      text: typed(id) ?? text,
      done,
      labels,
      isFresh: false,
    }));
    const fresh = [...freshLines.keys()]
      .filter((id) => !items.has(id) && !tombstones.has(id))
      .map((id) => ({ id, text: typed(id) ?? '', done: false, labels: [], isFresh: true }));
    const all = [...stored, ...fresh];
    for (const { id } of all) saveState.rememberLine(id);
    return all;
  }

  return {
    lines,
    flush: () => buffer.flush(),
    /** The title and body that were typed but not sent yet. */
    unsent: () => buffer.waiting(NOTE),
    type: (field: 'title' | 'body', text: string) => buffer.set(NOTE, field, text),
    discardTyped: () => buffer.discard(NOTE),

    change(fields: EntityFields['note']) {
      buffer.flush(NOTE);
      sendNote(fields);
    },
    remove() {
      buffer.discard();
      if (noteExists()) put(() => deleteEntity('note', noteId));
    },

    /** Gives the id of the new line. Nothing is sent until it has a text. */
    addLine(): string {
      const id = newEntityId();
      const taken = [...itemsOf(state(), noteId).map(({ pos }) => pos), ...freshLines.values()];
      freshLines.set(id, Math.max(Date.now(), ...taken.map((pos) => pos + 1)));
      onChange();
      return id;
    },
    typeLine: (id: string, text: string) => buffer.set(LINE + id, 'text', text),
    flushLine,
    /** The line lost the focus. It disappears if it never got a text. */
    leaveLine(id: string) {
      flushLine(id);
      if (!lineExists(id) && freshLines.delete(id)) onChange();
    },
    labelLine(id: string, labels: string[]) {
      buffer.set(LINE + id, 'labels', labels);
      flushLine(id);
    },
    tickLine({ id, done }: Line) {
      flushLine(id);
      if (lineExists(id)) put(() => updateChecklistItem(id, { done: !done }));
    },
    /** Swaps the line with the item above (-1) or below (1) it. */
    moveLine(id: string, step: -1 | 1) {
      const items = itemsOf(state(), noteId);
      const index = items.findIndex((item) => item.id === id);
      const [moved, other] = [items[index], items[index + step]];
      if (!moved || !other) return;
      flushLine(moved.id);
      flushLine(other.id);
      // Two members can add lines at the same position, and swapping those would change nothing.
      const pos = other.pos === moved.pos ? other.pos + step / 2 : other.pos;
      put(() => updateChecklistItem(moved.id, { pos }));
      put(() => updateChecklistItem(other.id, { pos: moved.pos }));
    },
    removeLine(id: string) {
      freshLines.delete(id);
      buffer.discard(LINE + id);
      if (lineExists(id)) put(() => deleteEntity('item', id));
    },

    saveState: (pending: readonly PendingOp[]) => saveState.read(pending, buffer.dirty()),
  };
}
