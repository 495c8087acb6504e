/** Writes text into the open paragraph, merging neighbours of equal look into one run. */
import type { ElementRules } from '#/preview/readers/office/scanXml';
import { definedFields, isTrue } from '#/preview/readers/office/values';
import { type DocRun, MAX_DOC_RUNS, MAX_DOC_TEXT } from '#/preview/readers/word/blocks';
import { isOn, type RunLook, valOf } from '#/preview/readers/word/styles/properties';
import { symbolChar } from '#/preview/readers/word/text/symbolChar';
import { type OpenParagraph, type ScanState, stopReading } from './state';

/** `script` raises the text whatever the run's look says. */
export function write(state: ScanState, written: string, script?: 'sup'): void {
  const { doc } = state;
  const paragraph = state.paragraphs.at(-1);
  if (!paragraph || !written || doc.isStopped || isFieldHidden(state)) return;
  // Text arrives in many small pieces, so the merged look is kept until a rule changes a style or
  // a property.
  state.cachedLook ??= effectiveLook(state, paragraph);
  const look = script ? { ...state.cachedLook, v: script } : state.cachedLook;
  // Hidden text leaves before the counting, so it uses up none of the document's limits.
  if (look.hidden) return;
  // Capitals come before the limit because they can lengthen a text: "ß" becomes "SS".
  const text = withinLimits(state, look.caps ? written.toUpperCase() : written);
  if (!text) return;
  // Headers and footers are left out, or their size could pass for that of the body text.
  if (!state.isZone && look.size) {
    doc.charsBySize.set(look.size, (doc.charsBySize.get(look.size) ?? 0) + text.length);
  }
  const run = runOf(state, look, text);
  const last = paragraph.runs.at(-1);
  // Once the run limit is reached, text joins the paragraph's last run whatever its look, so no
  // words are lost. A paragraph without a run still gets its first one.
  if (last && (doc.counts.runs >= MAX_DOC_RUNS || looksAlike(last, run))) {
    last.text += text;
  } else {
    paragraph.runs.push(definedFields(run));
    doc.counts.runs++;
  }
}

/**
 * An outer field that is still in its code hides what the fields nested in it show. The innermost
 * field's own code hides nothing, which lets through the box that a form field's `checkBox` writes
 * there.
 */
const isFieldHidden = ({ fields }: ScanState) =>
  fields.some(({ hide, isInCode }, at) => hide || (isInCode && at < fields.length - 1));

function effectiveLook(
  { doc: { styles }, runStyle, directLook }: ScanState,
  { style }: OpenParagraph,
): RunLook {
  // Later layers win field by field: defaults, paragraph style, character style, then the run's
  // direct properties.
  return {
    ...styles.base.look,
    ...styles.resolve(style || styles.fallback).look,
    ...styles.resolve(runStyle).look,
    ...directLook,
  };
}

/** Cuts a text to what the document still holds, and counts it. */
function withinLimits({ doc }: ScanState, written: string): string {
  let text = written;
  // The part that fits is still shown. With room for three characters, "chapter" becomes "cha" and
  // the reading stops; a text that fills the room exactly doesn't stop it.
  if (doc.counts.text + text.length > MAX_DOC_TEXT) {
    text = text.slice(0, Math.max(0, MAX_DOC_TEXT - doc.counts.text));
    stopReading(doc);
  }
  doc.counts.text += text.length;
  return text;
}

/** The size stays in half-points until the whole body is known. */
const runOf = (state: ScanState, look: RunLook, text: string): DocRun => ({
  text,
  b: look.b || undefined,
  i: look.i || undefined,
  u: look.u || undefined,
  s: look.s || undefined,
  v: look.v === 'base' ? undefined : look.v,
  color: look.color,
  mark: look.mark,
  size: look.size,
  link: state.link,
  to: state.jumpTarget,
});

/**
 * `link` is compared by its address instead, since equal links may be different objects.
 */
const LOOK_FIELDS = ['b', 'i', 'u', 's', 'v', 'color', 'mark', 'size', 'to'] as const;

const looksAlike = (a: DocRun, b: DocRun) =>
  LOOK_FIELDS.every((field) => a[field] === b[field]) && a.link?.href === b.link?.href;

export function resetLook(state: ScanState): void {
  state.directLook = {};
  state.runStyle = '';
  state.cachedLook = undefined;
}

export const RUN_OPENS: ElementRules<ScanState> = {
  r(state) {
    state.inside.r = true;
    resetLook(state);
  },
  // The mark at a paragraph's end has an `rPr` of its own among the paragraph's properties. It
  // must not change the look of any text, so the element counts inside a run alone.
  rPr({ inside }) {
    inside.rPr = inside.r;
  },
  rStyle(state, attributes) {
    if (!state.inside.rPr) return;
    state.runStyle = valOf(attributes);
    state.cachedLook = undefined;
  },
  br(state, attributes) {
    const paragraph = state.paragraphs.at(-1);
    if (!state.inside.r || !paragraph) return;
    // The break is put after the whole paragraph by `addAsBlocks`. A table can't be divided that
    // way, so there it becomes a line break.
    if (attributes.get('type') === 'page' && state.tables.length === 0) paragraph.broke = true;
    else write(state, '\n');
  },
  cr(state) {
    if (state.inside.r) write(state, '\n');
  },
  noBreakHyphen: (state) => write(state, '-'),
  sym(state, attributes) {
    if (state.inside.r) write(state, symbolChar(attributes.get('font'), attributes.get('char')));
  },
  // False means an open box without a tick, undefined that no box is open. The two rules below
  // rely on this to ignore elements of the same name elsewhere.
  checkBox(state) {
    state.isChecked = false;
  },
  checked(state, attributes) {
    if (state.isChecked !== undefined) state.isChecked = isOn(attributes);
  },
  // In a form field `default` comes before `checked`, so an explicit `checked` has the last word.
  default(state, attributes) {
    if (state.isChecked !== undefined && isTrue(valOf(attributes))) state.isChecked = true;
  },
};

export const RUN_CLOSES: ElementRules<ScanState> = {
  r(state) {
    state.inside.r = false;
    state.inside.rPr = false;
    resetLook(state);
  },
  checkBox(state) {
    if (state.isChecked !== undefined) write(state, state.isChecked ? '☒' : '☐');
    state.isChecked = undefined;
  },
};
