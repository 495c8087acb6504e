/** Remembers the notes, comments, headers and footers that are referred to; they are read later. */
import type { Attributes, ElementRules } from '#/preview/readers/office/scanXml';
import { write } from './runs';
import type { NoteRef, ScanState, ZoneRef } from './state';

/**
 * Comments join the same list and use up this room too, but their own limit is checked against
 * their own count.
 */
const MAX_NOTE_REFS = 500;
const MAX_COMMENT_REFS = 100;
const MAX_ZONE_REFS = 12;

const noteRule =
  (kind: NoteRef['kind'], prefix: string) => (state: ScanState, attributes: Attributes) => {
    const { noteRefs, counts } = state.doc;
    const hasRoom =
      kind === 'comment' ? counts.comment < MAX_COMMENT_REFS : noteRefs.length < MAX_NOTE_REFS;
    if (!state.inside.r || !hasRoom) return;
    // Marks are numbered by kind in reading order, not by the file's ids: "1" for the first
    // footnote, "e1" for the first endnote, "K2" for the second comment.
    const mark = prefix + ++counts[kind];
    noteRefs.push({ kind, id: attributes.get('id') ?? '', mark });
    write(state, mark, 'sup');
  };

const zoneRule =
  (zone: ZoneRef['zone']) =>
  ({ doc, relations }: ScanState, attributes: Attributes) => {
    const part = relations.get(attributes.get('id') ?? '');
    const type = attributes.get('type');
    // Without a known relation there is no part to read, so the reference is dropped.
    if (!part || doc.zoneRefs.length >= MAX_ZONE_REFS) return;
    // A missing type counts as usual, like any other than "first" and "even".
    doc.zoneRefs.push({ zone, part, usual: type !== 'first' && type !== 'even' });
  };

export const REFERENCE_OPENS: ElementRules<ScanState> = {
  footnoteReference: noteRule('footnote', ''),
  endnoteReference: noteRule('endnote', 'e'),
  commentReference: noteRule('comment', 'K'),
  headerReference: zoneRule('header'),
  footerReference: zoneRule('footer'),
};
