/** Reads the footnotes, endnotes and comments that the body refers to, as plain text. */
import { read } from '#/preview/readers/office/officePackage';
import { skipping } from '#/preview/readers/office/scanXml';
import { appendClipped } from '#/preview/readers/office/values';
import { type DocNote, type DocNotes, MAX_DOC_TEXT } from './blocks';
import type { DocumentState, NoteRef } from './scan/state';
import { scriptOf } from './styles/properties';
import { scriptChars } from './text/scriptChars';
import { symbolChar } from './text/symbolChar';

/**
 * Gives at most two blocks, the footnotes and endnotes together and then the comments; a block
 * without notes is left out.
 */
export function noteBlocks(doc: DocumentState): DocNotes[] {
  const texts = {
    footnote: readNotes(doc, 'footnote'),
    endnote: readNotes(doc, 'endnote'),
    comment: readNotes(doc, 'comment'),
  };

  function noteOf({ kind, id, mark }: NoteRef): DocNote | [] {
    // An empty text stands for an id that wasn't found as well as for a note without text. The
    // empty array makes `flatMap` drop either.
    const text = texts[kind].get(id);
    if (!text) return [];
    // The check comes before the addition, so the last note let in may carry the count past the
    // limit; later ones are dropped.
    if (doc.counts.text >= MAX_DOC_TEXT) {
      doc.cut = true;
      return [];
    }
    doc.counts.text += text.length;
    return { mark, text };
  }

  // These run before the comments, so they draw on the shared text count first.
  const notes = doc.noteRefs.filter(({ kind }) => kind !== 'comment').flatMap(noteOf);
  const comments = doc.noteRefs.filter(({ kind }) => kind === 'comment').flatMap(noteOf);
  const blocks: DocNotes[] = [
    { t: 'notes', notes },
    { t: 'notes', notes: comments, comments: true },
  ];
  return blocks.filter((block) => block.notes.length > 0);
}

/** The texts of the referenced notes of one kind, by id. */
function readNotes(
  { office, parts, noteRefs }: DocumentState,
  kind: NoteRef['kind'],
): Map<string, string> {
  // Seeded with the referenced ids, which lets `close` ignore other notes; without any id the part
  // isn't read.
  const texts = new Map(noteRefs.filter((ref) => ref.kind === kind).map(({ id }) => [id, '']));
  if (texts.size === 0) return texts;
  let note: { id: string; text: string } | undefined;
  let script: ReturnType<typeof scriptOf> = 'base';
  let isInText = false;
  const add = (piece: string) => {
    if (note) note.text = appendClipped(note.text, piece);
  };
  const handler = skipping(['Fallback', 'del', 'moveFrom', 'rPrChange'], {
    open(name, attributes) {
      if (name === kind) note = { id: attributes.get('id') ?? '', text: '' };
      else if (name === 'r') script = 'base';
      else if (name === 'vertAlign') script = scriptOf(attributes);
      else if (name === 't') isInText = true;
      else if (name === 'tab' && note?.text) add(' ');
      else if (name === 'br') add('\n');
      else if (name === 'sym') add(symbolChar(attributes.get('font'), attributes.get('char')));
    },
    text(text) {
      if (isInText) add(script === 'base' ? text : (scriptChars(text, script) ?? text));
    },
    close(name) {
      if (name === 't') isInText = false;
      if (name === 'p') add('\n');
      if (name !== kind || !note) return;
      // The trim removes the newline that the last paragraph added.
      if (texts.has(note.id)) texts.set(note.id, note.text.trim());
      // Until the next note opens, `add` drops what it's given.
      note = undefined;
    },
  });
  read(office, parts.of(`${kind}s`), handler);
  return texts;
}
