/** Follows links and the two kinds of field that the preview treats: page numbers and hyperlinks. */
import type { ParsedLink } from '#/model/text/links';
import { linkOf } from '#/preview/readers/office/relations';
import type { ElementRules } from '#/preview/readers/office/scanXml';
import { clip } from '#/preview/readers/office/values';
import { MAX_ANCHOR_NAME } from './paragraphs';
import { write } from './runs';
import type { FieldFrame, ScanState } from './state';

const MAX_OPEN_FIELDS = 8;
const MAX_INSTRUCTION = 200;
const PAGE_NUMBER = /^\s*(?:PAGE|NUMPAGES|SECTIONPAGES)\b/i;
const HYPERLINK = /^\s*HYPERLINK\s+"([^"]*)"/i;

const linkOfInstruction = (code = '') => linkOf(HYPERLINK.exec(code)?.[1] ?? '');

const ownField = ({ fields, overflow }: ScanState) =>
  overflow.fields > 0 ? undefined : fields.at(-1);

export function takeInstruction(state: ScanState, text: string): void {
  const field = ownField(state);
  if (field && field.code.length < MAX_INSTRUCTION) field.code += text;
}

/** A header is shown once for all pages, so the page number stored in it would mislead. */
function replacePageNumber(state: ScanState, field: FieldFrame): void {
  if (!state.isZone || field.hide || !PAGE_NUMBER.test(field.code)) return;
  write(state, '#');
  field.hide = true;
}

function beginField({ fields, overflow }: ScanState, field: FieldFrame): void {
  if (fields.length < MAX_OPEN_FIELDS) fields.push(field);
  else overflow.fields++;
}

/** The instruction is complete, and the field's stored result follows. */
function beginResult(state: ScanState): void {
  const field = ownField(state);
  if (!field) return;
  field.isInCode = false;
  replacePageNumber(state, field);
  const link = state.link ? undefined : linkOfInstruction(field.code);
  field.code = '';
  if (!link) return;
  field.link = true;
  // The field holds the link itself, so that an element closing inside it doesn't end the link.
  enterLink(state, link);
}

function endField(state: ScanState): void {
  const field = ownField(state);
  if (field) {
    replacePageNumber(state, field);
    if (field.link) state.link = undefined;
    state.fields.pop();
  } else if (state.overflow.fields > 0) {
    state.overflow.fields--;
  }
}

/** Inside a link, further links are only counted. */
function enterLink(state: ScanState, link?: ParsedLink): void {
  if (!state.link) state.linkDepth = 0;
  state.link ??= link;
  state.linkDepth++;
}

function leaveLink(state: ScanState): void {
  if (--state.linkDepth <= 0) state.link = undefined;
}

export const FIELD_OPENS: ElementRules<ScanState> = {
  hyperlink(state, attributes) {
    const id = attributes.get('id');
    const anchor = attributes.get('anchor');
    if (anchor && !id) state.jumpTarget = clip(anchor, MAX_ANCHOR_NAME);
    enterLink(state, id ? state.links.get(id) : undefined);
  },
  fldSimple(state, attributes) {
    const field = { code: attributes.get('instr') ?? '' };
    enterLink(state, linkOfInstruction(field.code));
    replacePageNumber(state, field);
    beginField(state, field);
  },
  fldChar(state, attributes) {
    const type = attributes.get('fldCharType');
    if (type === 'begin') beginField(state, { code: '', isInCode: true });
    if (type === 'separate') beginResult(state);
    if (type === 'end') endField(state);
  },
};

export const FIELD_CLOSES: ElementRules<ScanState> = {
  hyperlink(state) {
    state.jumpTarget = undefined;
    leaveLink(state);
  },
  fldSimple(state) {
    endField(state);
    leaveLink(state);
  },
};
