/** Runs a note's edits for as long as its editor shows, and notices other members' changes. */
import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import type { UserId } from '#/base/ids';
import { appLife } from '#/platform/appLife';
import { foreignEdits } from '#/spaces/core/notes/noteQueries';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { Note, NotesState } from '#/spaces/core/types';
import type { NoteField } from '#/spaces/core/values/kinds';
import { usePut } from '#/spaces/kit/usePut';
import { createNoteEdits } from './noteEdits';

export function useNoteEdits(noteId: string, space: SpaceHandle<NotesState>) {
  const { put, error, setError } = usePut(space);
  const [, onChange] = useReducer((count: number) => count + 1, 0);
  const latest = useRef(space.state);
  latest.current = space.state;
  const [edits] = useState(() =>
    createNoteEdits({ noteId, put, onChange, state: () => latest.current }),
  );
  // A layout effect, because the space stops in a plain effect's cleanup and must get the final
  // edits.
  useLayoutEffect(() => edits.flush, [edits]);
  useEffect(() => appLife.onState((state) => state !== 'active' && edits.flush()), [edits]);
  return { edits, error, setError };
}

/** The fields that another member changed while the editor was open, until `dismiss` is called. */
export function useConflict(confirmed: Note | undefined, meId: UserId) {
  const [fields, setFields] = useState<readonly NoteField[]>([]);
  const previous = useRef(confirmed);
  useEffect(() => {
    const changed = foreignEdits(previous.current, confirmed, meId);
    previous.current = confirmed;
    if (changed.length > 0) setFields(changed);
  }, [confirmed, meId]);
  return { fields, dismiss: () => setFields([]) };
}
