/** Reads the comments on a sheet's cells. */
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { appendClipped, clip } from '#/preview/readers/office/values';
import { unescaped } from './cellText';
import type { SheetNote } from './workbook';

const MAX_PARTS = 4;
const MAX_NOTES = 300;
const MAX_MARK = 20;

function isCommentsPart(path: string): boolean {
  // Tests the file name alone. Without a slash `lastIndexOf` gives -1, and the search starts at 0.
  // `xl/comments1.xml` passes, `xl/threadedComments/threadedComment1.xml` doesn't.
  return path.startsWith('comments', path.lastIndexOf('/') + 1) && path.endsWith('.xml');
}

/** `parts` are the paths that the sheet refers to. */
export function sheetNotes(office: OfficePackage, parts: readonly string[]): SheetNote[] {
  const notes: SheetNote[] = [];
  let note: SheetNote | undefined;
  let isInText = false;
  for (const path of parts.filter(isCommentsPart).slice(0, MAX_PARTS)) {
    read(office, path, {
      open(name, attributes) {
        if (name === 'comment')
          note = { mark: clip(attributes.get('ref') ?? '', MAX_MARK), text: '' };
        // Any other element that opens ends the text, so whitespace between runs isn't added to
        // the note.
        isInText = name === 't';
      },
      text(text) {
        if (note && isInText) note.text = appendClipped(note.text, text);
      },
      close(name) {
        isInText = false;
        if (name !== 'comment') return;
        // Decoded once the note is complete, because an escape may be split between two pieces.
        // Blank notes are dropped.
        if (note?.text.trim()) notes.push({ ...note, text: unescaped(note.text).trim() });
        note = undefined;
      },
      done: () => notes.length >= MAX_NOTES,
    });
  }
  return notes;
}
